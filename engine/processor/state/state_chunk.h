// A processor's state as a host keeps it. There are three forms:
//
//   the program   SETUP { SELECTEDPROGRAM, PATCH, PROGRAM { ... } }
//   lazy          SETUP { ORIGINALFILENAME, SELECTEDPROGRAM, PROGRAMLAZY { MIX1 ..., FORCERATE }, PATCH }
//   "NOCHUNK"     nothing to recall; setting it does the reload that a setup list has asked for
#pragma once

#include "engine/processor/programs/boot_sequence.h"
#include "engine/processor/state/program_store.h"
#include "engine/processor/state/setup_lists.h"

namespace vorlan
{
// The calls take their locks themselves. The chunk lock comes before bootLock.
class StateChunk
{
public:
    static constexpr std::size_t kLargestChunk = 4 << 20;

    struct Parts
    {
        ProcessorSettings& settings;
        ProcessorStatus& status;
        AudioGate& gate;
        ProgramLibrary& library;
        ProgramChain& program;
        SampleRateControl& sampleRates;
        BlockDispatch& dispatch;
        ProgramLoader& loader;
        BootSequence& boot;
        ProgramStore& store;
        SetupLists& setupLists;
    };

    explicit StateChunk (const Parts& processorParts) : parts (processorParts) {}

    // It leaves the audio alone.
    CoreString getChunk (bool lazy);

    // A chunk that is too large, unreadable or without SETUP changes nothing. A delayed one is only kept. Any
    // other completes a pending boot.
    void setChunk (std::string_view bytes, bool delayed);

    // These set the delayed chunk, and the one that getChunk has last returned. Each can be set only once.
    void applyDelayedChunk() { setChunk (delayedChunk.take(), false); }
    void applyLastChunk() { setChunk (lastChunk.take(), false); }

    // Loads the current location's variant for the rate in force, with the parameters as they are.
    void reloadForRate();

    // When a reload for a new rate is pending, keeps the present state for it. The next setChunk then does
    // the reload, and sets this state instead of its own chunk.
    void takeRateSnapshot();

    // Any thread reads and writes these.
    std::atomic<bool> inProgress { false };
    std::atomic<bool> rateReloadPending { false };
    std::atomic<bool> recordsSelection { true }; // a lazy chunk names its location
    std::atomic<std::int32_t> chunkMode { 3 };   // with 4 and 6 its file too

private:
    CoreString takeChunk (bool lazy, bool withSetupLists);
    CoreString lazyChunk (bool withSetupLists);
    CoreNode::Owned lazyValues() const;
    void addSetupLists (CoreNode& setup, std::int32_t location) const;
    CoreString programChunk();

    void apply (CoreString text);
    void reloadAfterSetupList();
    void reloadListedLocation();
    ImportResult import (std::string_view text);
    bool isPlaying (std::int32_t location) const;
    void recallLazy (std::string_view text, std::int32_t location);
    void updateStretch();
    void recallProgram (std::int32_t location);

    Parts parts;
    CoreLock chunkLock;
    Guarded<CoreString> lastChunk, delayedChunk, rateSnapshot;
};
} // namespace vorlan
