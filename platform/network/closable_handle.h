// A system handle that one thread may close while another uses it.
#pragma once

#include <atomic>

namespace platform
{
// The system reuses the number of a freed handle for the next one that it opens. So the handle is freed only
// when nobody uses it any more: by `close`, or else at the end of the last `Use`.
template <typename Handle, void (*freeHandle) (Handle) noexcept>
class ClosableHandle
{
public:
    // Keeps the handle from being freed for the length of a scope. False when it was closed before.
    class [[nodiscard]] Use
    {
    public:
        explicit Use (ClosableHandle& used) noexcept : owner (used), entered (used.enter()) {}
        Use (const Use&) = delete;
        Use& operator= (const Use&) = delete;

        ~Use()
        {
            if (entered)
                owner.leave();
        }

        explicit operator bool() const noexcept { return entered; }
        Handle& operator*() const noexcept { return owner.handle; }
        Handle* operator->() const noexcept { return &owner.handle; }

    private:
        ClosableHandle& owner;
        const bool entered;
    };

    explicit ClosableHandle (Handle owned) noexcept : handle (owned) {}

    ~ClosableHandle()
    {
        close ([] {});
    }

    // Only the first call does anything. `wakeUser` ends a wait on the handle, which is still valid then.
    template <typename Wake>
    void close (Wake&& wakeUser) noexcept
    {
        if ((state.fetch_or (kClosed) & kClosed) != 0)
            return;

        wakeUser();
        leave();
    }

private:
    bool enter() noexcept
    {
        for (auto seen = state.load(); (seen & kClosed) == 0;)
            if (state.compare_exchange_weak (seen, seen + kOneUser))
                return true;
        return false;
    }

    void leave() noexcept
    {
        if (state.fetch_sub (kOneUser) == kClosed + kOneUser)
            freeHandle (handle);
    }

    // Bit 0 says that the handle is closed. The bits above count its users, of whom an open handle is one
    // itself.
    static constexpr int kClosed = 1, kOneUser = 2;

    Handle handle;
    std::atomic<int> state { kOneUser };
};
} // namespace platform
