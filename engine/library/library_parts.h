// What a ProgramLibrary is made of. Only its own source files include this.
#pragma once

#include "engine/library/browsing/category_selection.h"
#include "engine/library/browsing/category_tree.h"
#include "engine/library/library_names.h"
#include "engine/library/program_library.h"
#include "engine/library/reading/program_reader.h"
#include "engine/runtime/files/paths.h"

namespace vorlan
{
// The parts that touch files, for the length of one operation: what they learn of the disk goes with them.
struct FileAccess
{
    FileAccess (const LibrarySettings& settings, SecondLevelIndex& index)
        : dataFolders (settings, finder), cacheFolder (cacheFolderOf (settings), finder),
          caches (settings, finder, dataFolders, cacheFolder, index),
          reader (settings, finder, dataFolders, caches)
    {
    }

    FileFinder finder;
    DataFolders dataFolders;
    CacheFolder cacheFolder;
    LocationCaches caches;
    ProgramReader reader;
};

// No part takes the library's lock: the operation that calls it holds that already.
struct ProgramLibrary::Parts
{
    explicit Parts (LibrarySettings given) : settings (std::move (given)), index (settings) {}

    const LibrarySettings settings;

    ProgramEntryList locations;
    CoreString defaultListText = "";
    int selectedLocation = -1;
    SecondLevelIndex index;

    CategorySelection selection;
    CategoryTree tree;
    CoreRef<SectionDictionary> translations = CoreRef<SectionDictionary>::make();

    template <typename Action>
    void withFiles (Action&& action)
    {
        orOutOfMemory (
            [&]
            {
                FileAccess files (settings, index);
                action (files);
            });
    }

    // As `withFiles`, for actions that may write cache files: the index is saved once, at the end.
    template <typename Action>
    void withPrograms (Action&& action)
    {
        withFiles (
            [&] (FileAccess& files)
            {
                action (files);
                index.saveIfChanged (files.cacheFolder);
            });
    }

    // The entry of a used location, read now if it was deferred; else null.
    ProgramEntry* readEntryAt (int location)
    {
        auto* entry = locations.usedEntryAt (location);
        if (entry != nullptr && entry->cached)
            withPrograms ([&] (FileAccess& files) { files.reader.readIfDeferred (*entry); });
        return entry;
    }

    // Without its document, but with its whole file name and its container, for which a deferred program may
    // have to be read. An unused entry for an unused location.
    ProgramEntry describe (int location)
    {
        auto* entry = locations.usedEntryAt (location);
        if (entry == nullptr)
            return {};

        // Only the description gets the whole name: while its file is away, the entry keeps the one that it
        // was listed with.
        auto wholeName = entry->originalFileName;
        if (entry->cached)
            withPrograms (
                [&] (FileAccess& files)
                {
                    if (splitPath (entry->originalFileName).extension.empty())
                        files.reader.readIfDeferred (*entry);
                    files.reader.readIfContainerUnknown (*entry);
                    wholeName = files.dataFolders.completeProgramName (entry->originalFileName);
                });

        auto description = *entry;
        description.originalFileName = std::move (wholeName);
        description.programText.reset();
        return description;
    }

    CoreString textAt (int location, CoreString ProgramEntry::*member,
                       std::string_view fallback = texts::none)
    {
        const auto* entry = locations.usedEntryAt (location);
        return entry != nullptr ? (entry->*member).view() : fallback;
    }

    bool flagAt (int location, bool ProgramEntry::*member)
    {
        const auto* entry = locations.usedEntryAt (location);
        return entry != nullptr && entry->*member;
    }

    void setTextAt (int location, CoreString ProgramEntry::*member, std::string_view text)
    {
        if (auto* entry = locations.usedEntryAt (location))
            entry->*member = text;
    }

    CoreString textOfList (std::string_view name) const;
    bool loadList (std::string_view name, int bank, const ListOptions& options, std::string_view text);
};
} // namespace vorlan
