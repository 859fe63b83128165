// The player of one processing unit.
#include "engine/convolution/player/convolution_player.h"

#include "engine/runtime/log/engine_log.h"

#include <bit>
#include <new>
#include <utility>

namespace vorlan
{
namespace
{
template <typename Action>
bool findsMemory (Action action)
{
    try
    {
        action();
        return true;
    }
    catch (const CoreAnsx&)
    {
        return false;
    }
    catch (const std::bad_alloc&)
    {
        return false;
    }
}

int blockLengthFor (int dspBlockLength, const UnitSettings& settings)
{
    const auto length = std::min (dspBlockLength, kLongestBlock);
    return settings.partitioned && settings.hostBlock > 0 ? std::min (length, settings.hostBlock) : length;
}

void deliver (OutputMode mode, const double* result, double* output, int count)
{
    if (mode == OutputMode::write)
        std::copy_n (result, count, output);
    else
        std::transform (result, result + count, output, output, std::plus());
}
} // namespace

ConvolutionPlayer::ConvolutionPlayer (CoreRef<CorePool> pool, CoreString name, CoreRef<SyncBusBank> bank,
                                      CoreRef<UnitBuffer> buffer, bridges::InstructionSet instructionSet)
    : setup { .pool = std::move (pool), .instructionSet = instructionSet }, playerName (std::move (name)),
      syncBank (std::move (bank)), unitBuffer (std::move (buffer))
{
}

int ConvolutionPlayer::selectAlgorithm (int level, const UnitSizes& newSizes, const UnitSettings& settings)
{
    algorithm = resolveLevel (level);
    secondLengthSet = AlgorithmTable::entry (algorithm).marked;

    if (newSizes.dspBlockLength > 0)
        samplesPerBlock = blockLengthFor (newSizes.dspBlockLength, settings);

    if (newSizes.block <= 0)
        return -1;

    close();
    sizes = newSizes;
    installed = algorithm == AlgorithmTable::kNotLoaded ? Installed::silence : Installed::convolver;
    setup.blockLength = int (std::bit_floor (unsigned (std::max (samplesPerBlock, kShortestBlock))));
    return samplesPerBlock;
}

int ConvolutionPlayer::resolveLevel (int level) const
{
    if (level <= 0 || level >= AlgorithmTable::kSize)
        return AlgorithmTable::kFallback;
    if (AlgorithmTable::isAvailable (level))
        return level;
    return AlgorithmTable::isAvailable (defaultIndex) ? defaultIndex : AlgorithmTable::kFallback;
}

bool ConvolutionPlayer::prepare()
{
    engineLog ({ "player ", playerName, " ", algorithmName() }, 0, 5);
    return findsMemory (
        [this]
        {
            for (auto& buffer : sampleBuffers)
                buffer = SampleArray (setup.pool, kLongestBlock);

            // A unit without a node plays without a reinitAlgorithm, which would make its convolver.
            if (! node.isSet())
                makeConvolver();
        });
}

bool ConvolutionPlayer::reinitAlgorithm()
{
    initialised = true;
    if (! findsMemory ([this] { makeConvolver(); }))
        return false;

    // The kernels are taken at once: while a program's sources rest, no tick will offer them again.
    if (busKernels)
    {
        if (busKernels->update (programLatency, playedLength(), SyncBusBank::WhenBusy::wait))
            convolver->setKernels (busKernels->kernels(), busKernels->length());
    }
    else if (convolver && node.isSet())
    {
        if (const auto& latest = node->sets[std::size_t (node->currentSet)]; latest.isMixed)
            convolver->setKernels (asInput (latest.kernels), node->currentLength);
    }
    return true;
}

int ConvolutionPlayer::lengthWithoutNode() const
{
    return secondLengthSet ? sizes.secondLength : sizes.firstLength;
}

void ConvolutionPlayer::makeConvolver()
{
    close();
    const auto capacity = node.isSet() ? node->workLength : lengthWithoutNode();
    if (installed != Installed::convolver || capacity <= 0)
        return;

    convolver.emplace (setup, monoMode ? 1 : 2, capacity, unitBuffer);
    if (sizes.syncBegin >= 0)
        busKernels.emplace (setup.pool, syncBank, SyncRange { sizes.syncBegin, sizes.syncEnd }, capacity);
}

void ConvolutionPlayer::close()
{
    convolver.reset();
    busKernels.reset();
    takenWriteCount.reset();
    takenKernels = {};
    smoothWeights = {};
}

void ConvolutionPlayer::free()
{
    if (std::exchange (initialised, false))
        close();
}

void ConvolutionPlayer::clear()
{
    for (auto& buffer : sampleBuffers)
        buffer.zero();
    if (convolver)
        convolver->zeroSignal();
}

void ConvolutionPlayer::uninstall()
{
    close();
    installed = Installed::nothing;
    secondLengthSet = false;
}

void ConvolutionPlayer::freeBuffers()
{
    sampleBuffers = {};
}

void ConvolutionPlayer::processBlock (const UnitCall& call, OutputMode mode)
{
    play (mode, call, call.input);
}

void ConvolutionPlayer::processChainStep (bool first, const UnitCall& call, OutputPair chain)
{
    stepChain (first, call, chain);
    play (first ? OutputMode::write : OutputMode::add, call, asInput (chain));
}

void ConvolutionPlayer::processBlockCrossfade (OutputMode mode, const UnitCall& call,
                                               const SmoothTables& tables)
{
    const auto own = mode == OutputMode::write ? tables.previous : tables.current;
    const auto other = mode == OutputMode::write ? tables.current : tables.previous;
    if (own.empty() || other.empty() || ! canPlay (call))
    {
        play (mode, call, call.input);
        return;
    }

    // The swap comes first: it makes room for the kernels that this flip has mixed.
    if (smoothWeights.follow (own, other, tables.snapshot))
        convolver->swapIfReady();
    takeKernels (call, Handover::onRequest);
    playThroughBuffers (mode, call, call.input, &smoothWeights);
}

void ConvolutionPlayer::processBlockPartitioned (OutputMode mode, const UnitCall& call,
                                                 const SmoothTables& tables, OutputPair chain)
{
    if (mode == OutputMode::write)
        stepChain (true, call, chain);
    processBlockCrossfade (mode, call, tables);
}

void ConvolutionPlayer::stepChain (bool first, const UnitCall& call, OutputPair chain) const
{
    if (installed == Installed::nothing)
        return;

    for (std::size_t side = 0; side < chain.size(); ++side)
    {
        const auto input = std::span (call.input[side], std::size_t (countOf (call)));
        if (first)
            std::ranges::copy (input, chain[side]);
        else
            std::transform (input.begin(), input.end(), chain[side], chain[side], std::multiplies());
    }
}

bool ConvolutionPlayer::canPlay (const UnitCall& call) const
{
    const auto hasKernels =
        sizes.syncBegin >= 0 ? busKernels.has_value() : node.isSet() || call.kernels[0] != nullptr;
    return convolver && sampleBuffers.back().size() > 0 && hasKernels;
}

void ConvolutionPlayer::takeKernels (const UnitCall& call, Handover handover)
{
    // A change under way follows the new handover too. When SMOOTH is switched off, no flip comes to end it.
    convolver->setHandover (handover);
    if (convolver->isChanging())
        return;

    if (busKernels)
    {
        if (busKernels->update (programLatency, playedLength(), SyncBusBank::WhenBusy::giveUp))
            convolver->offerKernels (busKernels->kernels(), busKernels->length(), countOf (call));
        return;
    }

    if (! node.isSet())
    {
        if (std::exchange (takenKernels, call.kernels) != call.kernels)
            convolver->offerKernels (call.kernels, lengthWithoutNode(), countOf (call));
        return;
    }

    const auto playsSecondSet = call.kernels[0] != nullptr && call.kernels[0] == node->sets[1].kernels[0];
    auto& set = node->sets[playsSecondSet ? 1 : 0];
    if (! set.dirty)
        return;

    // The tick marks a set as dirty even when nothing has changed, so the write count decides.
    set.dirty = false;
    if (set.isMixed && std::exchange (takenWriteCount, node->writeCount) != node->writeCount)
        convolver->offerKernels (asInput (set.kernels), node->currentLength, countOf (call));
}

void ConvolutionPlayer::play (OutputMode mode, const UnitCall& call, const InputPair& signal)
{
    if (! canPlay (call))
    {
        if (mode == OutputMode::write)
            for (auto* side : call.output)
                std::fill_n (side, countOf (call), 0.0);
        return;
    }

    takeKernels (call, Handover::fade);
    if (mode == OutputMode::write)
        convolver->process (signal, call.output, countOf (call));
    else
        playThroughBuffers (mode, call, signal, nullptr);
}

void ConvolutionPlayer::playThroughBuffers (OutputMode mode, const UnitCall& call, InputPair signal,
                                            SmoothWeights* weighting)
{
    const OutputPair results { sampleBuffers[0].data(), sampleBuffers[1].data() };
    for (int done = 0, length = 0; done < countOf (call); done += length)
    {
        length = std::min (countOf (call) - done, convolver->samplesLeftInBlock());
        convolver->process (advanced (signal, done), results, length);
        if (weighting != nullptr)
            weighting->apply (results, length);

        for (std::size_t side = 0; side < results.size(); ++side)
            deliver (mode, results[side], call.output[side] + done, length);
    }
}
} // namespace vorlan
