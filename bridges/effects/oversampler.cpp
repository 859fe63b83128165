// Runs a function on a stereo signal at a multiple of its sample rate.
#include "bridges/effects/oversampler.h"

#include "bridges/convolution_routines.h"

#include <algorithm>

namespace bridges
{
namespace
{
// Programs choose the block length. Its product with the oversampling factor must fit an int.
constexpr int kLongestBlock = 1 << 16;
} // namespace

Oversampler::Oversampler (int length, int factor, BlockFunction blockFunction)
    : filter (factor), function (std::move (blockFunction)),
      blockLength (std::clamp (length, 1, kLongestBlock)), delay (oversamplingLatency (factor))
{
    for (auto& channel : channels)
        channel.raised.resize (keptSamples() + blockLength * filter.factor());
}

void Oversampler::process (StereoChannels samples, int count)
{
    if (delay == 0)
        return function (samples, count);

    for (int done = 0; done < count; done += blockLength)
        processBlock ({ samples[0] + done, samples[1] + done }, std::min (blockLength, count - done));
}

void Oversampler::processBlock (StereoChannels samples, int count)
{
    const auto factor = filter.factor(), kept = keptSamples();
    const StereoChannels block { channels[0].raised.data() + kept, channels[1].raised.data() + kept };

    for (int side = 0; side < 2; ++side)
        for (int i = 0; i < count; ++i)
            filter.raise (samples[side][i], channels[side].history, block[side] + i * factor);

    function (block, count * factor);

    for (int side = 0; side < 2; ++side)
    {
        auto* raised = channels[side].raised.data();
        for (int i = 0; i < count; ++i)
            samples[side][i] = dotProduct (filter.taps(), raised + i * factor, instructionSet);
        std::shift_left (raised, raised + kept + count * factor, count * factor);
    }
}
} // namespace bridges
