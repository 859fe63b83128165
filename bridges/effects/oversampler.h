// Runs a function on a stereo signal at a multiple of its sample rate.
#pragma once

#include "bridges/effects/oversampling_filter.h"
#include "bridges/effects/stereo_channels.h"
#include "bridges/instruction_set.h"

#include <functional>

namespace bridges
{
// Only construction and destruction touch the heap.
class Oversampler
{
public:
    // Works in place on `count` oversampled samples of each channel.
    using BlockFunction = std::function<void (StereoChannels, int count)>;

    Oversampler (int blockLength, int factor, BlockFunction);

    // In samples of the base rate.
    int latency() const { return delay; }

    // The function gets count x factor samples, in one call if count doesn't exceed the block length.
    void process (StereoChannels, int count);

private:
    struct Channel
    {
        OversamplingFilter::History history {};
        std::vector<double> raised; // the end of the last block, for the filter, then this block
    };

    void processBlock (StereoChannels, int count);
    int keptSamples() const { return int (filter.taps().size()) - 1; }

    OversamplingFilter filter;
    BlockFunction function;
    int blockLength, delay;
    std::array<Channel, 2> channels;
    InstructionSet instructionSet = bestInstructionSet();
};
} // namespace bridges
