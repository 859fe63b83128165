// A table of fixed length that any index may be used on.
#pragma once

#include <array>
#include <cstddef>

namespace vorlan
{
// An index out of range reaches a spare element behind the real ones, which starts like them. So numbers from
// a skin or a peer need no check: a read gives the default, and a write changes no real element.
template <typename Element, int length>
class SpareTable
{
public:
    SpareTable() = default;
    explicit SpareTable (const Element& initial) { elements.fill (initial); }

    static constexpr int size() { return length; }

    Element& operator[] (int index) { return elements[placeOf (index)]; }
    const Element& operator[] (int index) const { return elements[placeOf (index)]; }

    auto begin() { return elements.begin(); }
    auto begin() const { return elements.begin(); }
    auto end() { return begin() + length; }
    auto end() const { return begin() + length; }

private:
    static std::size_t placeOf (int index)
    {
        return std::size_t (index >= 0 && index < length ? index : length);
    }

    std::array<Element, length + 1> elements {};
};
} // namespace vorlan
