// The search tree in an array.
#include "engine/runtime/numbers/search_tree.h"

#include <gtest/gtest.h>

namespace vorlan
{
namespace
{
// Writes a node as its left side, index and right side in brackets, and a missing one as nothing,
// so the text shows the shape.
std::string drawn (const SearchTreeEntry* entry)
{
    if (entry == nullptr)
        return {};
    return std::string ("(").append (drawn (entry->left)) + std::to_string (entry->index)
           + drawn (entry->right) + ')';
}

TEST (SearchTree, isBalancedAndEndsBeforeTheFirstRepeatedKey)
{
    // The keys get sorted and the middle one becomes the root, the upper of two: 3 for four keys.
    // In the third case the second 2 ends the tree, so 3 is lost as well.
    const std::pair<std::vector<int>, const char*> cases[] { { { 3, 1, 2 }, "((1)2(3))" },
                                                             { { 4, 3, 2, 1 }, "(((1)2)3(4))" },
                                                             { { 1, 2, 2, 3 }, "((1)2)" },
                                                             { {}, "" } };
    for (const auto& [keys, expected] : cases)
    {
        SearchTreeEntry stale;
        std::vector<SearchTreeEntry> entries;
        // Halved keys such as 1 and 1.5 would look equal if cut to integers. The stale links must
        // be replaced, even in entries left out of the tree.
        for (const int key : keys)
            entries.push_back ({ .key = key * 0.5, .index = key, .left = &stale, .right = &stale });

        EXPECT_EQ (drawn (buildSearchTree (entries)), expected);
        for (const auto& entry : entries)
            EXPECT_TRUE (entry.left != &stale && entry.right != &stale);
    }
}
} // namespace
} // namespace vorlan
