// The JSON text form: members are elements, arrays are runs of elements with one name.
#pragma once

#include "engine/documents/keyword_tree.h"

namespace vorlan
{
// Appends the members of the text's first object to the root. There are no syntax errors; CoreAnsx is thrown
// only for a text beyond the limits in reader_limits.h. False when the text ends inside the object.
bool readJsonObject (std::string_view text, CoreNode& root);

// The node's children as an object, sorted by name, every value a string; "0" for no node. Only backslashes
// are escaped; a quote inside a value is written as an apostrophe.
CoreString writeJsonText (const CoreNode* node, bool formatted = false);
} // namespace vorlan
