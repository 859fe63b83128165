// Waiting on a word with WaitOnAddress, for which the module needs Windows 8.
#include "platform/word_wait.h"

#include <windows.h>

namespace platform
{
void waitOnWord (const WaitWord& word, std::int32_t expected, int milliseconds) noexcept
{
    WaitOnAddress (const_cast<WaitWord*> (&word), &expected, sizeof (expected),
                   milliseconds < 0 ? INFINITE : DWORD (milliseconds));
}

void wakeAllOnWord (const WaitWord* word) noexcept
{
    WakeByAddressAll (const_cast<WaitWord*> (word));
}
} // namespace platform
