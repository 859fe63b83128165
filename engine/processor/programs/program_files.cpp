// Finds the files of a library location.
#include "engine/processor/programs/program_files.h"

#include "engine/runtime/files/folders.h"
#include "engine/runtime/files/paths.h"
#include "engine/runtime/log/engine_log.h"
#include "platform/files.h"

namespace vorlan
{
namespace
{
[[noreturn]] void fail (std::string_view what, std::string_view more)
{
    throw CoreAnsx (CoreString::concat (what, more));
}

bool isProgramContainer (std::string_view name)
{
    return CoreString (splitPath (name).extension).toUpper() == texts::programExtension;
}
} // namespace

ProgramFiles::ProgramFiles (const Configuration& processorConfiguration, Libraries& processorLibraries)
    : configuration (processorConfiguration), resources (configuration.paths.resourceFileSystem),
      libraries (processorLibraries), library (*libraries.programs), programBaseFolder (dataFolder())
{
}

CoreString ProgramFiles::open (int location, std::int32_t sampleRate, bool tolerateMissing)
{
    engineLog ("file-system manager starts", 0, 5);
    const bool inSetupContainer = library.hasContainerPath (location);
    const auto file = programFileOf (location);
    const bool isLoose = ! inSetupContainer && ! isProgramContainer (file.name);

    programBaseFolder = inSetupContainer ? dataFolder() : folderOf (file.name);

    // Without a folder, loose files would be looked for in the host's current folder, so the folder of the
    // setup container takes its place.
    const bool hasNoFolder = programBaseFolder.isEmpty() && resources.isSet();
    libraries.fileSystem->setBaseFolder (hasNoFolder ? resources->baseFolder() : programBaseFolder);

    if (! isLoose && ! inSetupContainer)
    {
        engineLog ("file-system manager loads (program)", 1, 5);
        if (! loadProgramContainer (location, file, sampleRate) && ! tolerateMissing)
            failToLoad ({ CoreString::concat (programBaseFolder, file.name) });
        engineLog ("files checked", 1, 5);
    }

    const auto text = patched (textOf (location), location, file.name);
    if (isLoose)
        return text;

    engineLog ("file-system manager loads (vector)", 1, 5);
    if (! loadVectorsFromSetupFolder (location) && ! loadVectorContainer (location, *libraries.fileSystem)
        && ! (inSetupContainer && loadVectorsFromSetupContainer (location)))
        failToLoad (vectorPathsOf (location));
    engineLog ("files checked", 1, 5);
    return text;
}

CoreString ProgramFiles::openInit()
{
    engineLog ("file-system manager starts (INIT)", 1, 5);
    programBaseFolder = dataFolder();

    if (const auto name = programFileOf (0).name; isProgramContainer (name))
    {
        engineLog ("file-system manager loads", 1, 5);
        auto& files = *libraries.initFileSystem;
        const auto path = CoreString::concat (programBaseFolder, name);
        if (! files.load (path, texts::none, false, resources))
            failToLoad ({ path });
        if (! loadVectorContainer (0, files))
            failToLoad (vectorPathsOf (0));
        engineLog ("files checked", 1, 5);
    }
    return textOf (0);
}

// The name of a deferred program may lack its extension, which is found when the program is read.
ProgramFile ProgramFiles::programFileOf (int location)
{
    if (splitPath (library.locationProgramFile (location).name).extension.empty())
        library.loadLocation (location);
    return library.locationProgramFile (location);
}

// The items of a setup container have no folder in front.
CoreString ProgramFiles::dataFolder() const
{
    return resources.isSet() ? "" : configuration.settings.dataPath;
}

CoreString ProgramFiles::folderOf (std::string_view name) const
{
    CoreString folder;
    findFolderOf (configuration.settings.dataPath, configuration.paths.dataFolders, name, folder);
    return folder.isEmpty() ? dataFolder() : folder;
}

bool ProgramFiles::loadProgramContainer (int location, const ProgramFile& file, std::int32_t sampleRate)
{
    if (file.hasRateVariants)
    {
        const auto variant = library.locationFileForRate (location, file.name, sampleRate);

        // When it is the location's file already, reading it again would only lose the edits.
        if (normalizePath (variant.path) != normalizePath (file.name)
            && loadPreferringSetupFolder (location, variant.path))
        {
            library.setLocationFile (location, variant.name);
            library.reloadLocation (location);
            return true;
        }
    }
    return loadPreferringSetupFolder (location, file.name);
}

bool ProgramFiles::loadPreferringSetupFolder (int location, const CoreString& name)
{
    const auto path = CoreString::concat (programBaseFolder, name);
    if (const auto folder = setupFolderOf (location);
        configuration.settings.vectorSubPathPrioritary && ! folder.isEmpty())
        resources->addItemFile (path, CoreString::concat (folder, fileName (name)), false);

    return libraries.fileSystem->load (path, texts::none, false, resources);
}

bool ProgramFiles::loadVectorContainer (int location, CoreFsys& files)
{
    for (const auto& path : vectorPathsOf (location))
        if (files.load (path, texts::none, false, resources))
            return true;
    return false;
}

// The vector container lies in the vector folder, or else in the program folder.
std::vector<CoreString> ProgramFiles::vectorPathsOf (int location)
{
    const auto name = library.locationVectorFile (location, true);
    const auto pathIn = [&] (const CoreString& subPath)
    { return CoreString::concat (programBaseFolder, subPath).append (name); };
    return { pathIn (configuration.settings.vectorSubPath), pathIn (configuration.settings.programSubPath) };
}

// A list entry's sub-folder holds the vector container, or is that container itself.
bool ProgramFiles::loadVectorsFromSetupFolder (int location)
{
    const auto folder = setupFolderOf (location);
    const auto name = fileName (library.locationVectorFile (location, true));
    return ! folder.isEmpty()
           && (libraries.fileSystem->load (CoreString::concat (folder, name))
               || libraries.fileSystem->load (folder));
}

bool ProgramFiles::loadVectorsFromSetupContainer (int location)
{
    const auto container = CoreFsys::constructBare (configuration.pool);
    const auto name = fileName (library.locationVectorFile (location, true));
    return container->load (library.locationResolvedPath (location), name)
           && libraries.fileSystem->load (name, texts::none, false, container);
}

// Empty unless the data path is a setup container, and the location was listed with a sub-folder.
CoreString ProgramFiles::setupFolderOf (int location)
{
    const auto setup = library.locationSetup (location);
    if (! resources.isSet() || setup == texts::none)
        return "";
    return forwardSlashes (CoreString::concat (resources->baseFolder(), setup));
}

void ProgramFiles::failToLoad (const std::vector<CoreString>& paths) const
{
    for (const auto& path : paths)
    {
        if ((resources.isSet() && resources->hasItem (path)) || fileExists ({}, path))
            fail (path, " is damaged");
        if (platform::isRegularFile (path))
            fail (path, " can't be opened");
    }
    fail (paths.front(), " is missing");
}

CoreString ProgramFiles::textOf (int location)
{
    auto text = library.loadLocation (location);
    if (text == texts::none)
    {
        const auto setupContainer = library.locationResolvedPath (location);
        if (! setupContainer.isEmpty() && ! CoreFsys (configuration.pool).loadFile (setupContainer))
            failToLoad ({ setupContainer });
        fail ("no program in ", library.locationProgramFile (location).name);
    }
    return text;
}

// The configuration's patches, then the replacements of the location's list entry.
CoreString ProgramFiles::patched (CoreString text, int location, std::string_view programFile)
{
    configuration.patchList.applyToText (text, fileName (programFile, true));

    CoreXml_ replacements;
    const auto* root = replacements.parse (library.locationSourceText (location));
    return root != nullptr ? applyPatchReplacements (text, *root) : text;
}
} // namespace vorlan
