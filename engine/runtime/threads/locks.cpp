// The waiting side of the engine's locks.
#include "engine/runtime/threads/locks.h"

#include "platform/clock.h"

#include <algorithm>

namespace vorlan
{
void CoreLock::acquireTimed (int milliseconds) noexcept
{
    if (tryAcquire() || waitForUnit (std::max (milliseconds, 0)))
        return;

    // The debt shares its word with the units, so a release at this very moment cannot miss it.
    state.fetch_sub (kOneUnit, std::memory_order_acquire);
    timeOuts.fetch_add (1, std::memory_order_relaxed);
}

bool CoreLock::waitForUnit (int milliseconds) noexcept
{
    const platform::Deadline deadline (milliseconds);

    while (! tryAcquire())
    {
        const int left = deadline.millisecondsLeft();
        if (left == 0)
            return false;

        // A release wakes every sleeper and clears the flag; those who come away empty raise it again.
        auto seen = state.load (std::memory_order_relaxed);
        const auto asleep = seen | kHasSleepers;
        if (seen < kOneUnit && state.compare_exchange_strong (seen, asleep, std::memory_order_relaxed))
            platform::waitOnWord (state, asleep, left);
    }
    return true;
}

void CoreRwLock::lockRead() noexcept
{
    if (isWriterActive())
    {
        writerLock.acquire();
        writerLock.release();
    }
    readerLock.acquire();
}

void CoreRwLock::lockWrite() noexcept
{
    writerLock.acquire();
    writerActive = true;
    for (int i = 0; i < permits; ++i)
        readerLock.acquire();
}

void CoreRwLock::unlockWrite() noexcept
{
    for (int i = 0; i < permits; ++i)
        readerLock.release();
    writerActive = false;
    writerLock.release();
}
} // namespace vorlan
