// The block lengths, the look-ahead and the latency that follow from a processor's settings.
#include "engine/processor/configuration/block_sizes.h"

#include "engine/runtime/engine_error.h"
#include "engine/runtime/numbers/integers.h"

namespace vorlan
{
namespace
{
constexpr std::int32_t kShortestDspBlock = 16, kFadeGrain = 512;

// The pool gives no longer ring than this in one block, and below it no sum of a few delays overflows.
constexpr std::int32_t kLongestRing = 1 << 27;

std::int32_t checked (std::int32_t samples)
{
    if (samples > kLongestRing)
        throw CoreAnsx ("A buffer or a delay of the configuration is too long");
    return samples;
}

std::int32_t lengthOf (std::int32_t microseconds, std::int32_t sampleRate)
{
    return std::max (microsecondsToSamples (sampleRate, microseconds), 0);
}

void deriveBlocks (const ProcessorSettings& settings, BlockSizes& sizes)
{
    sizes.dspBlockConfigured = checked (nextPowerOfTwo (maxInt (settings.dspBuffer, kShortestDspBlock)));
    sizes.hostBlockLength = nextPowerOfTwo (settings.hostBuffer);

    sizes.zeroLatency = settings.zeroLatency;
    sizes.useWorker = settings.threads >= 1 && ! sizes.zeroLatency;
    sizes.partitioned = settings.partitionedLatency && sizes.hostBlockLength < sizes.dspBlockConfigured
                        && ! sizes.zeroLatency;
    sizes.dspBlockLength = sizes.partitioned ? sizes.hostBlockLength : sizes.dspBlockConfigured;
}

void deriveDelays (const ProcessorSettings& settings, BlockSizes& sizes)
{
    sizes.externalAllowance = checked (maxInt (settings.extDelayCompensation, 0));
    if (! sizes.zeroLatency)
        sizes.baseLatency = sizes.dspBlockLength * (sizes.useWorker ? 2 : 1);

    if (settings.forceOffset < 0)
        return;

    if (! sizes.zeroLatency)
        sizes.lookAheadSamples = checked (lengthOf (settings.aheadLength, settings.forceInitRate));
    sizes.delayCompensation = sizes.baseLatency + sizes.lookAheadSamples
                              + checked (lengthOf (settings.forceOffset, settings.forceInitRate));
}

std::int32_t fadeLengthOf (std::int32_t microseconds, std::int32_t sampleRate)
{
    return lengthOf (microseconds, sampleRate) / kFadeGrain * kFadeGrain;
}
} // namespace

BlockSizes deriveBlockSizes (const ProcessorSettings& settings)
{
    BlockSizes sizes;
    deriveBlocks (settings, sizes);
    deriveDelays (settings, sizes);

    const auto shortestRing = sizes.dryDelay() + sizes.dspBlockLength + 1;
    sizes.workRingLength = checked (nextPowerOfTwo (maxInt (settings.workBuffer, shortestRing)));

    sizes.fadeOutLength = fadeLengthOf (settings.fadeOutBypass, settings.forceInitRate);
    sizes.fadeInLength =
        std::min (fadeLengthOf (settings.fadeInBypass, settings.forceInitRate), sizes.fadeOutLength);
    return sizes;
}
} // namespace vorlan
