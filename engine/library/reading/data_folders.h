// Finds programs, and what belongs to them, in a library's data folders.
#pragma once

#include "engine/library/library_settings.h"
#include "engine/library/reading/file_finder.h"

namespace vorlan
{
// It lives for one operation of the library.
class DataFolders
{
public:
    struct Found
    {
        CoreString folder, pathOnDisk;
    };

    DataFolders (const LibrarySettings& settings, FileFinder& finder);

    // Below the first data folder that has it.
    std::optional<Found> find (const CoreString& path) const;

    // The same below the program folder.
    std::optional<Found> findProgram (const CoreString& fileName) const;

    // A program that is listed without an extension is a ".V2P" where there is one, and else a document.
    // With a `fileSystem` it is always a ".V2P".
    CoreString completeProgramName (const CoreString& name) const;

private:
    const LibrarySettings& settings;
    FileFinder& finder;
    const std::vector<CoreString> folders;
};
} // namespace vorlan
