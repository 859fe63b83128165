// A balanced binary search tree, linked through an array that the caller owns.
#pragma once

#include <cstdint>
#include <span>

namespace vorlan
{
struct SearchTreeEntry
{
    double key = 0.0;
    double value = 0.0; // the caller's, as is the index
    std::int32_t index = 0;
    SearchTreeEntry* left = nullptr;
    SearchTreeEntry* right = nullptr;
};

// Sorts the entries by key and returns the root. The tree ends before the first repeated key: the larger ones
// are left out too.
SearchTreeEntry* buildSearchTree (std::span<SearchTreeEntry> entries);

// Links sorted entries. Of two middle entries the upper is the root; null for none.
SearchTreeEntry* linkSearchTree (std::span<SearchTreeEntry> entries);
} // namespace vorlan
