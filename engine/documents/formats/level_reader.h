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
    bool groupEndJoinsValues; // a value that only the group's end stops keeps that mark as its last byte
};

// Appends the members to the root, up to the end of the first group. Any text is read as well as it goes;
// only one beyond the limits in reader_limits.h throws CoreAnsx.
//
// A list becomes a run of elements with one name. Its first element is made before the list is seen, and only
// an item with something behind it fills that one: a list of one value leaves it without children.
void readLevels (std::string_view text, const LevelSyntax& syntax, std::string_view key, CoreNode& root);

// Whether the child is such a leftover. It would pass for a value, so writers and merges pass over it.
bool isListHead (std::span<const CoreNode::Owned> siblings, std::size_t index);
} // namespace vorlan
