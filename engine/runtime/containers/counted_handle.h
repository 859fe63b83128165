// The handle through which engine objects are shared, also between threads.
#pragma once

#include <concepts>
#include <memory>
#include <utility>

namespace vorlan
{
// Copies share one object and the last one destroys it. Handles to one object may be copied and dropped
// on any thread; the object guards its own state. An empty handle allocates nothing.
template <typename T>
class CoreRef
{
public:
    CoreRef() = default;

    template <typename Derived>
        requires std::convertible_to<Derived*, T*>
    CoreRef (CoreRef<Derived> other) : object (std::move (other.object))
    {
    }

    template <typename... Arguments>
    static CoreRef make (Arguments&&... arguments)
    {
        return CoreRef (std::make_shared<T> (std::forward<Arguments> (arguments)...));
    }

    static CoreRef wrap (std::unique_ptr<T> owned) { return CoreRef (std::move (owned)); }

    void reset() noexcept { object.reset(); }

    bool isSet() const noexcept { return object != nullptr; }
    T* get() const noexcept { return object.get(); }
    T* operator->() const noexcept { return get(); }
    T& operator*() const noexcept { return *get(); }

    bool operator== (const CoreRef&) const = default;

private:
    template <typename>
    friend class CoreRef;

    explicit CoreRef (std::shared_ptr<T> shared) : object (std::move (shared)) {}

    std::shared_ptr<T> object;
};
} // namespace vorlan
