// A browser's way down the category levels.
#include "engine/library/browsing/category_selection.h"

#include "engine/library/searches.h"

#include <algorithm>

namespace vorlan
{
void CategorySelection::setFilter (int level, std::string_view text)
{
    if (! isCategoryLevel (level))
        return;

    filter[std::size_t (level)] = text;
    depth = level;
}

void CategorySelection::save()
{
    savedFilter = filter;
    savedDepth = std::exchange (depth, 0);
}

void CategorySelection::restore()
{
    depth = savedDepth;
    std::copy_n (savedFilter.begin(), depth, filter.begin());
}

int CategorySelection::findLocation (const ProgramEntryList& locations, int start, int step) const
{
    return findLocations (locations, start, step, std::span (filter).first (std::size_t (depth) + 1));
}

int CategorySelection::match (const ProgramEntryList& locations)
{
    matchList = matchLocations (locations, filter, depth);
    return int (matchList.size());
}

int CategorySelection::matchTop (const ProgramEntryList& locations)
{
    matchList = matchLocations (locations, {}, 0);
    return int (matchList.size());
}

int CategorySelection::stepDepth (const ProgramEntryList& locations, int step)
{
    depth = int (std::clamp<std::int64_t> (std::int64_t (depth) + step, 0, kCategoryLevels - 1));
    const auto count = match (locations);
    if (count == 0)
        depth = std::max (depth - 1, 0);
    return count;
}

CoreString CategorySelection::matchAt (int index) const
{
    return index >= 0 && index < std::ssize (matchList) ? matchList[std::size_t (index)] : "";
}
} // namespace vorlan
