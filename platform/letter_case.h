// Comparing file names without regard to letter case, which is folded for ASCII only.
#pragma once

#include "platform/ascii.h"

#include <algorithm>

namespace platform
{
// Unsigned, so that whatever is not ASCII sorts last.
constexpr unsigned char foldCase (char character)
{
    return static_cast<unsigned char> (toUpperAscii (character));
}

constexpr bool equalsIgnoringCase (std::string_view first, std::string_view second)
{
    return std::ranges::equal (first, second, {}, foldCase, foldCase);
}
} // namespace platform
