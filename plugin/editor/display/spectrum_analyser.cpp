// Drains a feed into the transform and the curves.
#include "plugin/editor/display/spectrum_analyser.h"

#include "plugin/processor/meters/meter_values.h"

namespace orvanthelium
{
namespace
{
constexpr double kFallSeconds = 0.3;
} // namespace

SpectrumAnalyser::Analysis::Analysis (double rate)
    : sampleRate (rate), fftStage (rate),
      curve (fftStage, juce::roundToInt (kFallSeconds * MeterValues::kFeedBlocksPerSecond))
{
}

void SpectrumAnalyser::process (juce::Rectangle<float> bounds, double sampleRate)
{
    if (sampleRate <= 0.0) // the host has not prepared the processor yet
        return;

    if (! analysis || analysis->sampleRate != sampleRate)
        analysis.emplace (sampleRate);
    auto& [rate, fftStage, curve] = *analysis;

    // Counted first: in an offline render blocks can arrive faster than they are analysed.
    const auto waiting = sampleFifo.getNumReadyBlocks();
    auto followed = false;
    for (int taken = 0; taken < waiting && sampleFifo.pullBlock (block); ++taken)
        if (fftStage.produce ({ block.getReadPointer (0), std::size_t (block.getNumSamples()) }))
        {
            curve.follow (fftStage, floorDb);
            followed = true;
        }

    // A full feed has dropped what came next.
    if (waiting == BlockFifo::kCapacity)
        fftStage.clear();

    const bool boundsChanged = std::exchange (pathBounds, bounds) != bounds;
    if (! followed && (! boundsChanged || leftPath.isEmpty()))
        return;

    curve.build (rightPath, bounds, bounds.getRight(), floorDb);
    curve.build (leftPath, bounds, bounds.getX(), floorDb);
}

void SpectrumAnalyser::rest()
{
    for (auto waiting = sampleFifo.getNumReadyBlocks(); waiting > 0 && sampleFifo.pullBlock (block);
         --waiting)
        continue;
    analysis.reset();
    rightPath.clear();
    leftPath.clear();
}
} // namespace orvanthelium
