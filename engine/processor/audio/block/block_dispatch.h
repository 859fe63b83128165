// The processing route: it gathers the host's samples into blocks, has them run, and returns the result at a
// constant delay.
//
// The input is written ahead of the blocks by the look-ahead, less the program's own pre-delay, and the
// output is read the base latency behind them. That is one DSP block, two with a worker, or nothing with
// ZEROLATENCY. A host's call is cut into pieces where a DSP block ends, so the output is there whenever it is
// read.
#pragma once

#include "engine/processor/audio/block/block_worker.h"
#include "engine/processor/configuration/block_sizes.h"

#include <optional>

namespace vorlan
{
// A part of a host's call that lies within one DSP block.
struct Piece
{
    InputPair input {}, sideChain {}; // the second is null when the host gives none
    OutputPair output {};
    int count = 0;
    TickPeriods periods;
    bool fadeActive = false;
    bool endsCall = false; // only then is there anything to gain from the worker
};

class BlockDispatch
{
public:
    struct Parts
    {
        const ProcessorSettings& settings;
        const BlockSizes& sizes;
        AudioGate& gate;
        ProgramChain& program;
        const ProgramSwitches& switches;
        UnitSet& units;
        ProcessingRings& rings;
        BlockStep& step;
    };

    // Starts the worker, if the configuration asks for one.
    BlockDispatch (CoreRef<CorePool>, const Parts&);

    // ---- For the audio thread, while it holds processingLock.

    int longestPiece() const;

    // Returns how many samples of work it has done itself although there is a worker.
    int dispatchBlocks (const Piece&);

    const Gains& gains() const { return pulled; }

    // ---- Under a pause.

    // Silences the rings, the units and the delay lines. Blocks begin anew, at the same latency.
    void resetBuffers();

    // Builds or frees the side chain's ring, as the request, the settings and the program now ask.
    void updateSideChain();

    // Any thread may read these.
    std::atomic<bool> sideChainRequest { true }, sideChainActive { false };

private:
    bool hasSideChain (const Piece&) const;
    void append (const Piece&);
    Block takeBlock (const Piece&);
    int runBesideWorker (const Block&, bool mayHandOver);

    const CoreRef<CorePool> pool;
    Parts parts;
    Gains pulled;
    int blockStart = 0; // a ring position
    int residue = 0;    // samples that have come in since then
    std::optional<BlockWorker> worker;
};
} // namespace vorlan
