// The framework's delay line, run sample by sample: the yardstick for whatever delays in blocks.
#pragma once

#include <juce_dsp/juce_dsp.h>

#include <vector>

namespace orvanthelium
{
class PlainDelay
{
public:
    PlainDelay() { line.prepare ({ 48000, 1, 1 }); }
    void clear() { line.reset(); }

    template <typename Sample>
    void process (std::vector<Sample>& samples, int delay)
    {
        for (auto& sample : samples)
        {
            line.pushSample (0, float (sample));
            sample = line.popSample (0, float (delay));
        }
    }

private:
    juce::dsp::DelayLine<float, juce::dsp::DelayLineInterpolationTypes::Linear> line { 96000 };
};
} // namespace orvanthelium
