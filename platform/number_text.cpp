// The C library's number formats, on top of to_chars and from_chars.
#include "platform/number_text.h"

#include "platform/ascii.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>
#include <optional>

namespace platform
{
namespace
{
// The functions named take... remove what they have read from the front of the text.
bool take (std::string_view& text, char wanted) noexcept
{
    const bool found = ! text.empty() && toLowerAscii (text.front()) == wanted;
    text.remove_prefix (found ? 1 : 0);
    return found;
}

std::string_view takeAllOf (std::string_view& text, std::string_view characters) noexcept
{
    const auto taken = text.substr (0, text.find_first_not_of (characters));
    text.remove_prefix (taken.size());
    return taken;
}

constexpr std::string_view kDigits = "0123456789", kHexDigits = "0123456789abcdefABCDEF";

// True for a minus.
bool takeSpaceAndSign (std::string_view& text) noexcept
{
    text = trimAscii (text);
    return ! take (text, '+') && take (text, '-');
}

// Tells a number that is too large for a double from one that is too small. The two are hundreds of powers
// apart, so the place of the first digit and the exponent are enough.
bool isHuge (std::string_view number, bool hex) noexcept
{
    takeAllOf (number, "0");
    auto places = std::int64_t (takeAllOf (number, hex ? kHexDigits : kDigits).size());
    if (take (number, '.') && places == 0)
        places = -std::int64_t (takeAllOf (number, "0").size());

    takeAllOf (number, hex ? kHexDigits : kDigits);
    const int exponent = take (number, hex ? 'p' : 'e') ? parseInt (number) : 0;
    return places * (hex ? 4 : 1) + exponent > 0;
}

double parseMagnitude (std::string_view text) noexcept
{
    const bool hex = text.starts_with ("0x") || text.starts_with ("0X");
    text.remove_prefix (hex ? 2 : 0);

    // from_chars would take a second sign, and "inf" behind "0x".
    if (text.empty() || text[0] == '-' || (hex && text[0] != '.' && kHexDigits.find (text[0]) == text.npos))
        return 0;

    double value = 0;
    const auto format = hex ? std::chars_format::hex : std::chars_format::general;
    if (std::from_chars (text.data(), text.data() + text.size(), value, format).ec
        == std::errc::result_out_of_range)
        return isHuge (text, hex) ? std::numeric_limits<double>::infinity() : 0;
    return value;
}

struct Conversion
{
    bool hasFlag (char flag) const { return flags.find (flag) != flags.npos; }

    std::string_view flags;
    int width = 0, precision = 6;
    std::chars_format format = std::chars_format::general;
    bool upperCase = false;
};

// Reads what follows a "%". It leaves the text alone when that is no conversion of a double.
std::optional<Conversion> takeConversion (std::string_view& text)
{
    auto rest = text;
    Conversion conversion;
    conversion.flags = takeAllOf (rest, "-+ 0");
    conversion.width = parseInt (takeAllOf (rest, kDigits));
    if (take (rest, '.'))
        conversion.precision = parseInt (takeAllOf (rest, kDigits));

    take (rest, 'l');
    conversion.upperCase = ! rest.empty() && toLowerAscii (rest[0]) != rest[0];
    if (take (rest, 'f'))
        conversion.format = std::chars_format::fixed;
    else if (take (rest, 'e'))
        conversion.format = std::chars_format::scientific;
    else if (! take (rest, 'g'))
        return std::nullopt;

    text = rest;
    return conversion;
}

std::string printMagnitude (double magnitude, const Conversion& conversion)
{
    std::string digits;
    for (digits.resize (digits.capacity());; digits.resize (digits.size() * 4))
    {
        const auto [end, error] = std::to_chars (digits.data(), digits.data() + digits.size(), magnitude,
                                                 conversion.format, conversion.precision);
        if (error == std::errc())
        {
            digits.resize (std::size_t (end - digits.data()));
            break;
        }
    }

    if (conversion.upperCase)
        std::ranges::transform (digits, digits.begin(), toUpperAscii);
    return digits;
}

std::string print (double value, const Conversion& conversion)
{
    const std::string sign = std::signbit (value)       ? "-"
                             : conversion.hasFlag ('+') ? "+"
                             : conversion.hasFlag (' ') ? " "
                                                        : "";
    auto text = sign + printMagnitude (std::abs (value), conversion);
    const auto padding = std::max (std::size_t (conversion.width), text.size()) - text.size();

    if (conversion.hasFlag ('-'))
        text.append (padding, ' ');
    else if (conversion.hasFlag ('0') && std::isfinite (value))
        text.insert (sign.size(), padding, '0');
    else
        text.insert (0, padding, ' ');
    return text;
}
} // namespace

std::string formatDouble (std::string_view format, double value)
{
    std::string text;
    while (! format.empty())
    {
        const char character = format.front();
        format.remove_prefix (1);

        const auto conversion =
            character == '%' && ! take (format, '%') ? takeConversion (format) : std::nullopt;
        if (conversion)
            text += print (value, *conversion);
        else
            text += character;
    }
    return text;
}

double parseDouble (std::string_view text) noexcept
{
    const bool negative = takeSpaceAndSign (text);
    const bool beginsWithDigit = text.find_first_of (kDigits) == (text.starts_with ('.') ? 1u : 0u);
    const double magnitude = parseMagnitude (text);

    // A sign without a number is 0, not -0.
    return negative && (beginsWithDigit || magnitude != 0) ? -magnitude : magnitude;
}

std::int32_t parseInt (std::string_view text) noexcept
{
    const bool negative = takeSpaceAndSign (text);
    const std::int64_t limit = std::int64_t (INT32_MAX) + (negative ? 1 : 0);

    std::int64_t magnitude = 0;
    for (const char digit : takeAllOf (text, kDigits))
        magnitude = std::min (magnitude * 10 + (digit - '0'), limit);
    return std::int32_t (negative ? -magnitude : magnitude);
}
} // namespace platform
