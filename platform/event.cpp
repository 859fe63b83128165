// The manual-reset event, on one word.
#include "platform/event.h"

#include "platform/clock.h"

namespace platform
{
void Event::signal() noexcept
{
    const auto signalled = [] (std::int32_t old)
    { return (std::int32_t (std::uint32_t (old) + kOneSignal) | kSignalled) & ~kHasSleepers; };

    auto seen = state.load (std::memory_order_relaxed);
    while (! state.compare_exchange_weak (seen, signalled (seen), std::memory_order_release))
    {
    }

    if ((seen & kHasSleepers) != 0)
        wakeAllOnWord (&state);
}

bool Event::wait (int milliseconds) noexcept
{
    const auto first = state.load (std::memory_order_acquire);
    if ((first & kSignalled) != 0)
        return true;

    const Deadline deadline (milliseconds);
    const auto asleep = first | kHasSleepers;

    for (auto seen = first; (seen | kHasSleepers) == asleep; seen = state.load (std::memory_order_acquire))
    {
        const int left = deadline.millisecondsLeft();
        if (left == 0)
            return false;

        if (state.compare_exchange_strong (seen, asleep, std::memory_order_relaxed))
            waitOnWord (state, asleep, left);
    }
    return true;
}
} // namespace platform
