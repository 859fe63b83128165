// The reader of the text forms that are made of nested groups of named members: JSON and dialects 3 to 8.
#pragma once

#include "engine/documents/keyword_tree.h"

namespace vorlan
{
// Lists stand between "[" and "]" in all of these forms.
struct LevelSyntax
{
    char quote; // around a name, and around a value if need be
    char groupStart, groupEnd;
    char valueStart, valueEnd;
    bool quotesHideBrackets;  // list and group marks are plain text between a value's quotes
    bool groupEndJoinsValues; // a value that ends with its group keeps the group's end mark
};

// Appends the members to the root, up to the end of the first group. Any text is read as well as it goes;
// only one beyond the limits in reader_limits.h throws CoreAnsx. False when the text ends before the group.
//
// A list becomes a run of elements with one name. The first element is made when the name is read. A value
// right before the "]" always gets a new element, so a list of a single value leaves the first element
// without children.
bool readLevels (std::string_view text, const LevelSyntax& syntax, std::string_view key, CoreNode& root);

// Whether the child is the empty first element of such a list. Writers and merges skip it, since a node
// without children counts as a value.
bool isListHead (std::span<const CoreNode::Owned> siblings, std::size_t index);
} // namespace vorlan
