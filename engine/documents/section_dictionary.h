// Display texts by section and key, from a keyword document:
//
//   <DICTIONARY><CATEGORY><REV> Reverbs </REV></CATEGORY></DICTIONARY>
#pragma once

#include "engine/runtime/text/engine_string.h"

#include <map>

namespace vorlan
{
// A dictionary never changes after its construction, so any thread may look up.
class SectionDictionary
{
public:
    SectionDictionary() = default;

    // A file that can't be read gives an empty dictionary. Of equal keys the first with a text counts.
    explicit SectionDictionary (std::string_view path);

    // Section and key are compared as they are with the file's, which are trimmed and in upper case. Without
    // an entry the result is the key.
    CoreString lookup (std::string_view section, std::string_view key) const;

private:
    using Section = std::map<std::string, CoreString, std::less<>>;

    std::map<std::string, Section, std::less<>> sections;
};
} // namespace vorlan
