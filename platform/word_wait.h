// Sleeping until a 32-bit word changes: std::atomic::wait, but with a time-out.
#pragma once

#include "platform/clock.h"

#include <atomic>
#include <cstdint>

namespace platform
{
using WaitWord = std::atomic<std::int32_t>;
static_assert (sizeof (WaitWord) == 4 && WaitWord::is_always_lock_free);

// Sleeps unless the word differs from `expected`. A negative time is no limit. It may return early: look at
// the word again.
void waitOnWord (const WaitWord& word, std::int32_t expected, int milliseconds) noexcept;

// A system call. Only the address is used, so the word may be gone by now.
void wakeAllOnWord (const WaitWord* word) noexcept;
} // namespace platform
