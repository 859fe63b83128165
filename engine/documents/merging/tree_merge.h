// Merges one keyword tree into another, element by element.
#pragma once

#include "engine/documents/keyword_tree.h"

namespace vorlan
{
// An element of the source goes into the target's last element of its name, or into a new one. A value
// deletes all that the target's element holds, also what this merge has put there. The two trees must not
// share nodes; without a source nothing happens.
//
// With a selector key, only those branches are merged that lead to an element holding that key with that
// value. The branches beside them leave their names in the target, without content.
void mergeKeywordTree (const CoreNode* source, CoreNode& target, std::string_view selectorKey = {},
                       std::string_view selectorValue = {});

// Appends copies of all the source's children. For lists, whose entries a merge would melt into one.
void copyKeywordTree (const CoreNode& source, CoreNode& target);

// Whether the node or one below it is named exactly like the key and has a child whose trimmed name is the
// value. The key "0" never matches.
bool containsKeyValue (const CoreNode* node, std::string_view key, std::string_view value);
} // namespace vorlan
