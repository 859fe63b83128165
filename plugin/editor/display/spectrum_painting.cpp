// The band display's background: the grid, the spectra, and the warning for bands that are out of phase.
#include "plugin/editor/display/band_visualiser.h"

#include "plugin/editor/display/display_geometry.h"

namespace orvanthelium
{
namespace
{
const juce::Colour kFrequencyLineColour (0xff487ea9), kWidthLineColour (0xff5087b2);
const juce::Colour kCentreLineColour (0xff84b7db), kInactiveColour (0xffc9d1d6);
const juce::Colour kMidColour (0xff3a6e96), kInactiveMidColour (0xff738694), kSideColour (0xffb0e0ff);

// Strokes and fills the curves in the current colour, and returns the stroke as a shape.
juce::Path drawCurves (juce::Graphics& g, std::initializer_list<const juce::Path*> curves)
{
    juce::Path edges, body;
    for (const auto* curve : curves)
    {
        // A radius beyond every segment's length leaves no straight piece.
        auto smooth = curve->createPathWithRoundedCorners (1000.0f);
        edges.addPath (smooth);
        smooth.closeSubPath(); // the renderer does not fill an open curve
        body.addPath (smooth);
    }

    juce::Path outline;
    juce::PathStrokeType (1.4f).createStrokedPath (outline, edges, {},
                                                   g.getInternalContext().getPhysicalPixelScaleFactor());
    g.fillPath (outline);
    g.fillPath (body);
    return outline;
}

// One opacity below y and another above it, blended over 2 px.
void tint (juce::Graphics& g, const juce::Path& shape, juce::Colour colour, float below, float y, float above)
{
    if (below <= 0.0f && above <= 0.0f)
        return;

    g.setGradientFill (juce::ColourGradient::vertical (colour.withAlpha (below), y + 1.0f,
                                                       colour.withAlpha (above), y - 1.0f));
    g.fillPath (shape);
}
} // namespace

void OrvanVisualizer::drawGrid (juce::Graphics& g, juce::Rectangle<int> area) const
{
    const auto alpha = active ? 1.0f : 0.5f;

    g.setColour (kFrequencyLineColour.withAlpha (alpha));
    for (const auto hertz : { 20, 50, 100, 200, 500, 1000, 2000, 5000, 10000, 20000 })
        g.fillRect (
            lineAcross (area, frequencyToY (float (hertz), float (area.getY()), float (area.getHeight()))));

    // The lines at a quarter and at three quarters are where a width of 100 ends.
    for (const auto proportion : { 0.0f, 0.25f, 0.5f, 0.75f, 1.0f })
    {
        g.setColour ((proportion == 0.5f ? kCentreLineColour : kWidthLineColour).withAlpha (alpha));
        g.fillRect (lineDown (area, proportion));
    }
}

void OrvanVisualizer::drawSpectrum (juce::Graphics& g, juce::Rectangle<int> area, bool msView, bool sideView)
{
    // The side view mirrors each spectrum. Without it the mid has the left half and the side the right one.
    const juce::Path none;
    const auto& midRight = sideView ? midAnalyser.rightPath : none;
    const auto& sideLeft = sideView ? sideAnalyser.leftPath : none;

    const juce::Graphics::ScopedSaveState saved (g);
    g.reduceClipRegion (area);

    if (msView)
    {
        g.setColour ((active ? kMidColour : kInactiveMidColour).withAlpha (0.4f));
        drawCurves (g, { &midRight, &midAnalyser.leftPath });
    }

    g.setColour ((active ? kSideColour : kInactiveColour).withAlpha (0.3f));
    drawBandOverlays (g, drawCurves (g, { &sideAnalyser.rightPath, &sideLeft }), area);

    if (! sideView)
    {
        g.setColour (active ? kCentreLineColour : kInactiveColour);
        g.fillRect (lineDown (area, 0.5f));
    }
}

// Darkens and then reddens the side's outline. Each of the two passes takes one step of a band's ramp.
void OrvanVisualizer::drawBandOverlays (juce::Graphics& g, const juce::Path& sideOutline,
                                        juce::Rectangle<int> area)
{
    const juce::Graphics::ScopedSaveState saved (g);
    const auto passes = { juce::Colours::black, juce::Colours::red };

    for (auto band = bandCount - 1; band >= 2; --band)
    {
        const auto y = crossoverY[band - 1];
        for (const auto colour : passes)
            tint (g, sideOutline, colour, 0.0f, y, bandShade[band].getNextValue());
        g.reduceClipRegion (area.withTop (int (y)));
    }

    for (const auto colour : passes)
    {
        const auto low = bandShade[0].getNextValue();
        tint (g, sideOutline, colour, low, crossoverY[0], bandCount > 1 ? bandShade[1].getNextValue() : low);
    }
}
} // namespace orvanthelium
