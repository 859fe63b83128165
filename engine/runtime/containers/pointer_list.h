// A growable list of pointers to items that belong to somebody else.
#pragma once

#include "engine/runtime/memory/engine_allocator.h"

#include <algorithm>
#include <cstddef>

namespace vorlan
{
// Removing items keeps the capacity, so refilling the list allocates nothing. No lock. This is one of the
// engine's services for others: the engine itself doesn't use it.
template <typename T>
class PointerList
{
public:
    int size() const noexcept { return int (items.size()); }
    bool isEmpty() const noexcept { return items.empty(); }

    // New slots are null.
    void setCount (int count) { items.resize (std::size_t (std::max (count, 0))); }

    void append (T* item) { items.push_back (item); }

    // An index out of range appends.
    void insertAt (int index, T* item)
    {
        items.insert (holds (index) ? items.begin() + index : items.end(), item);
    }

    // An index out of range changes nothing.
    void removeAt (int index) noexcept
    {
        if (holds (index))
            items.erase (items.begin() + index);
    }

    void clear() noexcept { items.clear(); }

    T*& operator[] (int index) noexcept { return items[std::size_t (index)]; }
    T* operator[] (int index) const noexcept { return items[std::size_t (index)]; }

    auto begin() const noexcept { return items.begin(); }
    auto end() const noexcept { return items.end(); }

private:
    bool holds (int index) const noexcept { return index >= 0 && index < size(); }

    EngineVector<T*> items;
};
} // namespace vorlan
