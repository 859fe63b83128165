// The heap as the engine's strings and containers use it: running out of it is a CoreAnsx.
#pragma once

#include <cstddef>
#include <new>
#include <string>
#include <vector>

namespace vorlan
{
// Throws a CoreAnsx whose message was made while there still was memory.
[[noreturn]] void throwOutOfMemory();

// Tries ten times in a row. The block goes back through operator delete.
[[nodiscard]] void* allocateOrThrow (std::size_t bytes);

// For work that allocates through the standard library's own allocator.
template <typename Action>
decltype (auto) orOutOfMemory (Action&& action)
{
    try
    {
        return action();
    }
    catch (const std::bad_alloc&)
    {
        throwOutOfMemory();
    }
}

template <typename T>
struct EngineAllocator
{
    using value_type = T;

    EngineAllocator() = default;

    template <typename Other>
    constexpr EngineAllocator (const EngineAllocator<Other>&) noexcept
    {
    }

    T* allocate (std::size_t count)
    {
        static_assert (alignof (T) <= __STDCPP_DEFAULT_NEW_ALIGNMENT__);
        return static_cast<T*> (allocateOrThrow (count * sizeof (T)));
    }

    void deallocate (T* block, std::size_t) noexcept { operator delete (block); }

    bool operator== (const EngineAllocator&) const = default;
};

template <typename T>
using EngineVector = std::vector<T, EngineAllocator<T>>;

using EngineBytes = std::basic_string<char, std::char_traits<char>, EngineAllocator<char>>;
} // namespace vorlan
