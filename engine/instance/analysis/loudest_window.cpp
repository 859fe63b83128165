// Listens to the input in windows of one length, and keeps the loudest of each cycle of windows.
#include "engine/instance/analysis/loudest_window.h"

#include <cmath>

namespace vorlan
{
LoudestWindow::LoudestWindow (const CoreRef<CorePool>& pool, std::int32_t frames, int cycleLength,
                              double gateLevel)
    : windowsPerCycle (cycleLength), gate (gateLevel), recording (pool, frames, 2), best (pool, frames, 2),
      published (pool, frames, 2)
{
}

template <typename Sample>
void LoudestWindow::capture (const Sample* left, const Sample* right, int frames)
{
    for (int i = 0; i < frames; ++i)
    {
        recording.channel (0)[position] = left[i];
        recording.channel (1)[position] = right[i];
        if (std::abs (left[i]) > gate || std::abs (right[i]) > gate)
            ++loudFrames;

        if (++position == windowFrames())
            endWindow();
    }
}

template void LoudestWindow::capture (const float*, const float*, int);
template void LoudestWindow::capture (const double*, const double*, int);

void LoudestWindow::endWindow()
{
    windowInCycle = (windowInCycle + 1) % windowsPerCycle;
    const bool cycleEnds = windowInCycle == 0;

    if (loudFrames > bestLoudFrames)
    {
        std::swap (recording, best);
        bestLoudFrames = loudFrames;
        bestIsNew = true;
    }
    position = loudFrames = 0;

    if (bestIsNew && (cycleEnds || inFirstCycle))
    {
        std::swap (best, published);
        snapshotReady = true;
        bestIsNew = false;
    }

    if (cycleEnds && bestLoudFrames > 0)
    {
        inFirstCycle = false;
        bestLoudFrames = 0;
    }
}
} // namespace vorlan
