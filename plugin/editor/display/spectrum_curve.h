// Traces a spectrum as a curve, with an instant rise and a slow fall, whose time spectrum_analyser.cpp sets.
#pragma once

#include "plugin/editor/display/spectrum_fft.h"

#include <juce_audio_basics/juce_audio_basics.h>
#include <juce_graphics/juce_graphics.h>

#include <vector>

namespace orvanthelium
{
// A curve has some 140 points: one for each of the lowest bins, then one about every 4 px.
class SpectrumCurveBuilder
{
public:
    // Lays out the points for this transform's bins, and starts them from silence. A level then falls to
    // another one in this many frames.
    SpectrumCurveBuilder (const SpectrumFft&, int fallFrames);

    void follow (const SpectrumFft& frame, float floorDb);

    // The floor lies on the centre line of the bounds and 0 dB at edgeX. The bounds reach from 20 kHz down to
    // 20 Hz, and the curve further both ways.
    void build (juce::Path& curve, juce::Rectangle<float> bounds, float edgeX, float floorDb) const;

private:
    struct Point
    {
        int firstBin, endBin;
        float hertz;
        juce::SmoothedValue<double> levelDb;
    };

    std::vector<Point> points; // upwards
};
} // namespace orvanthelium
