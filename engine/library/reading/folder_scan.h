// Finds the programs that lie in a library's folders and containers, and whose base names no location has.
#pragma once

#include "engine/library/library_settings.h"
#include "engine/library/program_entry.h"
#include "engine/library/reading/file_finder.h"

namespace vorlan
{
// Returns them as a list's text, and brings "~scanboot.xml" up to date if it can be written.
CoreString scanForPrograms (const LibrarySettings& settings, const ProgramEntryList& locations,
                            FileFinder& finder);
} // namespace vorlan
