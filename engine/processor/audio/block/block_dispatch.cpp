// The processing route.
#include "engine/processor/audio/block/block_dispatch.h"

#include "engine/processor/programs/unit_set.h"
#include "engine/program/program_chain.h"

namespace vorlan
{
BlockDispatch::BlockDispatch (CoreRef<CorePool> memoryPool, const Parts& processorParts)
    : pool (std::move (memoryPool)), parts (processorParts)
{
    if (parts.sizes.useWorker)
        worker.emplace (parts.step, parts.gate.workerDone);
}

int BlockDispatch::longestPiece() const
{
    return parts.sizes.dspBlockLength - residue;
}

int BlockDispatch::dispatchBlocks (const Piece& piece)
{
    if (parts.switches.silent)
    {
        for (auto* side : piece.output)
            std::fill_n (side, piece.count, 0.0);
        return 0;
    }

    pulled.pull (parts.program, parts.switches, parts.settings, parts.step.wetFactor());
    const auto readPosition = blockStart + residue - parts.sizes.baseLatency;
    append (piece);

    const auto block = takeBlock (piece);
    if (block.length > 0 && ! worker)
        parts.step.processBlock (block);

    parts.rings.output.read (readPosition, piece.output, piece.count);
    return block.length > 0 && worker ? runBesideWorker (block, piece.endsCall) : 0;
}

bool BlockDispatch::hasSideChain (const Piece& piece) const
{
    return piece.sideChain[0] != nullptr && ! parts.rings.sideChain.isEmpty();
}

void BlockDispatch::append (const Piece& piece)
{
    const auto position = blockStart + residue + parts.switches.lookAheadRoom;
    parts.rings.input.write (position, piece.input, piece.count, pulled.input);
    if (hasSideChain (piece))
        parts.rings.sideChain.write (position, piece.sideChain, piece.count, pulled.input);
    residue += piece.count;
}

Block BlockDispatch::takeBlock (const Piece& piece)
{
    const int grain = parts.sizes.zeroLatency ? 1 : parts.units.granularity.load();
    const Block block { blockStart, residue / grain * grain, piece.periods,
                        pulled,     hasSideChain (piece),    piece.fadeActive };

    residue -= block.length;
    blockStart = parts.rings.input.wrapped (blockStart + block.length);
    return block;
}

int BlockDispatch::runBesideWorker (const Block& block, bool mayHandOver)
{
    // The audio thread waits here, since a render that is faster than real time must not drop the block that
    // the worker still has. Nobody else can hold workerDone, for all other threads take processingLock first.
    parts.gate.workerDone.acquire();
    if (parts.units.workerHandOff && mayHandOver)
    {
        worker->handOver (block);
        return 0;
    }

    parts.step.processBlock (block);
    parts.gate.workerDone.release();
    return block.length;
}

void BlockDispatch::resetBuffers()
{
    for (auto* ring : { &parts.rings.input, &parts.rings.output, &parts.rings.sideChain })
        ring->clear();
    parts.units.clear();
    parts.step.clear();

    pulled = {};
    blockStart = residue = 0;
}

void BlockDispatch::updateSideChain()
{
    const auto& settings = parts.settings;
    if (settings.processChannels >= 1)
        sideChainRequest = settings.processChannels > 3;

    const auto wanted = (sideChainRequest || settings.forceSpeakerQuadro)
                        && (parts.program.anySideChainFollower() || settings.forceQuadroRunning);
    if (wanted != sideChainActive)
        parts.rings.sideChain = wanted ? StereoRing (pool, parts.sizes.workRingLength) : StereoRing();

    sideChainActive = parts.program.header.forceQuadroRunning = wanted;
}
} // namespace vorlan
