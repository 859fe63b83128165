// The catalogue of programs: it takes the lock, and hands each operation to the part that knows it.
#include "engine/library/program_library.h"

#include "engine/documents/formats/xml_text.h"
#include "engine/documents/keywords/constant_texts.h"
#include "engine/library/browsing/location_documents.h"
#include "engine/library/library_parts.h"
#include "engine/library/reading/folder_scan.h"
#include "engine/library/reading/list_loader.h"
#include "engine/library/searches.h"
#include "engine/runtime/files/paths.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
namespace
{
// Makes only the last folder of the path, never a data folder above it.
void makeCacheFolder (const LibrarySettings& settings)
{
    const auto folder = cacheFolderOf (settings);
    const auto name =
        folder.view().substr (0, folder.view().find_last_not_of (platform::kPathSeparators) + 1);
    const auto parent = platform::folderPartOf (name);
    if (! name.empty() && ! platform::folderExists (folder)
        && (parent.empty() || platform::folderExists (parent)))
        platform::createFolders (CoreString::concat (name, texts::slash));
}
} // namespace

ProgramLibrary::ProgramLibrary (LibrarySettings settings)
    : parts (orOutOfMemory ([&] { return std::make_unique<Parts> (std::move (settings)); }))
{
    if (isCacheEnabled (parts->settings))
        makeCacheFolder (parts->settings);
}

ProgramLibrary::~ProgramLibrary() = default;

CoreRef<ProgramLibrary> ProgramLibrary::constructCopy (ProgramLibrary& source, bool skipTree)
{
    const auto& settings = source.parts->settings;
    auto copy = CoreRef<ProgramLibrary>::make (
        LibrarySettings { .pool = settings.pool, .virelPluginPath = settings.virelPluginPath });

    for (int index = 0, count = source.locationCount(); index < count; ++index)
        copy->copyLocationFrom (index, index, source, skipTree);
    return copy;
}

// ---- Lists and the scan

CoreString ProgramLibrary::Parts::textOfList (std::string_view name) const
{
    if (name == texts::none)
        return defaultListText;

    const CoreFsys dataFolder (settings.pool, settings.dataPath);
    const auto& files = settings.fileSystem.isSet() ? *settings.fileSystem : dataFolder;
    return files.readItemText (CoreString::concat (settings.setupSubPath, name)).value_or (texts::none);
}

bool ProgramLibrary::Parts::loadList (std::string_view name, int bank, const ListOptions& options,
                                      std::string_view text)
{
    if (! ProgramEntryList::isBank (bank))
        return false;
    if (options.clearBank)
        locations.clearBank (bank);

    const bool isText = text != texts::none;
    const auto entries =
        orOutOfMemory ([&] { return readListEntries (isText ? text : textOfList (name).view()); });
    if (! entries)
        return false;

    withPrograms (
        [&] (FileAccess& files)
        {
            ListLoader loader { locations, files.reader, files.caches, options, selectedLocation };
            if (isText)
                loader.placeBySequence (*entries);
            else
                loader.fillFrom (bank * kBankSize, *entries);
        });
    return true;
}

void ProgramLibrary::replayCsvJournal()
{
    const CoreLock::Hold hold (lock);
    parts->withFiles ([&] (FileAccess& files) { parts->index.replayJournal (files.cacheFolder); });
}

bool ProgramLibrary::loadListFile (std::string_view name, int bank, const ListOptions& options,
                                   std::string_view text)
{
    const CoreLock::Hold hold (lock);
    return parts->loadList (name, bank, options, text);
}

bool ProgramLibrary::applyListText (std::string_view text, int index, int rateKhz, bool keepRateName,
                                    bool deferred)
{
    const CoreLock::Hold hold (lock);
    const auto before = parts->describe (index);
    parts->loadList (
        texts::none, 0,
        { .rateKhz = rateKhz, .keepRateName = keepRateName, .deferred = deferred, .bracketCategory = true },
        text);
    return ! parts->describe (index).isSameProgramAs (before);
}

bool ProgramLibrary::writeListFile (std::string_view name, int bank)
{
    const CoreLock::Hold hold (lock);
    const auto folder = CoreString::concat (parts->settings.dataPath, parts->settings.setupSubPath);
    return orOutOfMemory (
        [&]
        { return vorlan::writeListFile (parts->locations, parts->selectedLocation, bank, folder, name); });
}

