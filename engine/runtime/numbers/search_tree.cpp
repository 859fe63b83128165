// A balanced binary search tree in an array.
#include "engine/runtime/numbers/search_tree.h"

#include <algorithm>

namespace vorlan
{
SearchTreeEntry* buildSearchTree (std::span<SearchTreeEntry> entries)
{
    for (auto& entry : entries)
        entry.left = entry.right = nullptr;

    // Not std::sort: keys come from files and may be NaN, and this order decides which of two equal keys
    // stays.
    for (auto first = entries.begin(); first != entries.end(); ++first)
        for (auto other = first + 1; other != entries.end(); ++other)
            if (first->key > other->key)
                std::iter_swap (first, other);

    const auto repeated = std::ranges::adjacent_find (entries, {}, &SearchTreeEntry::key);
    return linkSearchTree ({ entries.begin(), repeated == entries.end() ? repeated : repeated + 1 });
}

SearchTreeEntry* linkSearchTree (std::span<SearchTreeEntry> entries)
{
    if (entries.empty())
        return nullptr;

    const auto middle = entries.size() / 2;
    auto& root = entries[middle];
    root.left = linkSearchTree (entries.first (middle));
    root.right = linkSearchTree (entries.subspan (middle + 1));
    return &root;
}
} // namespace vorlan
