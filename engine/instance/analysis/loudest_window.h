// Listens to the input in windows of one length, and keeps the loudest of each cycle of windows.
#pragma once

#include "engine/convolution/audio_files/multi_channel_buffer.h"

namespace vorlan
{
// A window is as loud as it has frames above the gate. During the first cycle every new loudest window
// becomes the snapshot at once; later the snapshot changes only when a cycle ends.
//
// Its owner serialises access. Only construction and destruction are not for the audio thread.
class LoudestWindow
{
public:
    LoudestWindow (const CoreRef<CorePool>& pool, std::int32_t windowFrames, int windowsPerCycle,
                   double gate);

    template <typename Sample>
    void capture (const Sample* left, const Sample* right, int frames);

    std::int32_t windowFrames() const { return recording.frameCount(); }

    // Two channels. Null until a window has been loud.
    const MultiChannelBuffer* snapshot() const { return snapshotReady ? &published : nullptr; }

private:
    void endWindow();

    const int windowsPerCycle;
    const double gate;

    // A window moves from one buffer to the next by a swap, never by a copy.
    MultiChannelBuffer recording, best, published;

    std::int32_t position = 0, loudFrames = 0, bestLoudFrames = 0;
    int windowInCycle = 0;
    bool inFirstCycle = true, bestIsNew = false, snapshotReady = false;
};
} // namespace vorlan
