// A processor's catalogues of programs and presets, and the file systems that its programs are read through.
#pragma once

#include "engine/library/program_library.h"
#include "engine/processor/configuration/configuration.h"

namespace vorlan
{
// The programs that a scan finds fill the free locations from this bank on.
inline constexpr int kScannedBank = 2;

// The handles never change, and any thread but the audio thread may call the objects.
struct Libraries
{
    // The program library is still empty afterwards: the boot fills it. The presets are read here.
    Libraries (const Configuration&, bool cacheOff);

    CoreRef<SectionDictionary> dictionary;
    CoreRef<ProgramLibrary> programs;
    CoreRef<CoreFsys> fileSystem, initFileSystem;

    CoreRef<ProgramLibrary> presets; // empty without presets
    std::int32_t presetCount = 0;    // of the locations that hold them
};
} // namespace vorlan
