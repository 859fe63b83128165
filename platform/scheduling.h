// The process and its threads as the system's scheduler knows them.
#pragma once

#include <cstdint>

namespace platform
{
using ThreadId = std::uint32_t;

// The values are those of Windows.
enum class ThreadPriority
{
    lowest = -2,
    belowNormal = -1,
    normal = 0,
    aboveNormal = 1,
    highest = 2,
    timeCritical = 15
};

int processId() noexcept;
ThreadId currentThreadId() noexcept;

// A refusal is ignored: on Linux, raising a priority takes a privilege that many users lack.
void setThreadPriority (ThreadId thread, ThreadPriority priority) noexcept;
} // namespace platform
