// Runs the long jobs on a processor's library and program, a step per call, so that a panel can show how they
// go.
//
// The caller writes the arguments and the first step's name, NEXTSTEP, into the store, and calls until the
// batch is over. The processor is in standby from the first step to the end.
#pragma once

#include "engine/processor/state/combination_index.h"
#include "engine/processor/state/state_chunk.h"
#include "engine/processor/state/value_store.h"

namespace vorlan
{
// Any thread but the audio thread may call it. The steps take their locks themselves.
class BatchInterpreter
{
public:
    struct Parts
    {
        const ProcessorSettings& settings;
        ProcessorStatus& status;
        AudioGate& gate;
        ProgramLibrary& library;
        ProgramChain& program;
        StandbySwitch& standby;
        ProgramLoader& loader;
        ProgramStore& programStore;
        StateChunk& chunk;
        const CombinationIndex& combinations;
    };

    explicit BatchInterpreter (const Parts& processorParts) : parts (processorParts) {}

    // True when NEXTSTEP names no step, which ends the batch. A step that fails is logged, and is the last.
    bool runBatch();

    // What the last step has to show.
    CoreString message() const { return shownMessage.get(); }

    XmlValueStore store;

    // While this is false, a processor on MIDI channel 42 skips READPROGRAM.
    std::atomic<bool> controllerAttached { false };

private:
    struct Step;
    static const Step* findStep (std::string_view name);
    void run (const Step&);

    // The steps' actions.
    void keepProgram();
    void keepProgramAndValues();
    void keepProgramAndGains();
    void keepProgramAndClearBank();
    void readList();
    void saveBank();

    void selectFromCurrent();
    void selectFromNewProgram();
    void reloadFromNewProgram();
    void selectChoice();
    void selectChoiceWithValues();
    void selectChoiceWithGains();
    void selectNext();
    void selectNextWithValues();

    void deleteLocation();
    void deleteOldLocation();
    void moveLocation();

    void writeProgram();
    void saveVersion();
    void changeHybrid();
    void changeMono();

    void waitForTest();
    void reloadForRate();
    void applyDelayedChunk();

    bool isMeantForThisProcessor() const;
    bool hasOwnProgram() const { return ! parts.loader.loads.requestedProgramMissing; }
    std::int32_t number (std::string_view key) const { return store.get (key).toInt(); }
    std::int32_t newProgramLocation() const;
    void select (std::int32_t location, LoadOptions = {});
    void selectChosenLocation (LoadOptions);
    CoreString messageOf (const Step&) const;

    Parts parts;
    CoreLock stepLock; // before the chunk lock
    Guarded<CoreString> shownMessage;
};
} // namespace vorlan
