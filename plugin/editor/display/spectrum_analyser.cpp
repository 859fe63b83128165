// Drains a feed into the transform and the curves, and sets how fast the curves fall.
#include "plugin/editor/display/spectrum_analyser.h"

#include <optional>

namespace orvanthelium
{
namespace
{
struct FactorFrom
{
    double threshold;
    float factor;
};

constexpr FactorFrom kRateFactors[] = {
    { 192000, 6.0f }, { 176000, 5.0f }, { 88200, 2.5f }, { 44100, 1.0f }
};
constexpr FactorFrom kSizeFactors[] = { { 2048, 0.15f }, { 1024, 0.3f }, { 512, 0.6f }, { 256, 1.2f } };
constexpr double kUnscaledFallSteps = 48.0;

std::optional<float> factorFor (double value, std::span<const FactorFrom> table)
{
    for (const auto& row : table)
        if (value >= row.threshold)
            return row.factor;
    return std::nullopt;
}
} // namespace

void SpectrumAnalyser::setSampleRateFactor (double sampleRate)
{
    rateFactor = factorFor (sampleRate, kRateFactors).value_or (rateFactor);
}

void SpectrumAnalyser::setBlockSizeFactor (int blockSize)
{
    if (const auto sizeFactor = factorFor (blockSize, kSizeFactors))
        curve.setFallSteps (int (double (rateFactor * *sizeFactor) * kUnscaledFallSteps));
}

void SpectrumAnalyser::process (juce::Rectangle<float> bounds, double sampleRate)
{
    if (sampleRate <= 0.0) // the host has not prepared the processor yet
        return;

    curve.setSampleRate (sampleRate);

    // Counted first: in an offline render blocks can arrive faster than they are analysed.
    const auto waiting = sampleFifo.getNumReadyBlocks();
    auto taken = 0;
    for (; taken < waiting && sampleFifo.pullBlock (block); ++taken)
    {
        fftStage.produce ({ block.getReadPointer (0), std::size_t (block.getNumSamples()) });
        curve.follow (fftStage, floorDb);
    }

    const bool boundsChanged = std::exchange (pathBounds, bounds) != bounds;
    if (taken == 0 && (! boundsChanged || leftPath.isEmpty()))
        return;

    curve.build (rightPath, bounds, bounds.getRight(), floorDb);
    curve.build (leftPath, bounds, bounds.getX(), floorDb);
}
} // namespace orvanthelium
