// A plain array: its size is set in one call, and no element is inserted or removed.
#pragma once

#include "engine/runtime/memory/engine_allocator.h"

#include <concepts>
#include <cstddef>
#include <cstdint>

namespace vorlan
{
// Owns its elements and converts to a std::span. New elements are value-initialised, so plain ones are zero.
// A failed allocation throws CoreAnsx. No lock.
template <typename T>
class CoreArray
{
    static_assert (! std::same_as<T, bool>, "std::vector packs bools: use std::uint8_t");

public:
    CoreArray() = default;
    explicit CoreArray (std::size_t count) : elements (checked (count)) {}

    // These all drop the old content, before they allocate.
    void resize (std::size_t count)
    {
        free();
        elements = EngineVector<T> (checked (count));
    }
    void resizeZeroed (std::size_t count) { resize (count); }
    void resetZeroed (std::size_t count) { resize (count); }
    void allocate (std::size_t count) { resize (count); }

    // Keeps the content, and never shrinks.
    void grow (std::size_t count)
    {
        if (count > size())
            elements.resize (checked (count));
    }

    void free() noexcept { elements = EngineVector<T>(); }

    std::size_t size() const noexcept { return elements.size(); }
    bool isEmpty() const noexcept { return elements.empty(); }

    // Without a bounds check.
    T& at (std::size_t index) noexcept { return elements[index]; }
    const T& at (std::size_t index) const noexcept { return elements[index]; }
    T& operator[] (std::size_t index) noexcept { return at (index); }
    const T& operator[] (std::size_t index) const noexcept { return at (index); }

    T* data() noexcept { return elements.data(); }
    const T* data() const noexcept { return elements.data(); }
    auto begin() noexcept { return elements.begin(); }
    auto begin() const noexcept { return elements.begin(); }
    auto end() noexcept { return elements.end(); }
    auto end() const noexcept { return elements.end(); }

private:
    // A negative int arrives here as a huge size, and is refused as well.
    static std::size_t checked (std::size_t count)
    {
        if (count > UINT32_MAX)
            throwOutOfMemory();
        return count;
    }

    EngineVector<T> elements;
};
} // namespace vorlan
