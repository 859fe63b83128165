// A location as a self-contained document and back, which is how a host stores the current program.
//
//   SETUP
//     SELECTEDPROGRAM          the location's index
//     PATCH                    when there is one
//     PROGRAM or VIRELPLUGIN   the program's own section, with its location's file names and flags
#pragma once

#include "engine/library/reading/program_reader.h"

#include <set>

namespace vorlan
{
// The entry is null for a location that isn't used.
CoreString writeLocationDocument (int index, const ProgramEntry* entry, bool ownSetup,
                                  const CoreNode* patchRoot);

// Fills locations from a document.
class LocationImport
{
public:
    LocationImport (const LibrarySettings&, ProgramEntryList&, ProgramReader&, const ImportOptions&);

    ImportResult read (std::string_view text);

private:
    // The location that took it, or -1.
    int importSection (const CoreNode& section, int selected);
    int locationFor (const CoreNode& section, int withoutSequence) const;

    const LibrarySettings& settings;
    ProgramEntryList& locations;
    ProgramReader& reader;
    const ImportOptions& options;

    // Name and index of each used location. A search through them all for every section would let a document
    // of a few megabytes hold the library for a minute.
    std::set<std::pair<std::string, int>> byName;
};
} // namespace vorlan
