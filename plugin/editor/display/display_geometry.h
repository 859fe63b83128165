// Where things lie in the band display: its areas, its frequency scale and the shapes of the bands.
#pragma once

#include <juce_graphics/juce_graphics.h>

#include <span>

namespace orvanthelium
{
inline constexpr float kLowestHertz = 20.0f, kHighestHertz = 20000.0f;

// For hovering and for placing the buttons: 3 px larger all round than the drawing area.
juce::Rectangle<int> mouseAreaOf (juce::Rectangle<int> bounds);

// For painting, clicks and drags.
juce::Rectangle<int> drawingAreaOf (juce::Rectangle<int> bounds);

// Logarithmic, with 20 kHz at the top and 20 Hz at top + height.
float frequencyToY (float hertz, float top, float height);

// The frequency that a click at this height sets: ten octaves, fitted to 20 kHz in the first row and 20 Hz in
// the last. This differs from the inverse of frequencyToY by about a pixel.
float yToFrequency (float y, juce::Rectangle<int> area);

// Lines of 2 px from one edge of the area to the other.
juce::Rectangle<float> lineAcross (juce::Rectangle<int> area, float y);
juce::Rectangle<float> lineDown (juce::Rectangle<int> area, float proportionOfWidth);

struct BandExtent
{
    float width = 0.0f;       // 0 to 200
    float reductionDb = 0.0f; // of the side by the limiter: 0 or below
};

// One half of the shape of all bands.
struct BandShape
{
    juce::Path outline;   // upwards along each band's width
    juce::Path reduction; // the outline, and back down along what the limiters leave of it
};

enum class Half
{
    left,
    right
};

// Bands and crossovers run upwards; there is at least one band, and a crossover between each two.
BandShape bandShapeOf (std::span<const BandExtent> bands, std::span<const float> crossoverY,
                       juce::Rectangle<int> area, Half);
} // namespace orvanthelium
