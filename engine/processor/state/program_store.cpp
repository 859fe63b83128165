// Saves the playing program.
#include "engine/processor/state/program_store.h"

#include "engine/library/library_names.h"
#include "engine/runtime/files/folders.h"
#include "engine/runtime/files/paths.h"
#include "engine/runtime/files/text_files.h"
#include "engine/runtime/log/save_failures.h"
#include "engine/runtime/text/text_editing.h"
#include "engine/storage/extraction.h"
#include "platform/files.h"

namespace vorlan
{
namespace
{
constexpr int kVersionNumbers = 100;

bool namesFile (const CoreString& name)
{
    return ! name.isEmpty() && name != texts::none;
}

// A container may list an item with or without its folder. A save must use the same form, or the container
// would hold the program twice.
CoreString storedNameOf (const CoreFsys& container, const CoreString& name)
{
    auto stored = name;
    for (int index = container.itemCount(); index-- > 0;)
    {
        const auto item = container.itemName (index);
        if (normalizePath (item) == normalizePath (name))
            return item;
        if (normalizePath (fileName (item)) == normalizePath (fileName (name)))
            stored = item;
    }
    return stored;
}
} // namespace

CoreString ProgramStore::programText()
{
    SaveOptions options { .elementIndex = parts.adopted.pexoraElement,
                          .elementName = parts.adopted.pexoraElementName,
                          .elementGroup = parts.adopted.pexoraGroup };
    if (parts.programRate.programRateFromProgram)
        options.programRate = parts.programRate.explicitProgramRate;

    parts.program.saveTo (parts.loader.programDocument, options);
    return parts.loader.programDocument.toText (false, false);
}

bool ProgramStore::playsCurrentLocation() const
{
    const auto current = parts.library.describeLocation (parts.status.currentLocation);
    return ! parts.loader.loads.requestedProgramMissing
           && (! current.used || current.isSameProgramAs (parts.loader.playing));
}

bool ProgramStore::maySave() const
{
    const std::int32_t location = parts.status.currentLocation;
    const bool hasOwnFile =
        ! parts.configuration.paths.isContainer && ! parts.library.hasContainerPath (location);
    if (hasOwnFile && playsCurrentLocation())
        return true;

    reportFailedSave ({ "nothing is saved: the program of location ", intToText (location),
                        hasOwnFile ? " is not the one that plays" : " has no file of its own" });
    return false;
}

void ProgramStore::storeInLibrary()
{
    if (! playsCurrentLocation())
        return;

    const std::int32_t location = parts.status.currentLocation;
    const auto text = programText();
    parts.library.restoreLocation (location, parts.loader.playing);
    parts.library.storeProgramTree (location, text);
}

// While its program still plays, a deleted location can be saved under a new name too.
void ProgramStore::restoreDeletedLocation()
{
    if (! parts.library.isLocationUsed (parts.status.currentLocation))
        storeInLibrary();
}

void ProgramStore::storeProgram()
{
    const std::int32_t location = parts.status.currentLocation;
    if (! maySave())
        return;

    const auto bareName = parts.library.locationProgramFile (location, true).name;
    const auto name = parts.library.locationProgramFile (location).name;

    // Another processor may have taken a new name since this program got it.
    if (parts.library.locationExtraText (location) == texts::none && ! isFree (name))
        return;

    const auto write = parts.library.isLocationPacked (location) ? &ProgramStore::writeContainer
                                                                 : &ProgramStore::writeLooseFile;
    if (! namesFile (bareName) || ! staysInFolder (bareName) || ! (this->*write) (name, programText()))
    {
        reportFailedSave ({ "the program can't be saved as ", name });
        return;
    }

    parts.library.reloadSavedFile (location);
    parts.loader.playing = parts.library.describeLocation (location);
}

// A file that is JSON stays so.
bool ProgramStore::writeLooseFile (const CoreString& name, const CoreString& text) const
{
    const auto path = CoreString::concat (parts.loader.files.baseFolder(), name);
    const bool isJson = readFileText (path).view().starts_with ('{');

    CoreXml_ document;
    document.parse (text);
    platform::createFolders (path);
    return document.saveFile (path, true, false, isJson);
}

// Keeps the other items of the container. When they can't be read, the file isn't touched.
bool ProgramStore::writeContainer (const CoreString& name, const CoreString& text) const
{
    const auto& folder = parts.loader.files.baseFolder();
    const auto file = replaceExtension (name, texts::programExtension);
    const auto path = CoreString::concat (folder, file);

    CoreFsys container (parts.configuration.pool, folder);
    if (fileExists (folder, file) && ! container.load (path))
        return false;

    platform::createFolders (path);
    return container.setItemData (storedNameOf (container, replaceExtension (name, texts::xmlExtension)),
                                  text)
           && container.save (path);
}

void ProgramStore::setProgramFileName (std::string_view name)
{
    restoreDeletedLocation();
    const std::int32_t location = parts.status.currentLocation;
    const auto ownFile = parts.library.locationProgramFile (location).name;
    if (normalizePath (fileFor (name)) != normalizePath (ownFile))
    {
        if (! acceptsNewName (name))
            return;

        // A location with a new file must not load the old file's variants for other rates.
        parts.library.setLocationAlternativeFileName (location, texts::none);
    }
    rename (name);
}

void ProgramStore::saveProgramAs (std::string_view name)
{
    restoreDeletedLocation();
    const std::int32_t original = parts.status.currentLocation;
    const auto version = nextFreeLocation();
    if (! maySave() || ! acceptsNewName (name))
        return;
    if (version <= 0)
    {
        reportFailedSave ({ "the program can't be saved as ", name, ": no location is free" });
        return;
    }

    parts.library.copyLocation (original, version);
    parts.library.reloadLocation (original);
    parts.loader.loads.requestedLocation = parts.status.currentLocation = version;

    rename (name);
    storeInLibrary();
    storeProgram();
}

CoreString ProgramStore::suggestProgramFileName()
{
    auto file = parts.library.locationProgramFile (parts.status.currentLocation, true).name;
    if (! namesFile (file))
        return "";

    for (int round = 0; round < kVersionNumbers; ++round)
    {
        file = nextNumberedPath (file);
        if (! isTaken (fileFor (file)))
            break;
    }
    return replaceExtension (file, "");
}

// What the current location's file would be called, with the program folder in front.
CoreString ProgramStore::fileFor (std::string_view name)
{
    const auto ownFile = parts.library.locationProgramFile (parts.status.currentLocation, true).name;
    return CoreString::concat (parts.configuration.settings.programSubPath,
                               renamedProgramFile (ownFile, name));
}

bool ProgramStore::isTaken (const CoreString& file) const
{
    CoreString folder;
    return findFolderOf (parts.configuration.settings.dataPath, parts.configuration.paths.dataFolders, file,
                         folder);
}

bool ProgramStore::isFree (const CoreString& file) const
{
    if (! isTaken (file))
        return true;

    reportFailedSave ({ "there is a program called ", file, " already" });
    return false;
}

bool ProgramStore::acceptsNewName (std::string_view name)
{
    if (staysInFolder (name))
        return isFree (fileFor (name));

    reportFailedSave ({ "no program can be called \"", name, "\"" });
    return false;
}

// A packed program finds its vector container by its own name, so a renamed one must name the container.
void ProgramStore::rename (std::string_view name)
{
    const std::int32_t location = parts.status.currentLocation;
    const bool isPlaying = playsCurrentLocation();
    parts.library.setLocationFile (location, name);
    if (! isPlaying)
        return;

    parts.loader.playing = parts.library.describeLocation (location);
    if (! parts.library.isLocationPacked (location))
        return;

    parts.program.nameChanged = false;
    parts.program.header.vectorFileName = parts.library.locationVectorFile (location, true);
}

// Searches from the current location on, then from location 0. When all are in use the library grows by one.
// -1 when it can't.
int ProgramStore::nextFreeLocation()
{
    const std::int32_t current = parts.status.currentLocation;
    if (current < 0 || current >= ProgramLibrary::kMostLocations)
        return -1;

    const auto count = std::max (parts.library.locationCount(), current + 1);
    for (int step = 0; step < count; ++step)
        if (const auto location = (current + step) % count; ! parts.library.isLocationUsed (location))
            return location;
    return parts.library.firstFreeLocation();
}
} // namespace vorlan
