// The bounds that every reader sets to a text, which may come from a host project, a peer or a foreign file.
#pragma once

#include "engine/documents/keyword_tree.h"
#include "engine/runtime/engine_error.h"

namespace vorlan
{
// Writers, merges and the level reader recurse once per level.
inline constexpr int kDeepestNesting = 512;

// Every item of a list gets a copy of the list's name, so memory would grow with the square of the text.
inline constexpr std::size_t kLongestListName = 255;

// One byte of a list can make two nodes, and a text may come compressed: a small file could ask for
// gigabytes. Readers make all their nodes through this, which throws CoreAnsx when the tree has grown too
// large.
class TreeBudget
{
public:
    CoreNode& addChild (CoreNode& parent, std::string_view name)
    {
        bytes += kBytesPerNode + name.size();
        if (bytes > kLargestTree)
            throw CoreAnsx();
        return parent.addChild (name);
    }

private:
    static constexpr std::size_t kBytesPerNode = 100, kLargestTree = std::size_t (256) << 20;

    std::size_t bytes = 0;
};
} // namespace vorlan
