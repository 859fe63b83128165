// Chooses the bins that a curve shows, smooths their levels and turns them into pixels.
#include "plugin/editor/display/spectrum_curve.h"

#include "plugin/editor/display/display_geometry.h"

namespace orvanthelium
{
namespace
{
constexpr double kSilenceDb = -72.0;
constexpr float kIgnoredFromDb = 12.0f;
} // namespace

void SpectrumCurveBuilder::setSampleRate (double sampleRate)
{
    if (std::exchange (pointsSampleRate, sampleRate) == sampleRate)
        return;

    // The step, in bins, grows linearly from 20 Hz to 20 kHz; the wider the bins, the smaller it is.
    const auto binWidth = float (sampleRate / SpectrumFft::kSize);
    const auto lowStep = std::max (0.25f, 0.6f - (binWidth - 10.0f) * 0.35f / 33.0f);
    const auto highStep = std::max (4.0f, 70.0f - (binWidth - 10.0f) * 54.0f / 33.0f);

    points.assign (1, Point {});
    for (auto position = 1.0f; position < SpectrumFft::kNumBins;)
    {
        const auto hertz = position * binWidth;
        points.push_back ({ int (position), hertz });
        position += juce::jmap (hertz, kLowestHertz, kHighestHertz, lowStep, highStep);
    }
}

void SpectrumCurveBuilder::setFallSteps (int steps)
{
    for (auto& bin : bins)
    {
        bin.reset (steps);
        bin.setCurrentAndTargetValue (kSilenceDb);
    }
}

void SpectrumCurveBuilder::follow (const SpectrumFft& frame, float floorDb)
{
    auto previousBin = -1;
    for (auto& point : points)
    {
        auto& smoothed = bins[point.bin];
        if (std::exchange (previousBin, point.bin) != point.bin)
        {
            const auto levelDb = frame.levelDb (point.bin, floorDb);
            if (levelDb < kIgnoredFromDb && levelDb > smoothed.getCurrentValue())
                smoothed.setCurrentAndTargetValue (levelDb);
            else if (levelDb < kIgnoredFromDb)
                smoothed.setTargetValue (levelDb);
        }
        point.levelDb = float (smoothed.getNextValue());
    }
}

void SpectrumCurveBuilder::build (juce::Path& curve, juce::Rectangle<float> bounds, float edgeX,
                                  float floorDb) const
{
    const auto centreX = bounds.getCentreX();

    curve.clear();
    curve.startNewSubPath (centreX, bounds.getBottom());
    for (const auto& point : points)
    {
        // 0 Hz has no place on a logarithmic scale.
        const auto y = point.bin == 0 ? bounds.getBottom()
                                      : std::floor (frequencyToY (point.hertz, 0.0f, bounds.getHeight()));
        curve.lineTo (juce::jmap (point.levelDb, floorDb, 0.0f, centreX, edgeX), y);
    }
    curve.lineTo (centreX, 0.0f);
}
} // namespace orvanthelium
