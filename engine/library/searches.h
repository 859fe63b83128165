// Finding locations by name, by file and by category, and listing them.
#pragma once

#include "engine/library/program_entry.h"

#include <span>
#include <vector>

// ProgramLibrary's operations of the same names say what they give.
namespace vorlan
{
int findLocationByName (const ProgramEntryList& locations, std::string_view name, bool exact);

// The preferred location comes first, in case several have the file's name.
int findLocationByFile (const ProgramEntryList& locations, std::string_view name,
                        std::string_view programFolder, int preferred = -1);

int findLocations (const ProgramEntryList& locations, int start, int step,
                   std::span<const CoreString> filter);

std::vector<CoreString> matchLocations (const ProgramEntryList& locations, std::span<const CoreString> filter,
                                        int depth);

CoreString listingText (const ProgramEntryList& locations, std::string_view prefix);
} // namespace vorlan
