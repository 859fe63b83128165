// Turns the blocks of one of the processor's feeds into a pair of mirrored spectrum curves.
#pragma once

#include "plugin/editor/display/spectrum_curve.h"
#include "plugin/processor/meters/block_fifo.h"

namespace orvanthelium
{
// Message thread only; it is the one reader of its feed.
class SpectrumAnalyser
{
public:
    explicit SpectrumAnalyser (BlockFifo& feed) : sampleFifo (feed) {}

    // The curves fall by one step per block. These two adapt the number of steps, so that a fall always takes
    // about the same time. A new rate takes effect with the next `setBlockSizeFactor`, which restarts the
    // curves. Rates below 44100 and sizes below 256 are ignored.
    void setSampleRateFactor (double sampleRate);
    void setBlockSizeFactor (int blockSize);

    // The level that lies on the centre line: below 0.
    void setFloor (float decibels) { floorDb = decibels; }

    // Takes the blocks that are waiting. Allocates only when the sample rate or the block size has changed.
    void process (juce::Rectangle<float> bounds, double sampleRate);

    // Empty until the first block. Their y is relative to the top of the bounds.
    juce::Path rightPath, leftPath;

private:
    BlockFifo& sampleFifo;
    juce::AudioBuffer<float> block;
    SpectrumFft fftStage;
    SpectrumCurveBuilder curve;
    float rateFactor = 1.0f;
    float floorDb = -100.0f;
    juce::Rectangle<float> pathBounds;
};
} // namespace orvanthelium
