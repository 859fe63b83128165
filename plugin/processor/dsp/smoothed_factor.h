// A factor that goes to each new value in a straight line, over 50 ms.
#pragma once

#include "plugin/processor/dsp/stereo_block.h"

#include <utility>

namespace orvanthelium
{
class SmoothedFactor
{
public:
    explicit SmoothedFactor (double initial) : target (initial) {}

    // Also finishes the ramp.
    void prepare (double sampleRate)
    {
        rampLength = std::size_t (sampleRate * 0.05);
        finishRamp();
    }

    void moveTo (double newTarget)
    {
        if (newTarget == target)
            return;

        const auto current = target - double (samplesLeft) * step;
        target = newTarget;
        step = (target - current) / double (rampLength);
        samplesLeft = rampLength;
    }

    void finishRamp() { samplesLeft = 0; }

    bool staysAt (double value) const { return samplesLeft == 0 && target == value; }

    // Calls `use (index, factor)` for each of the next samples. Only `advance` moves on to those behind them.
    template <typename Sample, typename Use>
    void forEach (std::size_t count, Use use) const
    {
        const auto moving = std::min (count, samplesLeft);
        for (std::size_t i = 0; i < moving; ++i)
            use (i, Sample (target - double (samplesLeft - i - 1) * step));
        for (std::size_t i = moving; i < count; ++i)
            use (i, Sample (target));
    }

    void advance (std::size_t count) { samplesLeft -= std::min (count, samplesLeft); }

private:
    double target, step = 0;
    std::size_t rampLength = 1, samplesLeft = 0;
};

// Adds `amount * sideAt (index)` to the side alone, so the mono sum stays as it is.
template <typename Sample, typename SideAt>
void addToSide (StereoBlock<Sample> block, const SmoothedFactor& amount, SideAt sideAt)
{
    amount.forEach<Sample> (block.size(),
                            [&] (std::size_t i, Sample factor)
                            {
                                const auto side = factor * sideAt (i);
                                block.left[i] += side;
                                block.right[i] -= side;
                            });
}
} // namespace orvanthelium
