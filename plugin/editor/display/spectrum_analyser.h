// Turns the blocks of one of the processor's feeds into a pair of mirrored spectrum curves.
#pragma once

#include "plugin/editor/display/spectrum_curve.h"
#include "plugin/processor/meters/block_fifo.h"

#include <optional>

namespace orvanthelium
{
// Message thread only; it is the one reader of its feed.
class SpectrumAnalyser
{
public:
    explicit SpectrumAnalyser (BlockFifo& feed) : sampleFifo (feed) {}

    // The level that lies on the centre line: below 0.
    void setFloor (float decibels) { floorDb = decibels; }

    // Takes the blocks that are waiting, and allocates nothing once warm.
    void process (juce::Rectangle<float> bounds, double sampleRate);

    // In place of `process` while the curves are hidden, so that they don't come back with old sound.
    void rest();

    // Empty until there is enough sound for a spectrum.
    juce::Path rightPath, leftPath;

private:
    // What depends on the sample rate.
    struct Analysis
    {
        explicit Analysis (double rate);

        double sampleRate;
        SpectrumFft fftStage;
        SpectrumCurveBuilder curve;
    };

    BlockFifo& sampleFifo;
    juce::AudioBuffer<float> block;
    std::optional<Analysis> analysis;
    float floorDb = -100.0f;
    juce::Rectangle<float> pathBounds;
};
} // namespace orvanthelium
