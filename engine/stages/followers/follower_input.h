// The way into an envelope follower: the mix of a frame, and the blocks that collect it.
#pragma once

#include "engine/runtime/memory/pool_buffer.h"
#include "engine/stages/followers/detectors/detector.h"
#include "engine/stages/followers/evf_settings.h"

#include <array>
#include <cmath>
#include <optional>
#include <utility>

namespace vorlan
{
// Only `configure` allocates.
class FollowerInput
{
public:
    // With a block spec it collects floats for a detector object, else doubles.
    void configure (const EvfSettings&, const CoreRef<CorePool>&, std::optional<CoreEvfb::BlockSpec>);

    void setOutputWeight (double weight) { outputWeight = weight; }

    double mix (double inLeft, double inRight, double outLeft, double outRight) const
    {
        return (outputWeight * outLeft + inputWeight * inLeft) * leftWeight
               + (outputWeight * outRight + inputWeight * inRight) * rightWeight;
    }

    // A detector of two channels gets the pair in place of the sample. True when the block is full.
    bool push (double sample, double left, double right)
    {
        sample = tamed (sample);
        if (floats[0].empty())
            doubles[fill] = sample;
        else if (floats[1].empty())
            floats[0][fill] = float (sample);
        else
            pushPair (left, right);
        return ++fill == blockLength;
    }

    // What has been collected, valid until the next push.
    std::span<double> takeDoubles() { return std::span (doubles).first (std::exchange (fill, 0)); }

    // Hands over the whole groups of floats and keeps the rest, clamped to full scale. Gives the last sample
    // that went, if any.
    std::optional<double> passFloatsTo (CoreEvfb&);

private:
    static constexpr int kDoublesPerBlock = 16;

    // Silences samples whose square would be subnormal, or infinite as a float.
    static double tamed (double sample)
    {
        const auto size = std::abs (sample);
        return size > 1e-150 && size <= 1e9 ? sample : 0.0;
    }

    void pushPair (double left, double right)
    {
        floats[0][fill] = float (tamed (left));
        floats[1][fill] = float (tamed (right));
    }

    double inputWeight = 0, outputWeight = 0, leftWeight = 1, rightWeight = 1;

    int fill = 0, blockLength = kDoublesPerBlock, granularity = 1;
    std::array<double, kDoublesPerBlock> doubles {};
    std::array<std::span<float>, 2> floats;
    CoreBuffer floatMemory;
};
} // namespace vorlan
