// A system handle that one thread may close while another uses it.
#pragma once

#include <atomic>

namespace platform
{
// The system gives a freed handle's number to the next who asks, so it is freed only by the last who leaves:
// the closer, or else the user.
template <typename Handle, void (*freeHandle) (Handle) noexcept>
class ClosableHandle
{
public:
    // Keeps the handle for its scope; false once that is closed.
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

    // Only the first call counts. The handle is still there while the user is woken.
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

    // One flag, and above it the users. Being open counts as one.
    static constexpr int kClosed = 1, kOneUser = 2;

    Handle handle;
    std::atomic<int> state { kOneUser };
};
} // namespace platform
