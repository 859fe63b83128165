// The engine's locks and its event.
#pragma once

#include "platform/event.h"
#include "platform/word_wait.h"

#include <atomic>
#include <cstdint>

namespace vorlan
{
// What a worker thread shares with the threads that feed it: signal, reset, wait (milliseconds).
using SharedEvent = platform::Event;

// Holds a lock until the end of the scope.
template <typename Lock, auto take, auto giveBack>
class [[nodiscard]] ScopedHold
{
public:
    explicit ScopedHold (Lock& lockToHold) : lock (lockToHold) { (lock.*take)(); }
    ~ScopedHold() { (lock.*giveBack)(); }
    ScopedHold (const ScopedHold&) = delete;
    ScopedHold& operator= (const ScopedHold&) = delete;

private:
    Lock& lock;
};

// A lock with one unit, a counting semaphore with any other number. It is not re-entrant and has no owner:
// any thread may release it. Uncontended, taking and releasing are one atomic operation each.
class CoreLock
{
public:
    constexpr CoreLock() noexcept = default;
    constexpr explicit CoreLock (int units) noexcept : state (units * kOneUnit) {}

    void acquire() noexcept
    {
        if (! tryAcquire())
            waitForUnit (platform::kWaitForever);
    }

    [[nodiscard]] bool tryAcquire() noexcept
    {
        auto seen = state.load (std::memory_order_relaxed);
        while (seen >= kOneUnit)
            if (state.compare_exchange_weak (seen, seen - kOneUnit, std::memory_order_acquire))
                return true;
        return false;
    }

    // When the time runs out the caller goes on all the same, and releases as usual: its unit is a debt, and
    // nobody else gets in until that has been paid.
    void acquireTimed (int milliseconds) noexcept;

    // Nothing touches the lock after the unit is back, so its next holder may destroy it.
    void release() noexcept
    {
        auto seen = state.load (std::memory_order_relaxed);
        while (! state.compare_exchange_weak (seen, (seen + kOneUnit) & ~kHasSleepers,
                                              std::memory_order_release))
        {
        }

        if ((seen & kHasSleepers) != 0)
            platform::wakeAllOnWord (&state);
    }

    // How many timed acquisitions have run out.
    int timeOutCount() const noexcept { return timeOuts.load (std::memory_order_relaxed); }

    using Hold = ScopedHold<CoreLock, &CoreLock::acquire, &CoreLock::release>;

private:
    bool waitForUnit (int milliseconds) noexcept;

    // Bit 0 says that a thread sleeps. The bits above count the free units, and are negative while units are
    // owed.
    static constexpr std::int32_t kHasSleepers = 1, kOneUnit = 2;

    platform::WaitWord state { kOneUnit };
    std::atomic<int> timeOuts { 0 };
};

// Readers share a number of permits; a writer collects them all, and new readers queue behind it.
// A thread that holds a permit must not ask for another: with a writer waiting, both would stop for ever.
class CoreRwLock
{
public:
    explicit CoreRwLock (int readerPermits = 16) noexcept
        : readerLock (readerPermits), permits (readerPermits)
    {
    }

    void lockRead() noexcept;
    [[nodiscard]] bool tryLockRead() noexcept { return ! isWriterActive() && readerLock.tryAcquire(); }
    void unlockRead() noexcept { readerLock.release(); }

    void lockWrite() noexcept;
    void unlockWrite() noexcept;

    // A writer holds the lock, or waits for the readers to leave.
    bool isWriterActive() const noexcept { return writerActive; }

    using ReadHold = ScopedHold<CoreRwLock, &CoreRwLock::lockRead, &CoreRwLock::unlockRead>;
    using WriteHold = ScopedHold<CoreRwLock, &CoreRwLock::lockWrite, &CoreRwLock::unlockWrite>;

private:
    CoreLock readerLock, writerLock;
    std::atomic<bool> writerActive { false };
    const int permits;
};

// A flag that any thread may read and write without waiting, and a lock for the long operation it stands for.
class LockedFlag
{
public:
    explicit LockedFlag (bool initial = false) noexcept : value (initial) {}

    bool get() const noexcept { return value; }
    void set (bool newValue) noexcept { value = newValue; }

    CoreLock& busyLock() noexcept { return busy; }

private:
    std::atomic<bool> value;
    CoreLock busy;
};
} // namespace vorlan
