// Ids and thread priorities on Windows.
#include "platform/scheduling.h"

#include <windows.h>

namespace platform
{
int processId() noexcept
{
    return int (GetCurrentProcessId());
}

ThreadId currentThreadId() noexcept
{
    return GetCurrentThreadId();
}

void setThreadPriority (ThreadId thread, ThreadPriority priority) noexcept
{
    if (const auto handle = OpenThread (THREAD_SET_INFORMATION, FALSE, thread))
    {
        SetThreadPriority (handle, int (priority));
        CloseHandle (handle);
    }
}
} // namespace platform
