// The search in a sorted list that also tells whether it hit the name.
#pragma once

#include "engine/runtime/containers/named_list.h"

namespace vorlan
{
struct SortedPosition
{
    int position = -1;       // how many items sort before or equal to the name; -1 in an empty list
    int lastComparison = -1; // 0 when the last of these items equals the name, else 1; -1 when there is none
};

template <typename Item>
SortedPosition findSorted (const CoreNodeList<Item>& list, std::string_view name)
{
    const auto position = list.upperBound (name);
    if (position <= 0)
        return { position, -1 };
    return { position, list.nameAt (position - 1) == name ? 0 : 1 };
}
} // namespace vorlan