void ProgramLibrary::scanFolders (bool full)
{
    const CoreLock::Hold hold (lock);
    parts->withFiles (
        [&] (FileAccess& files)
        {
            if (isCacheEnabled (parts->settings) && parts->settings.secondLevelCache)
                parts->index.load (files.cacheFolder);
            if (full && ! parts->settings.fileSystem.isSet())
                parts->defaultListText = scanForPrograms (parts->settings, parts->locations, files.finder);
        });
}

CoreString ProgramLibrary::defaultListText() const
{
    const CoreLock::Hold hold (lock);
    return parts->defaultListText;
}

void ProgramLibrary::setDefaultListText (std::string_view text)
{
    const CoreLock::Hold hold (lock);
    parts->defaultListText = text;
}

int ProgramLibrary::selectedLocation() const
{
    const CoreLock::Hold hold (lock);
    return parts->selectedLocation;
}

void ProgramLibrary::clearCacheFiles()
{
    const CoreLock::Hold hold (lock);
    parts->index.clear();

    // With neither a cache nor a sub-folder for it, this would be the data folder, where no cache was ever
    // written.
    if (parts->settings.useCache || ! parts->settings.cacheSubPath.isEmpty())
        parts->withFiles ([] (FileAccess& files) { files.cacheFolder.removeAll(); });
}

// ---- Programs

CoreString ProgramLibrary::loadLocation (int index)
{
    const CoreLock::Hold hold (lock);
    const auto* entry = parts->readEntryAt (index);
    return entry != nullptr && entry->programText.isSet() ? entry->programText->view() : texts::none;
}

void ProgramLibrary::reloadLocation (int index, bool useSetup)
{
    const CoreLock::Hold hold (lock);
    auto* entry = parts->locations.usedEntryAt (index);
    if (entry == nullptr)
        return;

    const ListedProgram listed { entry->originalFileName, useSetup ? entry->setup.view() : texts::none,
                                 entry->patch };
    parts->withPrograms ([&] (FileAccess& files) { files.reader.readProgramFile (*entry, listed); });
}

void ProgramLibrary::reloadSavedFile (int index)
{
    const CoreLock::Hold hold (lock);
    const auto* saved = parts->locations.usedEntryAt (index);
    if (saved == nullptr)
        return;

    const auto file = normalizePath (saved->originalFileName);
    parts->withPrograms (
        [&] (FileAccess& files)
        {
            for (int location = 0; location < parts->locations.count(); ++location)
                if (auto* entry = parts->locations.usedEntryAt (location);
                    entry != nullptr && entry->containerPath.isEmpty()
                    && normalizePath (entry->originalFileName) == file)
                {
                    entry->cached = true;
                    files.reader.readIfDeferred (*entry);
                }
        });
}

ProgramEntry ProgramLibrary::describeLocation (int index)
{
    const CoreLock::Hold hold (lock);
    return parts->describe (index);
}

void ProgramLibrary::restoreLocation (int index, ProgramEntry description)
{
    const CoreLock::Hold hold (lock);
    if (auto* entry = parts->locations.entryAt (index); entry != nullptr && ! entry->used)
        *entry = std::move (description);
}

void ProgramLibrary::storeProgramTree (int index, std::string_view text)
{
    const auto root = readTreeOrNull (text);
    if (root == nullptr || root->isValue() || ! ProgramEntryList::isLocation (index))
        return;

    const CoreLock::Hold hold (lock);
    auto& entry = *parts->locations.entryAt (index);

    // A location that stayed deferred would be read at its next use, and the stored text would be lost.
    if (entry.used && entry.cached)
        parts->withPrograms (
            [&] (FileAccess& files)
            {
                auto read = entry;
                files.reader.readIfDeferred (read);
                if (! read.cached)
                    entry = std::move (read);
            });

    entry.used = true;
    entry.cached = false;
    entry.setDocument (writeXmlText (root.get()));
}

CoreString ProgramLibrary::locationToProgramTree (int index, bool ownSetup, const CoreRef<CoreXml_>& patch)
{
    const CoreLock::Hold hold (lock);
    return writeLocationDocument (index, parts->readEntryAt (index), ownSetup,
                                  patch.isSet() ? patch->root() : nullptr);
}

ImportResult ProgramLibrary::locationFromProgramTree (std::string_view text, const ImportOptions& options)
{
    const CoreLock::Hold hold (lock);
    ImportResult result;
    parts->withPrograms (
        [&] (FileAccess& files)
        { result = LocationImport (parts->settings, parts->locations, files.reader, options).read (text); });
    return result;
}

