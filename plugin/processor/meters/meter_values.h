// What the audio thread leaves for the editor's meters and analyser.
#pragma once

#include "plugin/processor/meters/block_fifo.h"

#include <atomic>

namespace orvanthelium
{
// Any thread may load the atomics; one thread may pull from the feeds.
struct MeterValues
{
    // The window sets this while it is open. Otherwise only lastBlockSize is kept.
    std::atomic<bool> isWatched { false };

    BlockFifo sideFeed { 1 };
    BlockFifo midFeed { 0 };

    std::atomic<float> splitLevelDb { 0.0f };              // of the bands as split, above 200 Hz
    std::atomic<float> outputLevelDb { 0.0f };             // of the summed bands, before the output gain
    std::atomic<float> outputCorrelationSmoothed { 0.0f }; // -1 to 1, ramped for display
    std::atomic<int> lastBlockSize { 0 };
};
} // namespace orvanthelium
