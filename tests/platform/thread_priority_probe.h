// Asks the system itself for the calling thread's priority; a higher urgency runs sooner.
#pragma once

#include <algorithm>

#ifdef _WIN32
#include <windows.h>
#else
#include <sys/resource.h>
#endif

namespace test
{
#ifdef _WIN32
inline int urgencyOfThisThread()
{
    return GetThreadPriority (GetCurrentThread());
}

inline int urgencyLoweredBy (int steps, int urgency)
{
    return urgency - steps;
}
#else
inline int urgencyOfThisThread()
{
    return -getpriority (PRIO_PROCESS, 0);
}

inline int urgencyLoweredBy (int steps, int urgency)
{
    constexpr int nicest = 19;
    return std::max (urgency - 5 * steps, -nicest);
}
#endif
} // namespace test