// ---- A location's fields

bool ProgramLibrary::isLocationUsed (int index)
{
    const CoreLock::Hold hold (lock);
    return parts->flagAt (index, &ProgramEntry::used);
}

bool ProgramLibrary::isLocationPacked (int index)
{
    const CoreLock::Hold hold (lock);
    const auto* entry = parts->locations.usedEntryAt (index);
    return entry != nullptr && entry->isPacked();
}

bool ProgramLibrary::isPluginProgram (int index)
{
    const CoreLock::Hold hold (lock);
    if (hasExtension (parts->textAt (index, &ProgramEntry::originalFileName), texts::pluginProgramExtension))
        parts->readEntryAt (index);
    return parts->flagAt (index, &ProgramEntry::pluginProgram);
}

bool ProgramLibrary::hasContainerPath (int index)
{
    const CoreLock::Hold hold (lock);
    auto* entry = parts->locations.usedEntryAt (index);
    if (entry != nullptr && entry->cached)
        parts->withPrograms ([&] (FileAccess& files) { files.reader.readIfContainerUnknown (*entry); });
    return entry != nullptr && ! entry->containerPath.isEmpty();
}

CoreString ProgramLibrary::locationName (int index)
{
    const CoreLock::Hold hold (lock);
    return parts->textAt (index, &ProgramEntry::name);
}

CoreString ProgramLibrary::locationDescription (int index)
{
    const CoreLock::Hold hold (lock);
    return parts->textAt (index, &ProgramEntry::description);
}

CoreString ProgramLibrary::locationVendor (int index)
{
    const CoreLock::Hold hold (lock);
    return parts->textAt (index, &ProgramEntry::vendor);
}

CoreString ProgramLibrary::locationSetup (int index)
{
    const CoreLock::Hold hold (lock);
    return parts->textAt (index, &ProgramEntry::setup);
}

CoreString ProgramLibrary::locationSourceText (int index)
{
    const CoreLock::Hold hold (lock);
    return parts->textAt (index, &ProgramEntry::patch);
}

CoreString ProgramLibrary::locationExtraText (int index)
{
    const CoreLock::Hold hold (lock);
    return parts->textAt (index, &ProgramEntry::programPath);
}

CoreString ProgramLibrary::locationOriginalFileName (int index)
{
    const CoreLock::Hold hold (lock);
    return parts->textAt (index, &ProgramEntry::originalFileName, "");
}

CoreString ProgramLibrary::locationResolvedPath (int index)
{
    const CoreLock::Hold hold (lock);
    return parts->textAt (index, &ProgramEntry::containerPath, "");
}

CoreString ProgramLibrary::locationCategory (int index, int level)
{
    const CoreLock::Hold hold (lock);
    const auto* entry = parts->locations.usedEntryAt (index);
    return entry != nullptr && isCategoryLevel (level) ? entry->category[std::size_t (level)].view()
                                                       : texts::none;
}

ProgramFile ProgramLibrary::locationProgramFile (int index, bool bare)
{
    const CoreLock::Hold hold (lock);
    const auto* entry = parts->locations.usedEntryAt (index);
    if (entry == nullptr)
        return {};
    return { .name = CoreString::concat (bare ? "" : parts->settings.programSubPath, entry->originalFileName),
             .hasRateVariants = entry->originalAlternativeFileName != texts::none };
}

CoreString ProgramLibrary::locationVectorFile (int index, bool bare)
{
    const CoreLock::Hold hold (lock);
    const auto* entry = parts->locations.usedEntryAt (index);
    if (entry == nullptr)
        return texts::none;

    // Only a packed program's own document tells whether it uses the vectors of another.
    if (entry->isPacked())
        parts->readEntryAt (index);

    const auto& name = entry->vectorFileName != texts::none ? entry->vectorFileName : entry->originalFileName;
    return replaceExtension (CoreString::concat (bare ? "" : parts->settings.vectorSubPath, name),
                             texts::vectorExtension);
}

RateFile ProgramLibrary::locationFileForRate (int index, std::string_view fileName, int rateHz)
{
    const CoreLock::Hold hold (lock);
    const auto* entry = parts->locations.usedEntryAt (index);
    if (entry == nullptr)
        return { .name = fileName };

    CoreString name = fileName;
    if (rateHz > 0)
        name = replaceAllRescan (entry->originalAlternativeFileName, texts::rateMacro,
                                 intToText (rateHz / 1000));
    return { .name = name, .path = CoreString::concat (parts->settings.programSubPath, name) };
}

