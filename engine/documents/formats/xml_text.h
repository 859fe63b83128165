// The XML-like text form: elements and text, without attributes, entities or self-closing tags.
#pragma once

#include "engine/documents/keyword_tree.h"

#include <string>

namespace vorlan
{
// Appends the text's elements to the root. A closing tag too many, or a text beyond the limits in
// reader_limits.h, throws CoreAnsx. False when the text ends inside an element.
bool readXmlText (std::string_view text, CoreNode& root);

// The node's children, never the node itself; "0" for no node. Spaced adds a line break behind each formatted
// top-level opening tag.
//
// All that is written can be read back: the form has no escapes, so "(" or ")" replaces a character that
// would be read as part of a tag, and elements below kDeepestNesting levels are left out.
CoreString writeXmlText (const CoreNode* node, bool formatted = false, bool spaced = false);

// The element itself, with its tags, unformatted.
CoreString writeXmlElement (const CoreNode& element);

// A comment without an end stays, with all the text behind it.
std::string stripXmlComments (std::string_view text);
} // namespace vorlan
