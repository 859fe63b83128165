// The handle through which engine objects are shared, also between threads.
#pragma once

#include <atomic>
#include <concepts>
#include <memory>
#include <utility>

namespace vorlan
{
namespace detail
{
// The control block that all handles to one object share. It holds the object, and the last handle deletes
// it.
struct CountedBlock
{
    virtual ~CountedBlock() = default;

    std::atomic<int> handles { 1 };
};

template <typename Content>
struct CountedBlockOf final : CountedBlock
{
    template <typename... Arguments>
    explicit CountedBlockOf (Arguments&&... arguments) : content (std::forward<Arguments> (arguments)...)
    {
    }

    Content content;
};

// One handle's reference to a control block. There are no weak references, so copying and dropping one is a
// single atomic operation.
class Share
{
public:
    Share() = default;
    explicit Share (std::unique_ptr<CountedBlock> fresh) noexcept : block (fresh.release()) {}
    Share (Share&& other) noexcept : block (std::exchange (other.block, nullptr)) {}

    Share (const Share& other) noexcept : block (other.block)
    {
        if (block != nullptr)
            block->handles.fetch_add (1, std::memory_order_relaxed);
    }

    ~Share()
    {
        if (block != nullptr && block->handles.fetch_sub (1, std::memory_order_acq_rel) == 1)
            delete block;
    }

    void swap (Share& other) noexcept { std::swap (block, other.block); }

private:
    CountedBlock* block = nullptr;
};
} // namespace detail

// Copies share one object and the last one destroys it. Handles to one object may be copied and dropped
// on any thread; the object guards its own state. An empty handle allocates nothing.
template <typename T>
class CoreRef
{
public:
    CoreRef() = default;
    CoreRef (const CoreRef&) = default;
    CoreRef (CoreRef&& other) noexcept
        : object (std::exchange (other.object, nullptr)), share (std::move (other.share))
    {
    }

    template <typename Derived>
    requires std::convertible_to<Derived*, T*> CoreRef (CoreRef<Derived> other)
    noexcept : object (other.object), share (std::move (other.share)) {}

    CoreRef& operator= (CoreRef other) noexcept
    {
        std::swap (object, other.object);
        share.swap (other.share);
        return *this;
    }

    template <typename... Arguments>
    static CoreRef make (Arguments&&... arguments)
    {
        auto block = std::make_unique<detail::CountedBlockOf<T>> (std::forward<Arguments> (arguments)...);
        auto* made = &block->content;
        return CoreRef (made, std::move (block));
    }

    static CoreRef wrap (std::unique_ptr<T> owned)
    {
        auto* wrapped = owned.get();
        return CoreRef (wrapped,
                        std::make_unique<detail::CountedBlockOf<std::unique_ptr<T>>> (std::move (owned)));
    }

    void reset() noexcept { *this = {}; }

    bool isSet() const noexcept { return object != nullptr; }
    T* get() const noexcept { return object; }
    T* operator->() const noexcept { return get(); }
    T& operator*() const noexcept { return *get(); }

    bool operator== (const CoreRef& other) const noexcept { return object == other.object; }

private:
    template <typename>
    friend class CoreRef;

    CoreRef (T* shared, std::unique_ptr<detail::CountedBlock> block)
        : object (shared), share (std::move (block))
    {
    }

    T* object = nullptr;
    detail::Share share;
};
} // namespace vorlan
