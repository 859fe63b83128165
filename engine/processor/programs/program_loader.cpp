// Loads the program of a library location into the processor.
#include "engine/processor/programs/program_loader.h"

#include "engine/documents/keywords/keywords.h"
#include "engine/library/library_names.h"
#include "engine/runtime/files/paths.h"
#include "engine/runtime/log/engine_log.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
namespace
{
// Location 0 is read without patches, as the fallback, unless its program has UNIVERSALINIT.
bool isUniversalInit (std::string_view text)
{
    const auto root = readTreeOrNull (text);
    const auto* program = root != nullptr ? root->findChild (keyword::program) : nullptr;
    return program != nullptr && program->getBool (keyword::universalInit);
}
} // namespace

ProgramLoader::ProgramLoader (const Parts& processorParts)
    : files (processorParts.configuration, processorParts.libraries), parts (processorParts),
      library (*parts.libraries.programs)
{
}

void ProgramLoader::selectProgram (std::int32_t location, SelectOptions options)
{
    loads.requestedLocation = location;
    if (! parts.configuration.settings.skipDuplicates || options.evenIfPlaying
        || ! takeOverDuplicate (location))
        loadProgramLocked (location, options);

    parts.status.programChanged = true;
    if (parts.gate.softwareBypass)
        parts.gate.setStandbyReported (true);
    loads.pendingCopy = loads.pendingValue.load();
}

// Keeps the playing program when the location holds the same one, and returns whether it does.
bool ProgramLoader::takeOverDuplicate (std::int32_t location)
{
    const AudioGate::ProgramHold hold (parts.gate);
    if (loads.requestedProgramMissing || parts.program.header.name != library.locationName (location)
        || ! library.describeLocation (location).isSameProgramAs (playing))
        return false;

    makeCurrent (location);
    return true;
}

void ProgramLoader::makeCurrent (std::int32_t location)
{
    parts.status.currentLocation = location;
    playing = library.describeLocation (location);
}

bool ProgramLoader::loadProgramLocked (std::int32_t location, SelectOptions options)
{
    const AudioGate::DryPause pause (parts.gate);

    const bool isPlugin = location != 0 && library.isPluginProgram (location);
    loads.hostedSetupChanged = loads.pluginProgram.exchange (isPlugin) || isPlugin;

    loads.requestedProgramMissing = true; // should memory run out on the way
    const bool found = loadProgram (location, options);
    const bool loaded = found || (location != 0 && loadProgram (0, {}));
    loads.requestedProgramMissing = ! found;

    // This must happen under the same lock as the load. Otherwise a call of getChunk could store the new
    // program in the previous location.
    makeCurrent (location);

    if (! options.keepStandby && parts.gate.softwareBypass)
        parts.gate.setStandbyFlag (true);
    parts.hostControls.bindHostParameters();
    loads.programReady = loaded;
    return loaded;
}

bool ProgramLoader::loadProgram (std::int32_t location, SelectOptions options)
{
    engineLog ({ "ldpsm starts: ", intToText (location) }, 0, 2);
    auto& fileSystem = *parts.libraries.fileSystem;
    parts.adoption.release();
    parts.status.loadRate = parts.status.sampleRate.load();
    fileSystem.clear();

    bool loaded = false;
    try
    {
        parts.messageLines.addLine (texts::loading);
        loaded = readProgram (location, options);
    }
    catch (const std::exception& error)
    {
        engineLogError ({ "location ", std::to_string (location), " can't be loaded: ", error.what() }, 1);
    }

    // Closing the streams frees the vector files, so it must happen after a failure too.
    fileSystem.closeStreamsOfType (texts::wavExtension);
    parts.libraries.initFileSystem->closeStreamsOfType (texts::wavExtension);

    loaded = loaded && parts.adoption.adopt();
    parts.configuration.pool->logStatistics();
    engineLog ("ldpsm ends", 0, 2);
    loads.loadFinished = true;
    if (! loaded)
        loads.shortLoad = true;
    return loaded;
}

bool ProgramLoader::readProgram (std::int32_t location, SelectOptions options)
{
    if (location != 0)
    {
        currentProgramName = library.locationName (location);
        loads.locationLoaded = true;
        if (! library.isLocationUsed (location) || loads.pluginProgram)
            return false;
    }
    else if (! isUniversalInit (library.loadLocation (0)))
    {
        return readInit ({ .keepParameters = options.load.keepParameters });
    }

    loads.filesLoaded = true;
    const auto text = files.open (location, parts.status.sampleRate, options.tolerateMissing);
    engineLog ("loader starts", 0, 5);
    return readDocument (text, parts.libraries.fileSystem, options.load);
}

bool ProgramLoader::readInit (LoadOptions options)
{
    const auto text = files.openInit();
    engineLog ("loader starts", 1, 5);
    return readDocument (text, parts.libraries.initFileSystem, options);
}

bool ProgramLoader::readDocument (std::string_view text, const CoreRef<CoreFsys>& fileSystem,
                                  LoadOptions options)
{
    const auto* root = programDocument.parse (text);
    if (engineLogWants (7))
        engineLog (programDocument.toText (false, false), 0, 7);

    parts.program.setFileSystem (fileSystem);
    return root != nullptr && parts.program.load (*root, options);
}

void ProgramLoader::keepListedLocations()
{
    const AudioGate::ProgramHold hold (parts.gate);
    listedLocations = ProgramLibrary::constructCopy (library, true);
}

void ProgramLoader::reloadListedLocation()
{
    restoreListedLocation();
    selectProgram (parts.status.currentLocation,
                   { .keepStandby = true, .tolerateMissing = true, .evenIfPlaying = true });
}

// Replaces a variant for another rate by the location's listed file. Any other program was put there on
// purpose, and stays, as does the patch that a later list has given the location. The copy of the library
// knows no folders, so bare file names are compared.
void ProgramLoader::restoreListedLocation()
{
    const AudioGate::ProgramHold hold (parts.gate);
    const std::int32_t location = parts.status.currentLocation, rate = parts.status.sampleRate;
    const auto current = library.locationProgramFile (location, true);
    if (! listedLocations.isSet() || ! current.hasRateVariants)
        return;

    const auto variantIn = [=] (ProgramLibrary& programs)
    { return programs.locationFileForRate (location, "", rate).name; };

    // Programs may be listed without their extension.
    const auto isCurrent = [&] (const CoreString& name)
    { return normalizePath (current.name) == normalizePath (renamedProgramFile (current.name, name)); };

    const auto variant = variantIn (library);
    const auto listedFile = listedLocations->locationProgramFile (location, true).name;
    if (variant != variantIn (*listedLocations) || isCurrent (variant) || isCurrent (listedFile))
        return;

    library.setLocationFile (location, listedFile);
    library.reloadLocation (location);
}
} // namespace vorlan
