// Ids and thread priorities on Linux: nice values, and a real-time class for time-critical threads.
#include "platform/scheduling.h"

#include <algorithm>
#include <sched.h>
#include <sys/resource.h>
#include <unistd.h>

namespace platform
{
int processId() noexcept
{
    return getpid();
}

ThreadId currentThreadId() noexcept
{
    return ThreadId (gettid());
}

void setThreadPriority (ThreadId thread, ThreadPriority priority) noexcept
{
    // The lowest real-time level: ahead of all ordinary threads, behind the host's audio thread.
    const sched_param realTime { sched_get_priority_min (SCHED_RR) }, ordinary { 0 };
    if (priority == ThreadPriority::timeCritical
        && sched_setscheduler (pid_t (thread), SCHED_RR, &realTime) == 0)
        return;

    constexpr int nicePerStep = 5;
    const int processNice = getpriority (PRIO_PROCESS, id_t (getpid()));
    sched_setscheduler (pid_t (thread), SCHED_OTHER, &ordinary);
    setpriority (PRIO_PROCESS, thread, processNice - nicePerStep * std::clamp (int (priority), -2, 2));
}
} // namespace platform
