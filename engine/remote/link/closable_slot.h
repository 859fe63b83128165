// Owns an object in whose calls one thread blocks, such as a socket, so that another thread can close it.
#pragma once

#include <atomic>
#include <memory>
#include <thread>

namespace vorlan
{
// All calls but `close` belong to one thread at a time.
template <typename Content>
class ClosableSlot
{
public:
    // Returns the new content. Once the slot is closed, so is whatever is put into it.
    Content* replace (std::unique_ptr<Content> next)
    {
        take();
        owned = std::move (next);
        shown = owned.get();
        if (closed && owned != nullptr)
            owned->close();
        return owned.get();
    }

    std::unique_ptr<Content> take()
    {
        // Another thread may still be inside the old content's `close`, which takes only a moment.
        shown = nullptr;
        while (closers > 0)
            std::this_thread::yield();
        return std::move (owned);
    }

    // Empty and open again.
    void reset()
    {
        take();
        closed = false;
    }

    // Null when it is empty or closed.
    Content* get() const noexcept { return closed ? nullptr : owned.get(); }
    bool isClosed() const noexcept { return closed; }

    // From any thread. It neither waits nor allocates.
    void close() noexcept
    {
        closed = true;
        ++closers;
        if (auto* content = shown.load())
            content->close();
        --closers;
    }

private:
    std::unique_ptr<Content> owned;
    std::atomic<Content*> shown { nullptr };
    std::atomic<int> closers { 0 };
    std::atomic<bool> closed { false };
};
} // namespace vorlan
