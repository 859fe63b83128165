// Replacing, cutting, padding and formatting texts. Positions are 1-based.
#pragma once

#include "engine/runtime/text/engine_string.h"

#include <span>

namespace vorlan
{
// Replacing by the character 0 deletes.
CoreString replaceChar (std::string_view text, char from, char to);

// One pass from the left. An empty search text changes nothing.
CoreString replaceAll (std::string_view text, std::string_view search, std::string_view replacement);

// Also replaces the occurrences that replacing brings about. That is sure to end only when the replacement is
// shorter than the search text; any other gets the one pass of replaceAll.
CoreString replaceAllRescan (std::string_view text, std::string_view search, std::string_view replacement);

CoreString withoutZeroBytes (std::string_view bytes);

// A count of 0 or less takes the rest. Where there is no character at the start, the result is one blank.
CoreString midText (std::string_view text, int start, int count);

// These cut with midText first: a longer text keeps its beginning, and the empty text counts as one blank.
CoreString padLeft (std::string_view text, int width, char fill);
CoreString padRight (std::string_view text, int width, char fill);
CoreString centreIn8 (std::string_view text);

// Only puts blanks in front, as many as centre the trimmed text.
CoreString centreIn5 (std::string_view text);

// The first word in at most five characters: "FREQUENCY" gives "FREQN".
CoreString abbreviateLabel (std::string_view text);

// "NULL" for "0" and for a blank text.
CoreString orNullKeyword (std::string_view text);

// "0 " for "0" and for the empty text.
CoreString zeroBlankIfEmpty (std::string_view text);

// Trimmed and upper-cased; empty for "0".
CoreString normalizeName (std::string_view text);

// The first entry that equals the value, case and surrounding blanks aside, or with `numeric` the first of
// the nearest. Without one: 0, or -1 when asked for.
int indexInList (std::string_view value, std::span<const CoreString> table, bool numeric = false,
                 bool minusOneWhenMissing = false);

CoreString intToText (std::int32_t value);

// A byte field as text up to its first zero when it ends in one, else exactly its bytes. One of the engine's
// services for others.
CoreString stringFromFixedField (std::string_view field);

// "1.5 kB", in powers of 1024.
CoreString formatByteSize (double bytes);

// The sum as "%020.10f": from 0 to below 10^9 such texts sort as their numbers do.
CoreString numberKey (double first, double second);

// Behind a UTF-16LE byte-order mark, all bytes but the zeros. Any other text is returned as it is.
CoreString narrowUtf16Text (const CoreString& text);
} // namespace vorlan
