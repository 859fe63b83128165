// The base classes of the engine's threads.
#pragma once

#include "engine/runtime/threads/locks.h"
#include "platform/thread.h"

#include <atomic>
#include <optional>

namespace vorlan
{
using platform::ThreadPriority;

// One system thread that calls `run`.
class CoreTthr
{
public:
    // Only stores it, for `applyPriority`. Creating the thread puts it back to normal.
    void setPriority (ThreadPriority wanted) noexcept { storedPriority = wanted; }
    ThreadPriority priority() const noexcept { return storedPriority; }

protected:
    CoreTthr() = default;
    virtual ~CoreTthr() = default;

    // An exception that leaves it is logged and ends this thread, not the host.
    virtual void run() {}

    // False, and an error line in the log, when the system has no thread to give.
    bool createSuspended();

    std::optional<platform::Thread> thread;

private:
    void threadProc() noexcept;

    std::atomic<ThreadPriority> storedPriority { ThreadPriority::normal };
};

// Runs its thread at most once. Any thread may call it, but its own thread cannot join or destroy it.
//
// Every thread class stops in its OWN destructor, because by the time of this one its members are gone:
//     ~Worker() override { requestStop(); request.signal(); stopAndJoin(); }
class CoreTthh : public CoreTthr
{
public:
    CoreTthh() = default;
    ~CoreTthh() override;

    void start();

    virtual void requestStop() { quit = true; }
    bool isStopRequested() const noexcept { return quit; }

    // Waits without limit, so `requestStop` comes first. Only the first call on a running thread waits.
    void stopAndJoin();

    // Start first: a thread that doesn't exist yet is created here, at normal priority.
    void applyPriority();

    // From a successful start until the join.
    bool isRunning() const noexcept { return phase == Phase::running || isStopping(); }
    bool isStopping() const noexcept { return phase == Phase::stopping; }

private:
    enum class Phase
    {
        startPending,
        running,
        stopping,
        stopped
    };

    CoreLock holderLock; // guards the thread's creation and the steps up to `stopping`
    std::atomic<Phase> phase { Phase::startPending };
    std::atomic<bool> quit { false };
};
} // namespace vorlan
