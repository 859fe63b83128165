// A thread that drops handles for those who can't wait until their objects are destroyed.
#pragma once

#include "engine/runtime/containers/counted_handle.h"
#include "engine/runtime/threads/worker_thread.h"

#include <vector>

namespace vorlan
{
// The newest goes first, and no lock is held meanwhile. What is left goes with the thread object.
template <typename Object>
class CoreDfsm final : private CoreTthh
{
public:
    CoreDfsm() { start(); }

    ~CoreDfsm() override
    {
        requestStop();
        wake.signal();
        stopAndJoin();
    }

    // From any thread.
    void queueRelease (CoreRef<Object> handle)
    {
        const CoreLock::Hold held (lock);
        queue.push_back (std::move (handle));
        wake.signal();
    }

private:
    void run() override
    {
        for (wake.reset(); ! isStopRequested(); wake.reset())
            if (! takeNewest().isSet())
                wake.wait();
    }

    CoreRef<Object> takeNewest()
    {
        const CoreLock::Hold held (lock);
        if (queue.empty())
            return {};

        auto newest = std::move (queue.back());
        queue.pop_back();
        return newest;
    }

    CoreLock lock;
    std::vector<CoreRef<Object>> queue;
    SharedEvent wake;
};
} // namespace vorlan
