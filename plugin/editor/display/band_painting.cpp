// The band display's foreground: crossover lines, the marker for a new band, and the shapes of the bands.
#include "plugin/editor/display/band_visualiser.h"

#include "plugin/editor/display/display_geometry.h"

namespace orvanthelium
{
namespace
{
const juce::Colour kCrossoverColour (0xffd7268b), kInactiveCrossoverColour (0xff735667);
const juce::Colour kMarkerColour (0xffaaaaaa), kGroundColour (0xd909192a);

// Numbers and icons get a background of their own, so that the grid's centre line doesn't run through them.
void drawGround (juce::Graphics& g, juce::Rectangle<int> area)
{
    g.setColour (kGroundColour);
    g.fillRoundedRectangle (area.toFloat(), 2.5f);
}

void drawFrequency (juce::Graphics& g, float hertz, int centreX, int y, float alpha)
{
    const auto text = juce::String (hertz, 1).dropLastCharacters (2) + " Hz";
    const juce::Rectangle area (centreX - 15, y, 50, 6);
    const auto width = std::min (g.getCurrentFont().getStringWidth (text), area.getWidth());
    drawGround (g, area.withWidth (width).expanded (3));

    g.setColour (juce::Colours::white.withAlpha (alpha));
    g.drawFittedText (text, area, juce::Justification::left, 1);
}

void drawBandShape (juce::Graphics& g, const BandShape& shape)
{
    const auto stroke = [&g] (const juce::Path& path, float alpha)
    {
        g.setColour (juce::Colours::white.withAlpha (alpha));
        g.strokePath (path.createPathWithRoundedCorners (5.0f), juce::PathStrokeType (1.4f));
    };
    stroke (shape.outline, 0.5f);
    stroke (shape.reduction, 0.2f);

    g.setColour (juce::Colours::white.withAlpha (0.15f));
    g.fillPath (shape.reduction);
}
} // namespace

void OrvanVisualizer::drawBands (juce::Graphics& g, juce::Rectangle<int> area, bool msOnly) const
{
    const auto alphaOf = [this] (int crossover) { return hoversOverCrossover (crossover) ? 1.0f : 0.8f; };

    for (int crossover = 0; crossover < bandCount - 1; ++crossover)
    {
        g.setColour (active ? kCrossoverColour.withAlpha (alphaOf (crossover))
                            : kInactiveCrossoverColour.withAlpha (0.7f));
        g.fillRect (lineAcross (area, crossoverY[crossover]));
    }

    if (active)
        drawBandShapes (g, area, msOnly);

    g.setFont (font);
    for (int crossover = 0; crossover < bandCount - 1; ++crossover)
        drawFrequency (g, lastCrossoverValue[crossover], area.getCentreX(),
                       int (crossoverY[crossover] + 5.0f), alphaOf (crossover));

    if (bandCount < kMaximumBands)
        drawAddMarker (g, area);

    for (const auto* button : getChildren())
        if (button->isVisible())
            drawGround (
                g, button->getBounds().withSizeKeepingCentre (plusIcon.getWidth(), plusIcon.getHeight()));
}

void OrvanVisualizer::drawAddMarker (juce::Graphics& g, juce::Rectangle<int> area) const
{
    if (! keepsMargin (hoverY, { float (area.getY()),
                                 bandCount > 1 ? crossoverY[bandCount - 2] : float (area.getBottom()) }))
        return;

    const auto icon = plusIcon.getBounds().withPosition (area.getCentreX() - 10, hoverY - 11);
    drawGround (g, icon);
    g.setColour (kMarkerColour);
    g.drawImageAt (plusIcon, icon.getX(), icon.getY(), true);
    drawFrequency (g, yToFrequency (float (hoverY), area), area.getCentreX(), hoverY + 25, 1.0f);
}

void OrvanVisualizer::drawBandShapes (juce::Graphics& g, juce::Rectangle<int> area, bool msOnly) const
{
    std::array<BandExtent, kMaximumBands> extents;
    for (int band = 0; band < kMaximumBands; ++band)
        extents[band] = { parameters.valueOf (family::width[band]), bandReduction[band] };
    const auto bands = std::span (extents).first (bandCount);

    drawBandShape (g, bandShapeOf (bands, crossoverY, area, Half::right));
    if (! msOnly)
        drawBandShape (g, bandShapeOf (bands, crossoverY, area, Half::left));
}
} // namespace orvanthelium
