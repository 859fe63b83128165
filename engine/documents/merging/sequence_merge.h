// Merges lists whose entries are told apart by a "SEQUENCE" number inside them, not by their names.
#pragma once

#include "engine/documents/keyword_tree.h"
#include "engine/runtime/containers/named_list.h"

namespace vorlan
{
struct NodeRef
{
    CoreString name;
    CoreNode* node = nullptr; // not owned
};

// Adds an item for each element below the node that is called key, named by the element's raw value. The item
// refers to the owner. Without an owner, it refers to the child of the node that contains the element, or to
// nothing when the element is such a child itself.
void indexSequence (CoreNodeList<NodeRef>& index, const CoreNode& node, std::string_view key,
                    CoreNode* owner = nullptr);

// Moves the numbered entries of the source's element of that name to the end of the target's, each in place
// of the entry with its number. Numbers are raw texts: " 10" goes before " 2", and " 2" is not " 2 ". Nothing
// happens when a tree or its element is missing. The two trees must not share nodes.
void mergeBySequence (CoreNode* sourceTree, CoreNode* targetTree, std::string_view name);
} // namespace vorlan
