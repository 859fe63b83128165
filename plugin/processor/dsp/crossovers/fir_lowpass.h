// A linear-phase low-pass for a stereo signal: a sinc under a Hamming window, convolved in the time domain.
#pragma once

#include "bridges/instruction_set.h"
#include "plugin/processor/dsp/fade.h"
#include "plugin/processor/dsp/stereo_block.h"

#include <array>

namespace orvanthelium
{
template <typename Sample>
class FirLowpass
{
public:
    // The order is even, so the delay is half of it, in whole samples. Also clears the filter.
    void prepare (double sampleRate, int order, bridges::InstructionSet instructions);

    // Empties the history, and finishes the fade.
    void clear();

    // Before every `process`. A new cutoff fades in, and one that comes meanwhile waits for that fade's end.
    void setCutoff (float hertz);

    // Lets the next cutoff hold at once.
    void finishFade() { nextHoldsAtOnce = true; }

    // Blocks may have any length. Output and input are either the same samples or apart.
    void process (StereoBlock<Sample> input, StereoBlock<Sample> output);

private:
    void filter (std::vector<Sample>& history, std::span<const Sample> input, std::span<Sample> output);
    void convolveRun (std::span<const Sample> kernel, const Sample* run, std::span<Sample> results) const;

    double sampleRate = 0;
    bridges::InstructionSet instructions = bridges::InstructionSet::sse2;
    float cutoffHz = 0;
    bool nextHoldsAtOnce = true;
    Fade cutoffFade { true };
    std::vector<Sample> taps, oldTaps, window, sums, oldSums;
    std::array<std::vector<Sample>, 2> histories;
};
} // namespace orvanthelium
