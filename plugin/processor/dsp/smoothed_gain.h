// The gain of a band, the input or the output, set in decibels. As a factor it starts at 1 and goes to each
// new value in a straight line, over 50 ms.
#pragma once

#include "plugin/processor/dsp/smoothed_factor.h"

#include <juce_audio_basics/juce_audio_basics.h>

namespace orvanthelium
{
template <typename Sample>
class SmoothedGain
{
public:
    // Also finishes the ramp.
    void prepare (double sampleRate) { factor.prepare (sampleRate); }

    void setDecibels (float target)
    {
        if (std::exchange (targetDecibels, target) != target)
            factor.moveTo (juce::Decibels::decibelsToGain (Sample (target)));
    }
    void finishRamp() { factor.finishRamp(); }

    void process (StereoBlock<Sample> block)
    {
        if (factor.staysAt (1))
            return;

        factor.forEach<Sample> (block.size(),
                                [&] (std::size_t i, Sample gain)
                                {
                                    block.left[i] *= gain;
                                    block.right[i] *= gain;
                                });
        factor.advance (block.size());
    }

private:
    float targetDecibels = 0;
    SmoothedFactor factor { 1 };
};
} // namespace orvanthelium
