// A linear-phase low-pass for a stereo signal: a sinc under a Hamming window, convolved in the time domain.
#pragma once

#include "bridges/instruction_set.h"
#include "plugin/processor/dsp/stereo_block.h"

#include <array>

namespace orvanthelium
{
template <typename Sample>
class FirLowpass
{
public:
    // Also clears the history.
    void prepare (double sampleRate, int maximumOrder, bridges::InstructionSet instructions);

    void clear();

    // Does nothing while both stay the same. A new order clears the history; a new cutoff keeps it.
    void design (float cutoffHz, int order);

    // Blocks may have any length. Output and input are either the same samples or apart.
    void process (StereoBlock<Sample> input, StereoBlock<Sample> output);

private:
    void filter (std::vector<Sample>& history, std::span<const Sample> input, std::span<Sample> output);

    double sampleRate = 0;
    bridges::InstructionSet instructions = bridges::InstructionSet::sse2;
    float designedCutoffHz = 0;
    std::vector<Sample> taps, window, sums;
    std::array<std::vector<Sample>, 2> histories;
};
} // namespace orvanthelium
