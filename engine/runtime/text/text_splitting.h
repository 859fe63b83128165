// Splitting a text into pieces, which are appended to a list.
#pragma once

#include "engine/runtime/containers/named_list.h"
#include "engine/runtime/text/engine_string.h"

namespace vorlan
{
// Both cut at the separator's first character only: the rest of a longer one begins the next piece.
// An empty separator is found nowhere.

// Every piece, empty ones and the last included.
void split (std::string_view text, std::string_view separator, CoreNodeList<CoreString>& pieces);

// Appends each piece that a separator ends, with the separator and then trimmed: "a,b,c" gives "a," and "b,".
// A blank is added behind the text, so at blanks "a b" gives "a" and "b". The first empty piece ends the
// list.
void splitTrimmed (std::string_view text, std::string_view separator, CoreNodeList<CoreString>& pieces);
} // namespace vorlan
