// The reader of the text forms that are made of opening and closing tags: XML-like text and dialect 2.
#pragma once

#include "engine/documents/keyword_tree.h"

#include <string>

namespace vorlan
{
struct TagSyntax
{
    char tagStart, tagEnd;
    char closing;                 // behind tagStart: the tag closes an element
    char firstSkip, secondSkip;   // behind tagStart: the tag is ignored
    std::string_view valuePrefix; // put in front of every value that isn't empty
};

// Appends the text's elements to the root. A closing tag too many, or a text beyond the limits in
// reader_limits.h, throws CoreAnsx. False when the text ends inside an element.
bool readTags (std::string_view text, const TagSyntax& syntax, std::string_view key, CoreNode& root);

// Start marks are searched in the result, so removing one comment can join the start mark of another. A
// comment without an end stays, with all the text behind it.
std::string withoutComments (std::string_view text, std::string_view start, std::string_view end);
} // namespace vorlan
