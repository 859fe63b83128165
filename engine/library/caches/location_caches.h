// One small file for each program, from which its location can be filled without reading the program.
#pragma once

#include "engine/library/caches/second_level_index.h"
#include "engine/library/reading/data_folders.h"

#include <unordered_set>

namespace vorlan
{
// A location that is filled from here is the same as one read from its file, but for `cached`, the document
// and the vector file's name. Whether "Hall [Reverbs]" gets its category depends on the list for which its
// cache file was written. Unless the cache is enabled, nothing is read or written.
//
// It lives for one operation of the library.
class LocationCaches
{
public:
    LocationCaches (const LibrarySettings& settings, FileFinder& finder, const DataFolders& dataFolders,
                    CacheFolder& folder, SecondLevelIndex& index);

    // A miss fills nothing.
    bool readLocationCache (ProgramEntry& entry, const ListedProgram& listed, bool bracketCategory);

    // To be called only right after the program was read: the date of the new cache file says that it is up
    // to date.
    void writeLocationCache (const ProgramEntry& entry);

private:
    struct Names
    {
        CoreString file;
        std::string key;
    };

    std::optional<Names> namesFor (std::string_view programFile) const;
    void drop (const Names& names);
    std::optional<CacheRecord> findRecord (const Names& names, const ListedProgram& listed);
    bool describes (const CacheRecord& record, const ListedProgram& listed) const;
    bool isUpToDate (const std::string& cachePath, const CacheRecord& record);

    const LibrarySettings& settings;
    FileFinder& finder;
    const DataFolders& dataFolders;
    CacheFolder& folder;
    SecondLevelIndex& index;
    const CacheForm form;

    // Of a list's programs with one base name the first keeps the file, or they'd rewrite it at every boot.
    std::unordered_set<std::string> keysTaken;
};
} // namespace vorlan
