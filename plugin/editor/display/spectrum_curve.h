// Follows a spectrum from frame to frame, with an instant rise and a linear fall, and traces it as a curve.
#pragma once

#include "plugin/editor/display/spectrum_fft.h"

#include <juce_audio_basics/juce_audio_basics.h>
#include <juce_graphics/juce_graphics.h>

#include <vector>

namespace orvanthelium
{
// A curve has a point for only some 130 of the bins, and for the lowest bins more than one. Only those bins
// are followed, and each takes one step of its fall for every point that it has.
class SpectrumCurveBuilder
{
public:
    // Allocates when the rate, which must be positive, is not the last one.
    void setSampleRate (double sampleRate);

    // Starts every bin again from silence.
    void setFallSteps (int steps);

    void follow (const SpectrumFft&, float floorDb);

    // The floor lies on the centre line of the bounds and 0 dB at edgeX. From 20 kHz to 20 Hz, y runs from 0
    // to the height of the bounds.
    void build (juce::Path& curve, juce::Rectangle<float> bounds, float edgeX, float floorDb) const;

private:
    struct Point
    {
        int bin = 0;
        float hertz = 0.0f;
        float levelDb = 0.0f;
    };

    double pointsSampleRate = 0.0;
    std::vector<Point> points; // upwards from 0 Hz
    std::array<juce::SmoothedValue<double>, SpectrumFft::kNumBins> bins;
};
} // namespace orvanthelium
