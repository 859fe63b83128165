// One audio file of an element: at the program's rate, and aligned to the program's pre-delay.
#pragma once

#include "engine/convolution/audio_files/multi_channel_buffer.h"
#include "engine/program/elements/memory_budget.h"
#include "engine/program/reading/section_readers.h"

namespace vorlan
{
class KernelFile
{
public:
    // A positive shift puts zeros in front, a negative one drops samples.
    KernelFile (std::string_view path, int shift, const ReadingContext&, const MemoryBudget&);

    int fileRate() const { return rateOfFile; }
    int length() const; // with the zeros in front
    int leadingZeros() const { return zeros; }

    // The samples behind the zeros. A mono file has the same on both sides.
    std::span<const double> side (int index) const;

private:
    MultiChannelBuffer samples;
    int rateOfFile = 0, zeros = 0, firstKept = 0;
};
} // namespace vorlan
