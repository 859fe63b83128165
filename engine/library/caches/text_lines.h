// A text as pieces that each end with a separator byte: the fields of a line, or the lines of a file.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vorlan
{
// Only views: the texts must outlive it.
struct TextLineList
{
    std::vector<std::string_view> lines = {};
    std::string_view stump = {}; // what follows the last separator, and so was cut short

    static TextLineList split (std::string_view text, char separator);

    // The separator follows the last line too.
    std::string join (char separator) const;

    // Empty when out of range.
    std::string_view lineAt (std::size_t index) const { return index < lines.size() ? lines[index] : ""; }
};

// The three separators of the line form.
inline constexpr char kCacheFieldEnd = '\t', kJournalFieldEnd = '\b', kJournalRecordEnd = '\r';
} // namespace vorlan
