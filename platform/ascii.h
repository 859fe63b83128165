// Letters and white space as ASCII has them: no locale changes these, and any byte may be passed.
#pragma once

#include <string_view>

namespace platform
{
constexpr bool isSpaceAscii (char character) noexcept
{
    return character == ' ' || (character >= '\t' && character <= '\r');
}

constexpr char toUpperAscii (char character) noexcept
{
    return character >= 'a' && character <= 'z' ? char (character - 'a' + 'A') : character;
}

constexpr char toLowerAscii (char character) noexcept
{
    return character >= 'A' && character <= 'Z' ? char (character - 'A' + 'a') : character;
}

constexpr std::string_view trimAscii (std::string_view text) noexcept
{
    while (! text.empty() && isSpaceAscii (text.front()))
        text.remove_prefix (1);
    while (! text.empty() && isSpaceAscii (text.back()))
        text.remove_suffix (1);
    return text;
}
} // namespace platform
