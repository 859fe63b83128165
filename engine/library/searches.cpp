// Finding locations by name, by file and by category, and listing them.
#include "engine/library/searches.h"

#include "engine/runtime/text/text_editing.h"
#include "platform/letter_case.h"

#include <set>

namespace vorlan
{
namespace
{
using platform::equalsIgnoringCase;
using platform::trimAscii;

template <typename Predicate>
int findFirst (const ProgramEntryList& locations, Predicate&& isWanted)
{
    for (int index = 0; index < locations.count(); ++index)
        if (const auto* entry = locations.peek (index); entry != nullptr && isWanted (*entry))
            return index;
    return -1;
}

// The categories are upper-cased for the comparison, the filter is not.
bool passes (const ProgramEntry& entry, std::span<const CoreString> filter)
{
    for (std::size_t level = 0; level < std::min (filter.size(), entry.category.size()); ++level)
        if (! std::ranges::equal (trimAscii (entry.category[level]), trimAscii (filter[level]), {},
                                  platform::toUpperAscii))
            return false;
    return true;
}
} // namespace

int findLocationByName (const ProgramEntryList& locations, std::string_view name, bool exact)
{
    if (name == texts::none)
        return -1;
    if (exact)
        return findFirst (locations, [&] (const auto& entry) { return entry.name == name; });

    const auto key = normalizeName (name);
    return findFirst (locations, [&] (const auto& entry) { return normalizeName (entry.name) == key; });
}

int findLocationByFile (const ProgramEntryList& locations, std::string_view name,
                        std::string_view programFolder, int preferred)
{
    name = trimAscii (name);
    if (name.empty() || name == texts::none)
        return -1;

    const bool hasFolder = equalsIgnoringCase (name.substr (0, programFolder.size()), programFolder);
    const auto bareName = hasFolder ? name.substr (programFolder.size()) : name;
    const auto hasFile = [&] (const ProgramEntry& entry)
    {
        const auto file = trimAscii (entry.originalFileName);
        return equalsIgnoringCase (file, name) || equalsIgnoringCase (file, bareName);
    };
    const auto* first = locations.peek (preferred);
    return first != nullptr && hasFile (*first) ? preferred : findFirst (locations, hasFile);
}

int findLocations (const ProgramEntryList& locations, int start, int step, std::span<const CoreString> filter)
{
    if (! filter.empty() && filter.front() == texts::none)
        filter = {};

    const auto count = locations.count();

    // A walk through the matches ends here when the last location was one of them.
    if (! filter.empty() && step > 0 && start >= count)
        return 0;

    std::int64_t position = start >= count ? 0 : start < 0 ? count - 1 : start;

    // A filtered search downwards turns round at location 0, so it may visit each location twice.
    for (int visit = 0; visit < 2 * count; ++visit)
    {
        if (const auto* entry = locations.peek (int (position)); entry != nullptr && passes (*entry, filter))
            return int (position);

        position += step;
        if (position >= 0 && position < count)
            continue;
        if (! filter.empty() && position >= count)
            break;

        position = 0;
        if (! filter.empty())
            step = 1;
    }
    return 0;
}

std::vector<CoreString> matchLocations (const ProgramEntryList& locations, std::span<const CoreString> filter,
                                        int depth)
{
    if (! isCategoryLevel (depth))
        return {};

    std::vector<CoreString> levelsAbove (std::size_t (depth), "");
    for (std::size_t level = 0; level < std::min (filter.size(), levelsAbove.size()); ++level)
        levelsAbove[level] = filter[level].toUpper();

    std::set<std::string> found;
    locations.forEachUsed (
        [&] (int, const ProgramEntry& entry)
        {
            if (passes (entry, levelsAbove))
                found.insert (entry.category[std::size_t (depth)].trimmed().toUpper().text());
        });
    found.erase ("");
    return { found.begin(), found.end() };
}

CoreString listingText (const ProgramEntryList& locations, std::string_view prefix)
{
    CoreString text = "";
    locations.forEachUsed (
        [&] (int index, const ProgramEntry& entry)
        {
            text.append (prefix).append (intToText (index)).append ("- ").append (entry.name);
            text.append ("-V(").append (entry.vectorFileName);
            text.append (")-P(").append (entry.originalFileName);
            text.append (")-A(").append (entry.originalAlternativeFileName);
            text.append (")-S(").append (entry.setup);
            text.append (")-PACKED").append (intToText (entry.isPacked()));
            text.append ("-CACHED").append (intToText (entry.cached)).append ("\n");
        });
    return text;
}
} // namespace vorlan
