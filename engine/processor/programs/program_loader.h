// Loads the program of a library location into the processor, and location 0 when that fails.
#pragma once

#include "engine/processor/programs/host_controls.h"
#include "engine/processor/programs/program_adoption.h"
#include "engine/processor/programs/program_files.h"
#include "engine/program/program_chain.h"
#include "engine/runtime/log/message_lines.h"

namespace vorlan
{
struct SelectOptions
{
    bool keepStandby = false; // else a program with SOFTWAREBYPASS puts the processor into standby
    LoadOptions load = {};
    bool tolerateMissing = false; // a program in the library's memory needs no program container
    bool evenIfPlaying = false;   // the location has changed under its name, so it is no duplicate
};

// The results of loads, which callers poll. Any thread reads and writes these, also during a load.
struct LoadStatus
{
    std::atomic<std::int32_t> requestedLocation { 0 };
    std::atomic<bool> programReady { false };

    // What plays is not the program of the location that was asked for.
    std::atomic<bool> requestedProgramMissing { true };

    // pluginProgram: the location holds a hosted setup, which the core builds while location 0 plays here.
    // hostedSetupChanged: this location or the previous one holds a hosted setup, so the core has to rebuild
    // its slots.
    std::atomic<bool> pluginProgram { false }, hostedSetupChanged { false };

    std::atomic<bool> locationLoaded { false }, filesLoaded { false };
    std::atomic<bool> loadFinished { false }, shortLoad { false };

    // A caller leaves a number in pendingValue. The next selection copies it to pendingCopy, where it is read
    // once.
    std::atomic<std::int16_t> pendingValue { 0 }, pendingCopy { 0 }, pendingGate { 0 };
};

// The calls take their locks themselves, and a failed load doesn't throw.
class ProgramLoader
{
public:
    struct Parts
    {
        const Configuration& configuration;
        ProcessorStatus& status;
        AudioGate& gate;
        Libraries& libraries;
        MessageLines& messageLines;
        ProgramChain& program;
        HostControls& hostControls;
        ProgramAdoption& adoption;
    };

    explicit ProgramLoader (const Parts&);

    // The location becomes the current one, even when location 0 plays in its place.
    void selectProgram (std::int32_t location, SelectOptions = {});

    // Always loads, and doesn't mark the state as changed. False when location 0 has failed too: the output
    // then stays dry.
    bool loadProgramLocked (std::int32_t location, SelectOptions = {});

    // keepListedLocations remembers which programs the boot has listed. reloadListedLocation loads the
    // current location again, from its file for the present sample rate, or else from the listed one.
    void keepListedLocations();
    void reloadListedLocation();

    LoadStatus loads;

    // programLock guards these.
    ProgramFiles files;
    CoreXml_ programDocument;
    CoreString currentProgramName = ""; // as the library calls the location
    ProgramEntry playing;               // what the location held when it was selected

private:
    bool takeOverDuplicate (std::int32_t location);
    void makeCurrent (std::int32_t location);
    void restoreListedLocation();
    bool loadProgram (std::int32_t location, SelectOptions);
    bool readProgram (std::int32_t location, SelectOptions);
    bool readInit (LoadOptions);
    bool readDocument (std::string_view text, const CoreRef<CoreFsys>&, LoadOptions);

    Parts parts;
    ProgramLibrary& library;
    CoreRef<ProgramLibrary> listedLocations;
};
} // namespace vorlan
