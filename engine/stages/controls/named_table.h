// The one lookup of all tables whose rows a program chooses by name.
#pragma once

#include <iterator>
#include <string_view>

namespace vorlan
{
// Rows have a `key`, which is matched exactly. The last match wins; without one it is the first row.
template <typename Table>
constexpr std::size_t indexOfKey (const Table& table, std::string_view key)
{
    auto index = std::size (table) - 1;
    while (index > 0 && table[index].key != key)
        --index;
    return index;
}

template <typename Table>
constexpr const auto& findByKey (const Table& table, std::string_view key)
{
    return table[indexOfKey (table, key)];
}
} // namespace vorlan
