// Chooses the bins that a curve shows, smooths their levels and turns them into pixels.
#include "plugin/editor/display/spectrum_curve.h"

#include "plugin/editor/display/display_geometry.h"

namespace orvanthelium
{
namespace
{
constexpr double kSilenceDb = -72.0;
constexpr float kIgnoredFromDb = 12.0f;

// Beyond the scale, so that the rounded curve doesn't bend towards its end within it.
constexpr float kLastPointHertz = 1.15f * kHighestHertz;
} // namespace

SpectrumCurveBuilder::SpectrumCurveBuilder (const SpectrumFft& frame, int fallFrames)
{
    auto previous = 0;
    for (auto bin = 1; bin < frame.numBins() && float (bin) * frame.binWidth() < kLastPointHertz;)
    {
        const auto next = bin + std::max (1, bin / 20);

        // Up to the neighbours on both sides. A tone between two points thus raises both, and the curve,
        // which is drawn rounded, reaches the tone's level between them.
        points.push_back (
            { previous + 1, std::min (next, frame.numBins()), float (bin) * frame.binWidth(), {} });
        points.back().levelDb.reset (fallFrames);
        points.back().levelDb.setCurrentAndTargetValue (kSilenceDb);
        previous = std::exchange (bin, next);
    }
}

void SpectrumCurveBuilder::follow (const SpectrumFft& frame, float floorDb)
{
    for (auto& point : points)
    {
        const auto levelDb = frame.highestLevelDb (point.firstBin, point.endBin, floorDb);
        if (levelDb < kIgnoredFromDb && levelDb > point.levelDb.getCurrentValue())
            point.levelDb.setCurrentAndTargetValue (levelDb);
        else if (levelDb < kIgnoredFromDb)
            point.levelDb.setTargetValue (levelDb);
        point.levelDb.getNextValue();
    }
}

void SpectrumCurveBuilder::build (juce::Path& curve, juce::Rectangle<float> bounds, float edgeX,
                                  float floorDb) const
{
    const auto centreX = bounds.getCentreX();
    const auto yOf = [&] (const Point& point)
    { return frequencyToY (point.hertz, bounds.getY(), bounds.getHeight()); };

    curve.clear();
    curve.startNewSubPath (centreX, yOf (points.front()));
    for (const auto& point : points)
        curve.lineTo (juce::jmap (float (point.levelDb.getCurrentValue()), floorDb, 0.0f, centreX, edgeX),
                      yOf (point));
    curve.lineTo (centreX, yOf (points.back()));
}
} // namespace orvanthelium
