// A manual-reset event.
#pragma once

#include "platform/word_wait.h"

namespace platform
{
// Starts unsignalled. Any thread may call anything. `signal` and `reset` never wait or allocate, and `signal`
// makes a system call only when a thread has gone to sleep on the event.
class Event
{
public:
    // Releases every thread that waits now, even if a reset follows at once.
    void signal() noexcept;
    void reset() noexcept { state.fetch_and (~kSignalled, std::memory_order_acq_rel); }

    bool isSignalled() const noexcept { return (state.load (std::memory_order_acquire) & kSignalled) != 0; }

    // True when signalled, false when the time ran out; a negative time is no limit. The event stays
    // signalled.
    bool wait (int milliseconds = kWaitForever) noexcept;

private:
    // Two flags, and above them the number of signals so far.
    static constexpr std::int32_t kSignalled = 1, kHasSleepers = 2, kOneSignal = 4;

    WaitWord state { 0 };
};
} // namespace platform
