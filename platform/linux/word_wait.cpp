// Waiting on a word with a futex.
#include "platform/word_wait.h"

#include <climits>
#include <ctime>
#include <linux/futex.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace platform
{
void waitOnWord (const WaitWord& word, std::int32_t expected, int milliseconds) noexcept
{
    const timespec timeOut { milliseconds / 1000, milliseconds % 1000 * 1'000'000L };
    syscall (SYS_futex, &word, FUTEX_WAIT_PRIVATE, expected, milliseconds < 0 ? nullptr : &timeOut);
}

void wakeAllOnWord (const WaitWord* word) noexcept
{
    syscall (SYS_futex, word, FUTEX_WAKE_PRIVATE, INT_MAX);
}
} // namespace platform
