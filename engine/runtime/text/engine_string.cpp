// Writing, converting and deriving engine strings.
#include "engine/runtime/text/engine_string.h"

#include "platform/ascii.h"
#include "platform/number_text.h"

#include <algorithm>
#include <cstring>

namespace vorlan
{
namespace
{
// The length of a string, terminator included, must fit an int.
constexpr std::size_t kMostBytes = INT32_MAX - 1;
} // namespace

CoreString::CoreString (const char* text)
{
    // Null goes through write() as an empty text, so length() is then 0 and not the -1 of a
    // default-constructed string.
    assignText (text);
}

CoreString::CoreString (std::string_view text)
{
    // Cutting here keeps the rule that a text holds no zero byte.
    write (0, upToZero (text), Mode::text);
}

CoreString::CoreString (const std::string& text) : CoreString (std::string_view (text)) {}

CoreString& CoreString::operator= (const CoreString& other)
{
    bytes = other.bytes;
    // Taking the other's mode through noteWritten() lets a counted source turn this string
    // counted, while a text source cannot turn it back.
    noteWritten (other.mode);
    return *this;
}

CoreString& CoreString::operator= (CoreString&& other) noexcept
{
    // Moving a std::string onto itself may leave any content, so only the bytes need the guard.
    if (this != &other)
        bytes = std::move (other.bytes);
    noteWritten (other.mode);
    return *this;
}

CoreString CoreString::constructCounted (std::string_view bytes)
{
    CoreString result;
    // The new string starts as text, and this write turns it counted, so zeros in the bytes
    // survive.
    result.write (0, bytes, Mode::counted);
    return result;
}

CoreString CoreString::constructFromChar (char character)
{
    // The character 0 gives the empty text, since the constructor cuts at it.
    return std::string_view (&character, 1);
}

CoreString CoreString::constructFromInt (std::int32_t value)
{
    return std::to_string (value);
}

CoreString CoreString::constructFromDouble (double value)
{
    return std::move (CoreString().formatDouble ("%G", value));
}

CoreString CoreString::constructFixed (double value, int decimals)
{
    return std::move (
        CoreString().formatDouble ("%." + std::to_string (std::max (decimals, 0)) + "f", value));
}

const char* CoreString::assignText (const char* source, int position, int count, Mode sourceMode)
{
    // One is taken off for the terminator, so a count of 0 or 1 takes nothing. Clamping first
    // keeps a negative count from becoming a huge size.
    const auto most = std::size_t (std::max (count, 1) - 1);

    std::string_view taken;
    // Counted bytes are taken without looking for a zero, so the source must have count - 1
    // readable bytes.
    if (source != nullptr && sourceMode == Mode::counted)
        taken = { source, most };
    else if (source != nullptr)
        taken = count < 0 ? source : std::string_view (source, strnlen (source, most));

    // Everything from the position on is replaced: writing "xy" at 3 into "hello" gives "hexy".
    // The returned pointer holds only until the string next changes.
    write (bytesBefore (position), taken, sourceMode);
    return text();
}

const char* CoreString::assign (const CoreString& other, int position)
{
    write (bytesBefore (position), other, other.mode);
    return text();
}

CoreString& CoreString::formatDouble (std::string_view format, double value)
{
    write (0, orOutOfMemory ([&] { return platform::formatDouble (upToZero (format), value); }), Mode::text);
    return *this;
}

CoreString& CoreString::append (const CoreString& other)
{
    // Appending counted bytes makes the whole string counted. Appending a string to itself works,
    // as write() allows an overlapping source.
    write (bytes.size(), other, other.mode);
    return *this;
}

CoreString CoreString::concat (const CoreString& first, const CoreString& second)
{
    auto result = first;
    result.append (second);
    return result;
}

int CoreString::find (std::string_view other) const noexcept
{
    // The index becomes 1-based so that 0 can mean absent: "lo" in "hello" is at index 3 and gives
    // 4. An empty search text gives 1.
    const auto index = upToZero (bytes).find (upToZero (other));
    return index == std::string_view::npos ? 0 : int (index) + 1;
}

double CoreString::toDouble() const noexcept
{
    return platform::parseDouble (bytes);
}

std::int32_t CoreString::toInt() const noexcept
{
    return platform::parseInt (bytes);
}

CoreString CoreString::toUpper() const
{
    return mapped (platform::toUpperAscii);
}

CoreString CoreString::toLower() const
{
    return mapped (platform::toLowerAscii);
}

CoreString CoreString::trimmed() const
{
    return platform::trimAscii (bytes);
}

CoreString CoreString::mid (int start, int count) const
{
    const auto skipped = bytesBefore (start);
    // This also catches an empty string. A count of 0 within the text gives the ordinary ""
    // instead, with length 0.
    if (skipped == bytes.size())
        return {};
    return view().substr (skipped, count < 0 ? std::string_view::npos : std::size_t (count));
}

// The source may lie within this string: basic_string::replace allows for that.
void CoreString::write (std::size_t keptBytes, std::string_view source, Mode sourceMode)
{
    // Subtracting avoids an overflowing sum. It cannot wrap, because keptBytes is at most the
    // current size, which earlier writes held to the same limit.
    if (source.size() > kMostBytes - keptBytes)
        throwOutOfMemory();

    bytes.replace (keptBytes, std::string_view::npos, source);
    noteWritten (sourceMode);
}

void CoreString::noteWritten (Mode sourceMode) noexcept
{
    bufferless = false;
    if (sourceMode == Mode::counted)
        mode = Mode::counted;
}

std::size_t CoreString::bytesBefore (int position) const noexcept
{
    // In "hello", 0 and 1 both keep nothing, 6 keeps all five bytes, and so does anything larger.
    return std::min (std::size_t (std::max (position, 1) - 1), bytes.size());
}

CoreString CoreString::mapped (char (*map) (char)) const
{
    // Building from the view makes the result text, so counted bytes are cut at their first zero
    // before mapping.
    CoreString result (view());
    std::ranges::transform (result.bytes, result.bytes.begin(), map);
    return result;
}
} // namespace vorlan
