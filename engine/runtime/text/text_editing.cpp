// Replacing, cutting, padding and formatting texts.
#include "engine/runtime/text/text_editing.h"

#include "engine/runtime/text/runtime_texts.h"
#include "platform/ascii.h"
#include "platform/letter_case.h"
#include "platform/number_text.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace vorlan
{
namespace
{
CoreString repeated (char character, int count)
{
    // A negative count must be clamped before the cast, or it would ask for an enormous string.
    // The padding functions rely on this when there is nothing to fill.
    return std::string_view (EngineBytes (std::size_t (std::max (count, 0)), character));
}

void appendWithoutZeros (EngineBytes& draft, std::string_view bytes)
{
    std::ranges::remove_copy (bytes, std::back_inserter (draft), '\0');
}
} // namespace

CoreString replaceChar (std::string_view text, char from, char to)
{
    EngineBytes result (text);
    std::ranges::replace (result, from, to);
    // This is what makes replacing by 0 delete: "a-b" with '-' to 0 gives "ab". Zeros already in
    // the text go too.
    return withoutZeroBytes (result);
}

CoreString replaceAll (std::string_view text, std::string_view search, std::string_view replacement)
{
    EngineBytes result;
    // An empty search text would be found at 0 for ever without advancing. Since the text shrinks
    // past each match, replacements are not searched again: "aaa" with "aa" to "b" gives "ba".
    for (std::size_t found; ! search.empty() && (found = text.find (search)) != text.npos;)
    {
        appendWithoutZeros (result, text.substr (0, found));
        result += replacement;
        text.remove_prefix (found + search.size());
    }
    appendWithoutZeros (result, text);

    // Only a replacement of counted bytes can have brought zeros.
    const std::string_view bytes = result;
    // The text constructor would cut the result at the first zero, so such a result has to be
    // counted.
    return bytes.find ('\0') == bytes.npos ? CoreString (bytes) : CoreString::constructCounted (bytes);
}

CoreString replaceAllRescan (std::string_view text, std::string_view search, std::string_view replacement)
{
    // This also sends away an empty search text, so search.size() - 1 below cannot wrap.
    if (replacement.size() >= search.size())
        return replaceAll (text, search, replacement);

    // A new occurrence must reach into what was just replaced, so the search need not go back further.
    EngineBytes result (text);
    for (std::size_t found = 0; (found = result.find (search, found)) != result.npos;)
    {
        result.replace (found, search.size(), replacement);
        // Removing "ab" from "aabb" finds it at 1 and leaves "ab". Stepping back one byte to 0
        // finds the new occurrence, and the result is empty.
        found -= std::min (found, search.size() - 1);
    }
    return std::string_view (result);
}

CoreString withoutZeroBytes (std::string_view bytes)
{
    if (bytes.find ('\0') == bytes.npos)
        return bytes;

    EngineBytes result;
    appendWithoutZeros (result, bytes);
    return std::string_view (result);
}

CoreString midText (std::string_view text, int start, int count)
{
    // Starts below 1 count as 1. From "hello", start 2 and count 3 give "ell", while start 6 gives
    // the blank.
    const auto offset = std::size_t (std::max (start, 1) - 1);
    if (offset >= text.size())
        return " ";
    return text.substr (offset, count > 0 ? std::size_t (count) : text.npos);
}

CoreString padLeft (std::string_view text, int width, char fill)
{
    const auto cut = midText (text, 1, width);
    // "7" to width 3 with '0' gives "007", and the empty text gives "00 ". With a width of 0 or
    // less, midText takes everything and nothing is filled, so a nonempty text passes unchanged.
    return CoreString::concat (repeated (fill, std::max (width, 0) - cut.length()), cut);
}

CoreString padRight (std::string_view text, int width, char fill)
{
    const auto cut = midText (text, 1, width);
    return CoreString::concat (cut, repeated (fill, std::max (width, 0) - cut.length()));
}

CoreString centreIn8 (std::string_view text)
{
    constexpr int width = 8;
    const auto cut = midText (text, 1, width);
    // An odd blank goes in front: "abc" leaves 5, of which 2 stand behind and 3 before.
    const int blanksBehind = (width - cut.length()) / 2;
    return padRight (padLeft (cut, width - blanksBehind, ' '), width, ' ');
}

CoreString centreIn5 (std::string_view text)
{
    // The cast to int matters: a trimmed text longer than 5 makes the difference negative, which
    // repeated() turns into no blanks. An unsigned size would wrap.
    return CoreString::concat (repeated (' ', (5 - int (platform::trimAscii (text).size())) / 2), text);
}

CoreString abbreviateLabel (std::string_view text)
{
    const auto blank = text.find (' ');
    // The word keeps its blank, which counts towards the five: "GAIN dB" gives "GAIN ", but "LEVEL
    // A" is shortened to "LEVL ".
    const auto word = blank == text.npos ? text : text.substr (0, blank + 1);
    if (word.size() <= 5)
        return word;

    EngineBytes rest (word.substr (3));
    std::erase_if (rest, [] (char letter)
                   { return std::string_view ("AEIOU").find (letter) != std::string_view::npos; });
    // Only capital vowels were dropped from the rest. If none of it is left, midText supplies one
    // blank.
    return CoreString::concat (word.substr (0, 3), midText (rest, 1, 2));
}

CoreString orNullKeyword (std::string_view text)
{
    // The first comparison is exact and untrimmed, so " 0" is returned as it stands, blank
    // included.
    return text == texts::none || platform::trimAscii (text).empty() ? texts::nullKeyword : text;
}

CoreString zeroBlankIfEmpty (std::string_view text)
{
    return text == texts::none || text.empty() ? "0 " : text;
}

CoreString normalizeName (std::string_view text)
{
    // The comparison comes before trimming, so " 0 " gives "0" and not the empty name.
    return CoreString (text == texts::none ? "" : platform::trimAscii (text)).toUpper();
}

int indexInList (std::string_view value, std::span<const CoreString> table, bool numeric,
                 bool minusOneWhenMissing)
{
    const auto distance = [number = platform::parseDouble (value)] (const CoreString& entry)
    { return std::abs (number - entry.toDouble()); };
    const auto hasSameText = [key = platform::trimAscii (value)] (const CoreString& entry)
    { return platform::equalsIgnoringCase (platform::trimAscii (entry.text()), key); };

    // Of equally near entries min_element takes the first: 1.5 among 1 and 2 gives index 0. A
    // numeric search misses only when the table is empty, however far off the nearest entry is.
    const auto found =
        numeric ? std::ranges::min_element (table, {}, distance) : std::ranges::find_if (table, hasSameText);
    // A plain 0 may also mean the first entry, so callers that must tell the two apart ask for -1.
    if (found == table.end())
        return minusOneWhenMissing ? -1 : 0;
    return int (found - table.begin());
}

CoreString stringFromFixedField (std::string_view field)
{
    // The empty test must come first, as back() needs a byte. A full field without a final zero
    // becomes counted, which keeps zeros inside it.
    return field.empty() || field.back() == '\0' ? CoreString (field) : CoreString::constructCounted (field);
}

CoreString intToText (std::int32_t value)
{
    return CoreString::constructFromInt (value);
}

CoreString formatByteSize (double bytes)
{
    constexpr std::array units { " B", " kB", " MB", " GB", " TB", " PB", " EB" };
    std::size_t unit = 0;
    // The loop stops at the last unit, however large the number. The unit is chosen before
    // rounding, so 1023.99 gives "1024.0 B".
    for (; bytes >= 1024.0 && unit + 1 < units.size(); ++unit)
        bytes /= 1024.0;
    return CoreString::concat (CoreString::constructFixed (bytes, 1), units[unit]);
}

CoreString numberKey (double first, double second)
{
    // Nine digits, the point and ten decimals fill the width of 20: 1.5 and 2 give
    // "000000003.5000000000".
    return CoreString().formatDouble ("%020.10f", first + second);
}

CoreString narrowUtf16Text (const CoreString& text)
{
    constexpr std::string_view byteOrderMark = "\xff\xfe";
    // "A" is stored as the bytes 41 00 and loses its zero, while a character with two nonzero
    // bytes keeps both. Returning the string itself also keeps its counted mode.
    return text.view().starts_with (byteOrderMark)
               ? withoutZeroBytes (text.view().substr (byteOrderMark.size()))
               : text;
}
} // namespace vorlan