CoreString ProgramLibrary::locationAlternativeFileName (int index)
{
    const CoreLock::Hold hold (lock);
    auto* entry = parts->locations.usedEntryAt (index);
    if (entry == nullptr)
        return texts::none;
    return std::exchange (entry->originalAlternativeFileName, texts::none);
}

void ProgramLibrary::setLocationName (int index, std::string_view text)
{
    const CoreLock::Hold hold (lock);
    parts->setTextAt (index, &ProgramEntry::name, text);
}

void ProgramLibrary::setLocationDescription (int index, std::string_view text)
{
    const CoreLock::Hold hold (lock);
    parts->setTextAt (index, &ProgramEntry::description, text);
}

void ProgramLibrary::setLocationAlternativeFileName (int index, std::string_view name)
{
    const CoreLock::Hold hold (lock);
    parts->setTextAt (index, &ProgramEntry::originalAlternativeFileName, name);
}

void ProgramLibrary::setLocationCategory (int index, int level, std::string_view text)
{
    const CoreLock::Hold hold (lock);
    if (auto* entry = parts->locations.usedEntryAt (index); entry != nullptr && isCategoryLevel (level))
        entry->category[std::size_t (level)] = vorlan::groupKey (parts->settings, text);
}

void ProgramLibrary::setLocationFile (int index, std::string_view bareName)
{
    const CoreLock::Hold hold (lock);

    // Under its new name, the file of a deferred program would not be found.
    auto* entry = parts->readEntryAt (index);
    if (entry == nullptr)
        return;

    auto file = renamedProgramFile (entry->originalFileName, bareName);
    if (normalizePath (file) != normalizePath (entry->originalFileName))
        entry->programPath = texts::none;
    entry->originalFileName = std::move (file);
}

// ---- Whole locations

int ProgramLibrary::locationCount() const
{
    const CoreLock::Hold hold (lock);
    return parts->locations.count();
}

int ProgramLibrary::countUsedLocations() const
{
    const CoreLock::Hold hold (lock);
    int count = 0;
    parts->locations.forEachUsed ([&] (int, const ProgramEntry&) { ++count; });
    return count;
}

int ProgramLibrary::firstFreeLocation()
{
    const CoreLock::Hold hold (lock);
    return parts->locations.firstFreeFrom (0);
}

void ProgramLibrary::clearLocation (int index)
{
    const CoreLock::Hold hold (lock);
    parts->locations.clear (index);
}

void ProgramLibrary::clearBank (int bank)
{
    const CoreLock::Hold hold (lock);
    parts->locations.clearBank (bank);
}

void ProgramLibrary::clearAllLocations()
{
    const CoreLock::Hold hold (lock);
    for (int index = 0; index < parts->locations.count(); ++index)
        parts->locations.clear (index);
}

void ProgramLibrary::copyLocation (int from, int to, bool move)
{
    if (! ProgramEntryList::isLocation (from) || ! ProgramEntryList::isLocation (to))
        return;

    const CoreLock::Hold hold (lock);
    parts->locations.copy (from, to, move);
    if (move && parts->selectedLocation == from)
        parts->selectedLocation = to;
}

void ProgramLibrary::copyLocationFrom (int index, int sourceIndex, ProgramLibrary& source, bool skipTree)
{
    if (! ProgramEntryList::isLocation (index) || ! ProgramEntryList::isLocation (sourceIndex))
        return;

    // Never both locks at once: two libraries may be copying from each other.
    auto copy = source.copyEntryOut (sourceIndex);

    const CoreLock::Hold hold (lock);
    if (! copy)
    {
        parts->locations.clear (index);
        return;
    }

    auto& target = *parts->locations.entryAt (index);
    if (skipTree)
    {
        copy->programText = target.programText;
        copy->cached = ! copy->programText.isSet();
    }
    target = std::move (*copy);
}

std::optional<ProgramEntry> ProgramLibrary::copyEntryOut (int index)
{
    const CoreLock::Hold hold (lock);
    const auto* entry = parts->locations.usedEntryAt (index);
    return entry != nullptr ? std::optional (*entry) : std::nullopt;
}

CoreString ProgramLibrary::listingText (std::string_view prefix) const
{
    const CoreLock::Hold hold (lock);
    return vorlan::listingText (parts->locations, prefix);
}
} // namespace vorlan
