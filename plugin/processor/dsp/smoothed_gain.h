// A gain that starts at unity and goes to each new value in a straight line, over 50 ms.
#pragma once

#include "plugin/processor/dsp/stereo_block.h"

#include <juce_audio_basics/juce_audio_basics.h>

#include <utility>

namespace orvanthelium
{
// The ramp advances only in `process`, so it stands still while the gain is switched off.
template <typename Sample>
class SmoothedGain
{
public:
    // Also finishes the ramp.
    void prepare (double sampleRate) { factor.reset (sampleRate, kRampSeconds); }

    void setDecibels (float target)
    {
        if (std::exchange (targetDecibels, target) != target)
            factor.setTargetValue (juce::Decibels::decibelsToGain (Sample (target)));
    }
    void finishRamp() { factor.setCurrentAndTargetValue (factor.getTargetValue()); }

    void process (StereoBlock<Sample> block)
    {
        Sample* channels[] { block.left.data(), block.right.data() };
        juce::AudioBuffer<Sample> buffer (channels, 2, int (block.size()));
        factor.applyGain (buffer, buffer.getNumSamples());
    }

private:
    static constexpr double kRampSeconds = 0.05;

    float targetDecibels = 0;
    juce::SmoothedValue<Sample> factor { 1 };
};
} // namespace orvanthelium
