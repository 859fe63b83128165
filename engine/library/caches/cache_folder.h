// The folder of the cache files, and how they are told from the user's, which may lie there too.
#pragma once

#include "engine/library/reading/file_finder.h"
#include "engine/runtime/text/engine_string.h"

namespace vorlan
{
// A cache file has its program's base name, so in a folder that also holds programs it may meet the program
// itself. A file therefore counts as a cache file only when it is empty or all zeros, or begins as a cache
// file of that name should.
//
// Other instances and processes use the same files: each is renamed into place, but a record of the journal
// is appended with one write. A read or write that fails is no error.
class CacheFolder
{
public:
    struct File
    {
        std::string path;
        std::optional<CoreString> text; // nothing while it doesn't exist
    };

    CacheFolder (CoreString folder, FileFinder& finder);

    // The index's is texts::secondLevelCacheFile.
    static CoreString journalName();

    // Whether a program of that base name can have a cache file.
    static bool isUsableBaseName (std::string_view name);

    bool holds (std::string_view name);

    // Nothing when the name is taken by a file that isn't ours.
    std::optional<File> claim (std::string_view name);

    // The file is what `claim` gave for that name.
    bool replace (std::string_view name, const File& file, std::string_view bytes);

    void remove (std::string_view name);
    void removeAll();

private:
    CoreString pathOf (std::string_view name) const { return CoreString::concat (folder, name); }

    const CoreString folder;
    FileFinder& finder;
};
} // namespace vorlan
