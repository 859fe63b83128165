// The band display's areas, frequency scale and band shapes.
#include "plugin/editor/display/display_geometry.h"

#include <cmath>

namespace orvanthelium
{
namespace
{
constexpr float kFullWidth = 200.0f;
constexpr float kReductionToCentreDb = 50.0f;
constexpr float kSlopeHeight = 10.0f; // of the slanted line between a crossover and a band's vertical edge
} // namespace

juce::Rectangle<int> mouseAreaOf (juce::Rectangle<int> bounds)
{
    bounds.removeFromLeft (30);
    bounds.removeFromRight (30);
    bounds.removeFromTop (16);
    bounds.removeFromBottom (6);
    return bounds;
}

juce::Rectangle<int> drawingAreaOf (juce::Rectangle<int> bounds)
{
    return mouseAreaOf (bounds.reduced (3));
}

float frequencyToY (float hertz, float top, float height)
{
    return top + height * (1.0f - juce::mapFromLog10 (hertz, kLowestHertz, kHighestHertz));
}

float yToFrequency (float y, juce::Rectangle<int> area)
{
    const auto octaves = 10.0f * (1.0f - (y - float (area.getY())) / float (area.getHeight() - 1));
    return juce::jmap (std::exp2 (octaves), 1.0f, 1024.0f, kLowestHertz, kHighestHertz);
}

juce::Rectangle<float> lineAcross (juce::Rectangle<int> area, float y)
{
    return area.toFloat().withY (y - 1.0f).withHeight (2.0f);
}

juce::Rectangle<float> lineDown (juce::Rectangle<int> area, float proportionOfWidth)
{
    const auto x = float (area.getX()) + proportionOfWidth * float (area.getWidth());
    return area.toFloat().withX (x - 1.0f).withWidth (2.0f);
}

BandShape bandShapeOf (std::span<const BandExtent> bands, std::span<const float> crossoverY,
                       juce::Rectangle<int> area, Half half)
{
    const auto centre = float (area.getCentreX());
    const auto top = float (area.getY()), bottom = float (area.getBottom());
    const auto origin = half == Half::right ? centre : centre + 1.0f;
    const auto edge = half == Half::right ? float (area.getRight()) : float (area.getX()) + 0.5f;

    const auto lowerY = [&] (auto band)
    { return (band == 0 ? bottom : crossoverY[band - 1]) - kSlopeHeight; };
    const auto upperY = [&] (auto band)
    { return (band + 1 == bands.size() ? top : crossoverY[band]) + kSlopeHeight; };
    const auto fullX = [&] (auto band) { return juce::jmap (bands[band].width / kFullWidth, origin, edge); };

    juce::Path outline;
    outline.startNewSubPath (centre, bottom);
    outline.lineTo (centre, bottom - 1.0f);
    for (std::size_t band = 0; band < bands.size(); ++band)
    {
        outline.lineTo (fullX (band), lowerY (band));
        outline.lineTo (fullX (band), upperY (band));
    }
    outline.lineTo (centre, top + 1.0f);
    outline.lineTo (centre, top);

    auto reduction = outline;
    reduction.lineTo (centre, top + 1.0f);
    for (auto band = bands.size(); band-- > 0;)
    {
        const auto x =
            juce::jmap (1.0f + bands[band].reductionDb / kReductionToCentreDb, origin, fullX (band));
        reduction.lineTo (x, upperY (band));
        reduction.lineTo (x, lowerY (band));
    }
    reduction.lineTo (centre, bottom - 1.0f);
    reduction.lineTo (centre, bottom);

    return { std::move (outline), std::move (reduction) };
}
} // namespace orvanthelium
