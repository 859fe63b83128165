// Between the engine's UTF-8 and the UTF-16 of Windows.
#pragma once

#include <string>
#include <string_view>

namespace platform
{
// A text that is not valid UTF-8 is read in the system's code page.
std::wstring toWide (std::string_view text);

// The full path, in a form that the file functions take at any length. It is converted part by part: a name
// from an iso-8859-1 document may follow a folder in UTF-8.
std::wstring toWidePath (std::string_view path);

std::string toUtf8 (std::wstring_view text);
} // namespace platform
