// Sets the units up for the program's elements.
#include "engine/processor/programs/unit_setup.h"

#include "engine/documents/keywords/constant_texts.h"
#include "engine/processor/audio/block/block_dispatch.h"
#include "engine/program/program_chain.h"
#include "engine/runtime/log/engine_log.h"
#include "engine/runtime/numbers/integers.h"
#include "engine/runtime/text/text_editing.h"
#include "engine/stages/controls/foreign_numbers.h"
#include "engine/stages/vectors/vector_node.h"

namespace vorlan
{
namespace
{
constexpr std::int16_t kDefaultAlgorithm = 20;

// The diagnostic compares the time-domain algorithms, over this many DSP blocks each.
constexpr int kFirstTimedLevel = 1, kLastTimedLevel = 5, kTimedBlocks = 20;

bool isLengthSet (int lengthSet)
{
    return lengthSet == 0 || lengthSet == 1;
}
} // namespace

void UnitSetup::wireUnits()
{
    units.hybridMode = program.isHybrid();
    units.crossfadeUnitReady = ! units.hybridMode && program.header.smooth >= 0 && program.element (0).active;

    for (int unit = 0; unit <= units.lastUnit(); ++unit)
    {
        auto& player = *units[unit].player;
        player.node = program.element (elementOf (unit)).node;
        player.monoMode = program.header.forceMono;
        player.programLatency = switches.programLatency;
    }
}

int UnitSetup::elementOf (int unit) const
{
    return unit == units.lastUnit() && units.crossfadeUnitReady ? 0 : unit;
}

void UnitSetup::updateUnitCount()
{
    const auto ownLimit = program.header.hDim;
    const auto elements = ownLimit > 0 ? std::min (ownLimit, program.elementCount()) : program.elementCount();
    units.unitCount = std::int16_t (std::clamp<int> (settings.hDim, 0, elements));

    const auto isSmooth = units.crossfadeUnitReady && units.unitCount > 0 && program.header.smooth >= 0;
    units.crossfadeType =
        isSmooth ? saturatedInteger<std::int16_t> (program.header.smooth) : std::int16_t (-1);

    // Left to itself, the first unit plays the first set.
    if (units.crossfadeUnitReady && ! isSmooth)
        program.element (0).node->selectBufferSet (0);
}

bool UnitSetup::adjustOptimization (std::int16_t level)
{
    engineLog ("optimization adjustment starts", 1, 5);
    settings.oTimed = level;
    units.tearDownAll();

    bool allSetUp = true;
    for (int unit = 0; unit < program.elementCount(); ++unit)
        allSetUp &= setUpUnit (unit, levelFor (unit, level));
    if (units.hybridMode || units.crossfadeUnitReady)
        allSetUp &= setUpUnit (units.lastUnit(), levelFor (units.lastUnit(), level));

    units.updateBlockLengths (switches.gainPad);
    applyUnitLengthSets();
    allSetUp &= units.restartAll();

    engineLog ({ texts::convolutionLabel, intToText (units.subBlockLength) }, 0, 3);
    engineLog ("optimization adjustment ends", 1, 5);
    return allSetUp;
}

// FORCEOT2 and a hybrid's tail ask for the second length set, and so for a marked algorithm.
int UnitSetup::levelFor (int unit, int requested) const
{
    const auto index = elementOf (unit);
    const auto& element = program.element (index);
    if (! element.active)
        return AlgorithmTable::kNotLoaded;

    const auto isHead = units.hybridMode && index == 0,
               isTail = units.hybridMode && index == units.lastUnit();
    const auto needsMark = isTail || (! isHead && (element.forceOt2 || program.header.forceOt2));
    return needsMark && ! units.isAlgorithmUsable (requested) ? units[unit].player->defaultIndex : requested;
}

bool UnitSetup::setUpUnit (int unit, int level)
{
    auto unitSizes = program.element (elementOf (unit)).unitSizes();
    if (unit == units.lastUnit())
        unitSizes.syncBegin = unitSizes.syncEnd = -1;
    return units.setUpUnit (unit, level, unitSizes);
}

void UnitSetup::applyUnitLengthSets()
{
    for (int unit = 0; unit < program.elementCount(); ++unit)
        program.selectElementVariant (unit, units[unit].player->usesSecondLengthSet() ? 1 : 0);
    if (units.hybridMode)
        program.selectElementVariant (units.lastUnit(), 1);
}

void UnitSetup::setUpAgain (std::int16_t level)
{
    settings.oTimed = level;
    if (! gate.programAdopted)
        return;

    adjustOptimization (level);
    programRate.selectProgramRate (programRate.programRateRequest);
    dispatch.resetBuffers();
}

// A unit that comes back into use would replay the tail that it had when it was left out.
void UnitSetup::restartUnits()
{
    if (! gate.programAdopted)
        return;

    updateUnitCount();
    applyUnitLengthSets();
    units.restartAll();
    programRate.selectProgramRate (programRate.programRateRequest);
    dispatch.resetBuffers();
}

double UnitSetup::unitLengthMicros (int unit, int lengthSet) const
{
    const auto& element =
        program.element (units.hybridMode && unit == 0 && lengthSet == 1 ? units.lastUnit() : unit);
    if (! element.active || ! isLengthSet (lengthSet))
        return 0;
    return element.lengths.length[std::size_t (lengthSet)] * 1e6 / sampleRate;
}

bool UnitSetup::unitFlag (int unit, int lengthSet) const
{
    return unit >= 0 && unit <= units.lastUnit() && units[unit].level >= 0 && isLengthSet (lengthSet)
           && units[unit].player->usesSecondLengthSet() == (lengthSet == 1);
}

void UnitSetup::installDefaultAlgorithm()
{
    const AudioGate::Pause pause (gate);
    if (! units.isAlgorithmUsable (settings.oFreqd))
        settings.oFreqd = kDefaultAlgorithm;
    units.setDefaultAlgorithm (settings.oFreqd);
}

void UnitSetup::setOptimizationLevel (std::int16_t level)
{
    const AudioGate::DryPause pause (gate);
    setUpAgain (level > 0 ? level : settings.oTimed.load());
}

void UnitSetup::setDefaultAlgorithm (std::int16_t index)
{
    if (! units.isAlgorithmUsable (index))
        return;

    const AudioGate::DryPause pause (gate);
    settings.oFreqd = index;
    units.setDefaultAlgorithm (index);
    setUpAgain (settings.oTimed);
}

void UnitSetup::setUnitLimit (std::int16_t hDim)
{
    const AudioGate::DryPause pause (gate);
    settings.hDim = hDim;
    restartUnits();
}

void UnitSetup::setProgramUnitLimit (std::int16_t hDim)
{
    const AudioGate::DryPause pause (gate);
    program.header.hDim = hDim;
    restartUnits();
}

bool UnitSetup::selectCrossfade (std::int16_t type)
{
    const AudioGate::DryPause pause (gate);
    if (! units.crossfadeUnitReady)
    {
        if (type >= 0)
            program.header.smooth = units.hybridMode ? -1 : type;
        return type < 0;
    }

    program.header.smooth = type;
    restartUnits();
    return true;
}

void UnitSetup::setUnitLength (int unit, int lengthSet, double microseconds)
{
    if (unit < 0 || unit >= units.unitCount || ! isLengthSet (lengthSet))
        return;

    const AudioGate::DryPause pause (gate);
    const auto element = units.hybridMode && unit == 0 && lengthSet == 1 ? units.lastUnit() : unit;
    if (program.reloadElement (element, lengthSet, toSamples (microseconds)))
        restartUnits();
    else
        dispatch.resetBuffers();
}

void UnitSetup::setUnitFadeOut (int unit, double microseconds)
{
    const AudioGate::Pause pause (gate);
    program.setElementFadeOut (units.hybridMode && unit == 0 ? units.lastUnit() : unit,
                               toSamples (microseconds));
}

SampledTime UnitSetup::toSamples (double microseconds) const
{
    const std::int32_t rate = sampleRate;
    return { saturatedInteger (microseconds > 0 ? rate * microseconds / 1e6 : microseconds), rate };
}

// The players serve calls of any length alike, so no unit has to be set up again for it.
void UnitSetup::setHostBlockLength (std::int32_t samples)
{
    if (sizes.partitioned || samples <= 0)
        return;

    if (units.hostBlockLength.exchange (samples) != samples && sizes.zeroLatency)
        engineLog ({ "beanhostbuffer *hostdim: ", intToText (samples) }, 0, 3);
}

void UnitSetup::setWorkerThreshold (std::int32_t samples)
{
    if (units.workerThreshold.exchange (samples) == samples || ! sizes.useWorker)
        return;

    const AudioGate::Pause pause (gate);
    units.updateHandOff();
}

void UnitSetup::runDiagnostic()
{
    const AudioGate::DryPause pause (gate);
    engineLog ("diagnostic starts", 0, 3);

    // Without its node, the first unit plays the kernel that it is handed.
    const auto kernelLength = nextPowerOfTwo (microsecondsToSamples (sampleRate, settings.lTimed));
    const SampleArray kernel (pool, kernelLength);
    StereoBuffer samples (pool, kLongestBlock), results (pool, kLongestBlock);
    const UnitCall call { asInput (samples.pair()), results.pair(), { kernel.data(), kernel.data() } };
    auto node = std::exchange (units[0].player->node, {});

    std::int16_t winner = 0;
    auto shortest = std::numeric_limits<std::int64_t>::max();
    for (std::int16_t level = kFirstTimedLevel; level <= kLastTimedLevel; ++level)
        if (const auto ticks = timeLevel (level, call, kernelLength); ticks < shortest)
        {
            shortest = ticks;
            winner = level;
        }

    units.tearDownAll();
    units[0].player->node = std::move (node);
    setUpAgain (winner);
    engineLog ("diagnostic ends", 0, 3);
}

std::int64_t UnitSetup::timeLevel (int level, const UnitCall& call, int kernelLength)
{
    engineLog ({ "testing optimization ", intToText (level) }, 0, 3);
    units.setUpUnit (
        0, level, { .firstLength = kernelLength, .secondLength = kernelLength, .workLength = kernelLength });

    auto& player = *units[0].player;
    const auto start = platform::performanceCounter();
    for (int run = 0; run < kTimedBlocks * (sizes.dspBlockLength / player.blockLength()); ++run)
        player.processBlock (call);

    const auto ticks = platform::performanceCounter() - start;
    engineLog ({ "result ", CoreString::constructFromDouble (double (ticks)) }, 0, 3);
    return ticks;
}
} // namespace vorlan
