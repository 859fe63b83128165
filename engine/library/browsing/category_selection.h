// A browser's way down the category levels: the texts chosen so far, and those on offer at the next level.
#pragma once

#include "engine/library/program_entry.h"

#include <vector>

namespace vorlan
{
class CategorySelection
{
public:
    void setFilter (int level, std::string_view text);
    void save();
    void restore();

    int findLocation (const ProgramEntryList& locations, int start, int step) const;

    // These fill the match list and return its length.
    int match (const ProgramEntryList& locations);
    int matchTop (const ProgramEntryList& locations);
    int stepDepth (const ProgramEntryList& locations, int step);

    CoreString matchAt (int index) const;

private:
    Categories filter { "", "", "" }, savedFilter { "", "", "" };
    int depth = 0, savedDepth = 0; // the level that is listed; those above it are filtered
    std::vector<CoreString> matchList;
};
} // namespace vorlan
