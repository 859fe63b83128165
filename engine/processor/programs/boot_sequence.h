// The twelve steps that bring a new processor into service.
#pragma once

#include "engine/processor/audio/level_meters.h"
#include "engine/processor/audio/standby_switch.h"
#include "engine/processor/programs/boot_report.h"
#include "engine/processor/programs/program_loader.h"
#include "engine/processor/state/guarded.h"

namespace vorlan
{
// Any thread but the audio thread may call it. bootLock comes before programLock.
class BootSequence
{
public:
    struct Parts
    {
        Configuration& configuration;
        const MidiControllerMap& midiMap;
        ProcessorStatus& status;
        AudioGate& gate;
        ProgramLibrary& library;
        const UnitSet& units;
        ProgramRate& programRate;
        SampleRateControl& sampleRates;
        LevelMeters& meters;
        StandbySwitch& standby;
        UnitSetup& unitSetup;
        ProgramLoader& loader;
    };

    explicit BootSequence (const Parts& processorParts) : parts (processorParts) {}

    // Runs the next step, or all that remain. After a failed step no other runs, and the processor stays in
    // standby.
    BootReport boot (bool runAll);

    // The same for callers that read the report bit by bit, through `publishedReport`.
    void bootAndPublish (bool runAll);
    BootReport publishedReport() const { return published.get(); }

    // Runs the steps that remain. True when the boot has failed, so that the processor is still booting.
    bool completeBootIfPending();

    bool hasFailed() const { return bootError; }

private:
    BootReport runSteps (bool runAll, BootReport);

    // Each gives its status line.
    CoreString showVersion();
    CoreString showLogLevel();
    CoreString checkConfiguration();
    CoreString openLibrary();
    CoreString selectProgramRate();
    CoreString checkInstructionSet();
    CoreString fixDefaultAlgorithm();
    CoreString setUpMeters();
    CoreString loadFirstProgram();
    CoreString completeSettings();
    CoreString start();

    CoreString fail (CoreString status);
    void scanFolders();

    Parts parts;
    CoreLock bootLock;
    int bootStep = 0;
    std::atomic<bool> bootError { false };
    Guarded<BootReport> published;
};
} // namespace vorlan
