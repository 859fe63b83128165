// A location as a self-contained document and back, which is how a host stores the current program.
//
//   SETUP
//     SELECTEDPROGRAM          the location's index
//     PATCH                    when there is one
//     PROGRAM or VIRELPLUGIN   the program's own section, with its location's file names and flags
#pragma once

#include "engine/library/reading/program_reader.h"

namespace vorlan
{
// The entry is null for a location that isn't used.
CoreString writeLocationDocument (int index, const ProgramEntry* entry, bool ownSetup,
                                  const CoreNode* patchRoot);

// Fills locations from a document.
struct LocationImport
{
    const LibrarySettings& settings;
    ProgramEntryList& locations;
    ProgramReader& reader;
    const ImportOptions& options;

    ImportResult read (std::string_view text);

private:
    // The location that took it, or -1.
    int importSection (const CoreNode& section, int selected);
    int locationFor (const CoreNode& section, int withoutSequence) const;
};
} // namespace vorlan
