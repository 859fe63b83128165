// The processing units.
#include "engine/processor/programs/unit_set.h"

#include "engine/documents/keywords/keywords.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
UnitSet::UnitSet (const CoreRef<CorePool>& pool, const ProcessorSettings& processorSettings,
                  const BlockSizes& blockSizes, const CoreRef<SyncBusBank>& syncBusBank)
    : subBlockLength (blockSizes.dspBlockLength), granularity (blockSizes.dspBlockLength),
      hostBlockLength (blockSizes.hostBlockLength), workerThreshold (processorSettings.threadsMinDim.load()),
      settings (processorSettings), sizes (blockSizes), slots (std::size_t (settings.hDimMax) + 1)
{
    for (int unit = 0; unit <= lastUnit(); ++unit)
    {
        auto& slot = (*this)[unit];
        slot.buffer = CoreRef<UnitBuffer>::make (pool);
        slot.buffer->setCrossfade (settings.convXFade, settings.convXFadeSmooth);
        slot.player = std::make_unique<ConvolutionPlayer> (
            pool, CoreString::concat (keyword::h, intToText (unit + 1)), syncBusBank, slot.buffer);
    }
}

bool UnitSet::isAlgorithmUsable (int index)
{
    const auto& entry = AlgorithmTable::entry (index);
    return entry.available && entry.marked;
}

void UnitSet::setDefaultAlgorithm (std::int16_t index)
{
    for (auto& slot : slots)
    {
        slot.player->defaultIndex = index;
        if (slot.level < 0)
            slot.player->selectAlgorithm (index, { .dspBlockLength = sizes.dspBlockLength });
    }
}

bool UnitSet::setUpUnit (int unit, int level, UnitSizes unitSizes)
{
    unitSizes.dspBlockLength = sizes.dspBlockLength;
    unitSizes.block = kLongestBlock;

    auto& slot = (*this)[unit];
    slot.player->free();
    slot.player->selectAlgorithm (level, unitSizes, { hostBlockLength, sizes.partitioned });
    slot.level = std::int16_t (slot.player->currentIndex());
    return slot.player->prepare();
}

bool UnitSet::restartAll()
{
    bool allStarted = true;
    for (auto& slot : slots)
        if (slot.level >= 0)
            allStarted &= slot.player->reinitAlgorithm();
    return allStarted;
}

void UnitSet::tearDownAll()
{
    for (auto& slot : slots)
    {
        slot.player->free();
        slot.player->uninstall();
        slot.player->freeBuffers();
        slot.level = -1;
    }
}

void UnitSet::dropNodes()
{
    tearDownAll();
    for (auto& slot : slots)
        slot.player->node.reset();

    crossfadeType = -1;
    crossfadeUnitReady = false;
}

void UnitSet::updateBlockLengths (bool gainPadProgram)
{
    int longest = 0;
    for (const auto& slot : slots)
        if (slot.level >= 0)
            longest = std::max (longest, slot.player->blockLength());

    subBlockLength = gainPadProgram ? 1
                     : longest > 0  ? longest
                                    : std::min (sizes.dspBlockLength, kLongestBlock);
    updateHandOff();
}

void UnitSet::updateHandOff()
{
    const std::int32_t threshold =
        settings.autoThread ? workerThreshold.load() : settings.threadsMinDim.load();
    workerHandOff = sizes.useWorker && subBlockLength > threshold;
    granularity = workerHandOff ? sizes.dspBlockLength : subBlockLength.load();
}

void UnitSet::setSampleRate (std::int32_t hertz)
{
    for (auto& slot : slots)
        if (slot.buffer->sampleRate() != hertz)
            slot.buffer->setSampleRate (hertz);
}

void UnitSet::clear()
{
    for (auto& slot : slots)
        slot.player->clear();
}

void UnitSet::convolve (InputPair input, OutputPair output, int count, OutputPair chain,
                        const SmoothTables& tables)
{
    const UnitCall call { .input = input, .output = output, .count = count };
    const int playing = unitCount;
    if (playing == 0)
    {
        for (auto* side : output)
            std::fill_n (side, count, 0.0);
        return;
    }

    if (crossfadeType >= 0)
        convolveSmoothly (call, chain, tables);
    else if (playing == 1)
        player (0).processBlock (call);
    else
        player (0).processChainStep (true, call, chain);

    for (int unit = 1; unit < playing; ++unit)
        player (unit).processChainStep (false, call, chain);
    if (hybridMode)
        player (lastUnit()).processBlock (call, OutputMode::add);
}

// The first unit plays the first set of kernels, the last one the second.
void UnitSet::convolveSmoothly (const UnitCall& call, OutputPair chain, const SmoothTables& tables)
{
    player (0).processBlockPartitioned (OutputMode::write, call, tables, chain);

    auto second = call;
    second.kernels = asInput (player (lastUnit()).node->sets[1].kernels);
    player (lastUnit()).processBlockCrossfade (OutputMode::add, second, tables);
}
} // namespace vorlan
