// A system thread that is created suspended.
#pragma once

#include "platform/event.h"
#include "platform/scheduling.h"

#include <functional>
#include <mutex>
#include <thread>

namespace platform
{
// `setPriority` may be called from any thread; the owner serialises the rest.
class Thread
{
public:
    // Starts at normal priority where the system allows it. Throws std::system_error when the system has no
    // thread to give.
    explicit Thread (std::function<void()> body);
    ~Thread() { join(); }

    void resume() noexcept;
    void setPriority (ThreadPriority priority);

    // Waits for the body to return. A thread that was never resumed ends without calling it.
    void join();

private:
    void live (const std::function<void()>& body);
    void setId (ThreadId newId);

    Event born, released;
    std::atomic<bool> resumed { false };
    std::mutex idMutex;
    ThreadId id = 0; // 0 again once the thread ends, when the system may give its id to another
    std::thread thread;
};
} // namespace platform
