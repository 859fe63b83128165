// What the audio thread leaves for the editor's meters and analyser.
#pragma once

#include "plugin/processor/meters/block_fifo.h"

#include <atomic>

namespace orvanthelium
{
inline constexpr float kSilenceDb = -100;

// Any thread may load the atomics; one thread may pull from the feeds.
struct MeterValues
{
    // The window sets this while it is open. The rest is measured only then.
    std::atomic<bool> isWatched { false };

    // The feeds' blocks take the same time at every sample rate, and whatever the host's blocks are.
    static constexpr double kFeedBlocksPerSecond = 90;
    BlockFifo sideFeed { 1 };
    BlockFifo midFeed { 0 };

    // The last second above 200 Hz, before and after the bands. Without sound they are -100 dB.
    std::atomic<float> splitLevelDb { kSilenceDb };
    std::atomic<float> outputLevelDb { kSilenceDb };

    std::atomic<float> outputCorrelationSmoothed { 0.0f }; // -1 to 1, ramped for display
};
} // namespace orvanthelium
