// One small file for each program, from which its location can be filled.
#include "engine/library/caches/location_caches.h"

#include "engine/documents/keywords/constant_texts.h"
#include "engine/library/library_names.h"
#include "engine/runtime/files/paths.h"
#include "platform/files.h"

namespace vorlan
{
namespace
{
// The listed name as a read would have completed it.
CoreString completedName (const CoreString& listed, const CacheRecord& record)
{
    const bool isComplete = ! splitPath (listed).extension.empty();
    return isComplete ? listed : replaceExtension (listed, splitPath (record.originalFileName).extension);
}

std::string fileBytesOf (const CacheRecord& record, CacheForm form)
{
    const auto text = record.toText (form);
    return form == CacheForm::line ? text
                                   : std::string (texts::xmlDeclaration).append (texts::generatorLine) + text;
}
} // namespace

LocationCaches::LocationCaches (const LibrarySettings& settingsToUse, FileFinder& finderToUse,
                                const DataFolders& foldersToUse, CacheFolder& folderToUse,
                                SecondLevelIndex& indexToUse)
    : settings (settingsToUse), finder (finderToUse), dataFolders (foldersToUse), folder (folderToUse),
      index (indexToUse), form (settings.cacheCsv ? CacheForm::line : CacheForm::document)
{
}

bool LocationCaches::readLocationCache (ProgramEntry& entry, const ListedProgram& listed,
                                        bool bracketCategory)
{
    const auto names = namesFor (listed.fileName);
    auto record = names ? findRecord (*names, listed) : std::nullopt;
    if (! record)
        return false;

    keysTaken.insert (names->key);
    entry.used = entry.cached = true;
    entry.originalFileName = completedName (listed.fileName, *record);
    entry.name = std::move (record->name);
    entry.description = std::move (record->description);
    entry.vendor = std::move (record->vendor);
    entry.category = { bracketCategory ? record->category : groupKey (settings, record->category),
                       groupKey (settings, record->subcategory1), groupKey (settings, record->subcategory2) };
    entry.programPath = std::move (record->programPath);
    entry.containerPath = std::move (record->containerPath);
    entry.setup = listed.setup;
    entry.patch = listed.patch;
    return true;
}

void LocationCaches::writeLocationCache (const ProgramEntry& entry)
{
    const auto names = namesFor (entry.originalFileName);
    if (! names || ! keysTaken.insert (names->key).second)
        return;

    auto record = CacheRecord::of (entry);
    if (! record.fits (form))
        return drop (*names);

    const auto file = folder.claim (names->file);
    if (! file)
        return;

    const auto bytes = fileBytesOf (record, form);
    const bool isNews = ! file->text || *file->text != bytes;
    if (isNews || ! isUpToDate (file->path, record))
        folder.replace (names->file, *file, bytes);

    // The stored index may have what another instance wrote into that file. So the new record must go there,
    // even if it equals the one that this instance remembers.
    if (isNews)
        index.remove (names->key);
    index.put (folder, names->key, std::move (record));
}

// The name that the program had before must not come back.
void LocationCaches::drop (const Names& names)
{
    folder.remove (names.file);
    index.remove (names.key);
    keysTaken.erase (names.key);
}

std::optional<LocationCaches::Names> LocationCaches::namesFor (std::string_view programFile) const
{
    const auto baseName = splitPath (programFile).name;
    if (! isCacheEnabled (settings) || ! CacheFolder::isUsableBaseName (baseName))
        return {};

    const auto extension = CoreString (form == CacheForm::line ? texts::csvExtension : texts::xmlExtension);
    return Names { CoreString::concat (baseName, extension.toLower()), SecondLevelIndex::keyOf (baseName) };
}

std::optional<CacheRecord> LocationCaches::findRecord (const Names& names, const ListedProgram& listed)
{
    if (! folder.holds (names.file))
        return {};

    // The index finds a listed name only when it is spelled like a key, as the scan spells loose programs.
    // Its records are used without comparing file dates, on purpose: that makes a large library boot at once.
    if (const auto* indexed = index.find (listed.fileName);
        indexed != nullptr && describes (*indexed, listed))
        return *indexed;

    const auto file = folder.claim (names.file);
    auto record = file && file->text ? CacheRecord::fromText (*file->text, form) : std::nullopt;
    if (! record || ! describes (*record, listed) || ! isUpToDate (file->path, *record))
        return {};

    // An index that was lost, or overwritten by another instance, fills up again.
    if (settings.secondLevelCache && listed.fileName == names.key)
        index.put (folder, names.key, *record);
    return record;
}

// Whether the record is that of the listed program: programs of one base name in different folders and
// containers share a cache file.
bool LocationCaches::describes (const CacheRecord& record, const ListedProgram& listed) const
{
    if (normalizePath (record.originalFileName) != normalizePath (completedName (listed.fileName, record)))
        return false;

    // A name without an extension may stand for another file by now.
    const auto chosen = dataFolders.completeProgramName (listed.fileName);
    if (normalizePath (record.originalFileName) != normalizePath (chosen) && dataFolders.findProgram (chosen))
        return false;

    const auto container = setupContainerOf (settings, listed.setup);
    if (! container)
        return record.containerPath.isEmpty();

    const auto recorded = normalizePath (record.containerPath);
    return std::ranges::any_of (
        dataFoldersOf (settings), [&] (const CoreString& dataFolder)
        { return normalizePath (CoreString::concat (dataFolder, *container)) == recorded; });
}

// Also true when the program's file is gone: the program stays listed. A save and the cache that follows it
// may get the same time, since file systems count in steps of up to two seconds.
bool LocationCaches::isUpToDate (const std::string& cachePath, const CacheRecord& record)
{
    const auto program =
        finder.find (record.containerPath.isEmpty() ? record.programPath : record.containerPath);
    return platform::fileModificationTime (cachePath)
           >= (program ? platform::fileModificationTime (*program) : std::nullopt);
}
} // namespace vorlan
