// One processor of the engine: the owner of its parts. CorePrct, which holds it, is what callers see.
#pragma once

#include "engine/processor/audio/level_meters.h"
#include "engine/processor/audio/process_entry.h"
#include "engine/processor/audio/standby_switch.h"
#include "engine/processor/configuration/libraries.h"
#include "engine/processor/programs/host_controls.h"
#include "engine/processor/programs/program_adoption.h"
#include "engine/processor/properties/kept_values.h"
#include "engine/processor/state/batch_interpreter.h"
#include "engine/program/program_chain.h"
#include "engine/runtime/log/message_lines.h"

namespace vorlan
{
// The parts stand in the order in which they are built, and each knows only some of those above it.
// audio/audio_gate.h says how threads meet in them.
struct CorePrcs
{
    // A new processor is in standby, has no program and waits for its boot. Throws CoreAnsx when memory is
    // short or the worker doesn't start.
    explicit CorePrcs (const ProcessorArguments&);
    ~CorePrcs();

    MidiControllerMap midiMap;
    Configuration configuration;
    ProcessorSettings& settings = configuration.settings;
    ProcessorStatus status;
    AudioGate gate;
    Libraries libraries;
    CoreRef<MessageLines> messageLines;

    UnitSet units;
    ProgramChain program;
    AdoptedProgram adopted;
    ProgramSwitches switches;
    HostControls hostControls;

    ProgramRate programRate;
    SampleRateControl sampleRates;
    ProgramClock clock;
    LevelMeters meters;
    ExternalCompensation compensation;
    ProcessingLoad cpuLoad;
    ProcessingRings rings;
    BlockStep blockStep;
    BlockDispatch dispatch;
    ProcessEntry entry;
    StandbySwitch standby;

    UnitSetup unitSetup;
    ProgramAdoption adoption;
    ProgramLoader loader { { configuration, status, gate, libraries, *messageLines, program, hostControls,
                             adoption } };
    BootSequence boot { { configuration, midiMap, status, gate, *libraries.programs, units, programRate,
                          sampleRates, meters, standby, unitSetup, loader } };

    ProgramStore store { { configuration, status, *libraries.programs, program, adopted, programRate,
                           loader } };
    SetupLists setupLists { configuration, status, gate, *libraries.programs };
    StateChunk chunk { { settings, status, gate, *libraries.programs, program, sampleRates, dispatch, loader,
                         boot, store, setupLists } };
    CombinationIndex combinations;
    BatchInterpreter batch { { settings, status, gate, *libraries.programs, program, standby, loader, store,
                               chunk, combinations } };

    KeptValues kept { settings.skinName.isEmpty() };
};
} // namespace vorlan
