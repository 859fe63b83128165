// Reading and writing a whole file as one text.
#pragma once

#include "engine/runtime/text/engine_string.h"

namespace vorlan
{
// Both give "0" for a file that cannot be read or is too long for a string.
CoreString readWholeFile (std::string_view path); // up to the first zero byte
CoreString readFileText (std::string_view path);  // with every zero byte left out

// Creates or replaces the file with the text up to its first zero byte. On failure the file stays as it was.
bool writeTextFile (std::string_view path, std::string_view text);

// The same behind the XML declaration and the generator line, unless raw.
bool writeDocumentFile (std::string_view path, std::string_view text, bool raw);
} // namespace vorlan
