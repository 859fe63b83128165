// Finds the files of a library location, and makes them the items that its program reads.
#pragma once

#include "engine/processor/configuration/libraries.h"

#include <vector>

namespace vorlan
{
// Under programLock. What can't be found or read throws CoreAnsx.
class ProgramFiles
{
public:
    ProgramFiles (const Configuration&, Libraries&);

    // Fills the libraries' fileSystem and gives the program's text, patched. With tolerateMissing a program
    // that the library holds in memory needs no program container.
    CoreString open (int location, std::int32_t sampleRate, bool tolerateMissing);

    // The same for location 0 as the fallback: into initFileSystem, and without patches.
    CoreString openInit();

    // Where the last program's files were found.
    const CoreString& baseFolder() const { return programBaseFolder; }

private:
    ProgramFile programFileOf (int location);
    CoreString dataFolder() const;
    CoreString folderOf (std::string_view name) const;

    bool loadProgramContainer (int location, const ProgramFile&, std::int32_t sampleRate);
    bool loadPreferringSetupFolder (int location, const CoreString& name);
    bool loadVectorContainer (int location, CoreFsys& files);
    std::vector<CoreString> vectorPathsOf (int location);
    bool loadVectorsFromSetupFolder (int location);
    bool loadVectorsFromSetupContainer (int location);
    CoreString setupFolderOf (int location);

    // Tells what is wrong with a container that could be loaded from none of these paths.
    [[noreturn]] void failToLoad (const std::vector<CoreString>& paths) const;

    CoreString textOf (int location);
    CoreString patched (CoreString text, int location, std::string_view programFile);

    const Configuration& configuration;
    const CoreRef<CoreFsys>& resources;
    Libraries& libraries;
    ProgramLibrary& library;
    CoreString programBaseFolder;
};

// Which rate the names in a list stand for.
inline ListOptions listOptionsOf (const ProcessorSettings& settings)
{
    return { .rateKhz = settings.defaultRateKhz, .keepRateName = settings.forcedRateKhz };
}
} // namespace vorlan
