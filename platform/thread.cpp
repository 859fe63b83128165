// A std::thread that waits at a gate until it is resumed.
#include "platform/thread.h"

namespace platform
{
Thread::Thread (std::function<void()> body) : thread (&Thread::live, this, std::move (body))
{
    born.wait();

    // On Linux a new thread inherits the priority of its creator.
    setPriority (ThreadPriority::normal);
}

void Thread::resume() noexcept
{
    resumed = true;
    released.signal();
}

void Thread::setPriority (ThreadPriority priority)
{
    const std::scoped_lock hold (idMutex);
    if (id != 0)
        setThreadPriority (id, priority);
}

void Thread::join()
{
    released.signal();
    if (thread.joinable())
        thread.join();
}

void Thread::live (const std::function<void()>& body)
{
    setId (currentThreadId());
    born.signal();

    released.wait();
    if (resumed)
        body();

    setId (0);
}

void Thread::setId (ThreadId newId)
{
    const std::scoped_lock hold (idMutex);
    id = newId;
}
} // namespace platform
