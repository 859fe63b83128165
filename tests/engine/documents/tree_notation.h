// Trees in one line, with their raw values in view: A{' 5'} B{C{''}}. Nodes without children are quoted.
#pragma once

#include "engine/documents/keyword_tree.h"

#include <string>

namespace test
{
// The node's children; "no tree" for null.
std::string shown (const vorlan::CoreNode* node);

// A root with these children.
vorlan::CoreNode::Owned tree (std::string_view notation);

std::string repeated (std::string_view piece, int times);
} // namespace test
