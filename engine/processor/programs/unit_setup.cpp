// Sets the units up for the program's elements.
#include "engine/processor/programs/unit_setup.h"

#include "engine/documents/keywords/constant_texts.h"
#include "engine/processor/audio/block/block_dispatch.h"
#include "engine/program/program_chain.h"
#include "engine/runtime/log/engine_log.h"
#include "engine/runtime/numbers/foreign_numbers.h"
#include "engine/runtime/numbers/integers.h"
#include "engine/runtime/text/text_editing.h"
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
    auto& units = parts.units;
    const auto& program = parts.program;
    units.hybridMode = program.isHybrid();
    units.crossfadeUnitReady = ! units.hybridMode && program.header.smooth >= 0 && program.element (0).active;

    for (int unit = 0; unit <= units.lastUnit(); ++unit)
    {
        auto& player = *units[unit].player;
        player.node = program.element (elementOf (unit)).node;
        player.monoMode = program.header.forceMono;
        player.programLatency = parts.switches.programLatency;
    }
}

int UnitSetup::elementOf (int unit) const
{
    return unit == parts.units.lastUnit() && parts.units.crossfadeUnitReady ? 0 : unit;
}

void UnitSetup::updateUnitCount()
{
    auto& units = parts.units;
    const auto& program = parts.program;
    const auto ownLimit = program.header.hDim;
    const auto elements = ownLimit > 0 ? std::min (ownLimit, program.elementCount()) : program.elementCount();
    units.unitCount = std::int16_t (std::clamp<int> (parts.settings.hDim, 0, elements));

    const auto isSmooth = units.crossfadeUnitReady && units.unitCount > 0 && program.header.smooth >= 0;
    units.crossfadeType =
        isSmooth ? saturatedInteger<std::int16_t> (program.header.smooth) : std::int16_t (-1);

    // Without the crossfade, the first unit plays the first set of kernels.
    if (units.crossfadeUnitReady && ! isSmooth)
        program.element (0).node->selectBufferSet (0);
}

bool UnitSetup::adjustOptimization (std::int16_t level)
{
    auto& units = parts.units;
    engineLog ("optimization adjustment starts", 1, 5);
    parts.settings.oTimed = level;
    units.tearDownAll();

    bool allSetUp = true;
    for (int unit = 0; unit < parts.program.elementCount(); ++unit)
        allSetUp &= setUpUnit (unit, levelFor (unit, level));
    if (units.hybridMode || units.crossfadeUnitReady)
        allSetUp &= setUpUnit (units.lastUnit(), levelFor (units.lastUnit(), level));

    units.updateBlockLengths (parts.switches.gainPad);
    applyUnitLengthSets();
    allSetUp &= units.restartAll();

    engineLog ({ texts::convolutionLabel, intToText (units.subBlockLength) }, 0, 3);
    engineLog ("optimization adjustment ends", 1, 5);
    return allSetUp;
}

// FORCEOT2 and a hybrid's tail need the second length set, which only frequency-domain algorithms play.
int UnitSetup::levelFor (int unit, int requested) const
{
    const auto& units = parts.units;
    const auto& program = parts.program;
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
    return parts.units.setUpUnit (unit, level, parts.program.element (elementOf (unit)).unitSizes());
}

void UnitSetup::applyUnitLengthSets()
{
    for (int unit = 0; unit < parts.program.elementCount(); ++unit)
        parts.program.selectElementVariant (unit, parts.units[unit].player->usesSecondLengthSet() ? 1 : 0);
    if (parts.units.hybridMode)
        parts.program.selectElementVariant (parts.units.lastUnit(), 1);
}

void UnitSetup::setUpAgain (std::int16_t level)
{
    parts.settings.oTimed = level;
    if (! parts.gate.programAdopted)
        return;

    adjustOptimization (level);
    parts.programRate.selectProgramRate (parts.programRate.programRateRequest);
    parts.dispatch.resetBuffers();
}

// Restarts all units, since one that comes back into use would otherwise play its old tail.
void UnitSetup::restartUnits()
{
    if (! parts.gate.programAdopted)
        return;

    updateUnitCount();
    applyUnitLengthSets();
    parts.units.restartAll();
    parts.programRate.selectProgramRate (parts.programRate.programRateRequest);
    parts.dispatch.resetBuffers();
}

double UnitSetup::unitLengthMicros (int unit, int lengthSet) const
{
    const auto& element = parts.program.element (
        parts.units.hybridMode && unit == 0 && lengthSet == 1 ? parts.units.lastUnit() : unit);
    if (! element.active || ! isLengthSet (lengthSet))
        return 0;
    return element.lengths.length[std::size_t (lengthSet)] * 1e6 / parts.sampleRate;
}

bool UnitSetup::unitFlag (int unit, int lengthSet) const
{
    return unit >= 0 && unit <= parts.units.lastUnit() && parts.units[unit].level >= 0
           && isLengthSet (lengthSet) && parts.units[unit].player->usesSecondLengthSet() == (lengthSet == 1);
}

void UnitSetup::installDefaultAlgorithm()
{
    const AudioGate::Pause pause (parts.gate);
    if (! parts.units.isAlgorithmUsable (parts.settings.oFreqd))
        parts.settings.oFreqd = kDefaultAlgorithm;
    parts.units.setDefaultAlgorithm (parts.settings.oFreqd);
}

void UnitSetup::setOptimizationLevel (std::int16_t level)
{
    const AudioGate::DryPause pause (parts.gate);
    setUpAgain (level > 0 ? level : parts.settings.oTimed.load());
}

void UnitSetup::setDefaultAlgorithm (std::int16_t index)
{
    if (! parts.units.isAlgorithmUsable (index))
        return;

    const AudioGate::DryPause pause (parts.gate);
    parts.settings.oFreqd = index;
    parts.units.setDefaultAlgorithm (index);
    setUpAgain (parts.settings.oTimed);
}

void UnitSetup::setUnitLimit (std::int16_t hDim)
{
    const AudioGate::DryPause pause (parts.gate);
    parts.settings.hDim = hDim;
    restartUnits();
}

void UnitSetup::setProgramUnitLimit (std::int16_t hDim)
{
    const AudioGate::DryPause pause (parts.gate);
    parts.program.header.hDim = hDim;
    restartUnits();
}

bool UnitSetup::selectCrossfade (std::int16_t type)
{
    const AudioGate::DryPause pause (parts.gate);
    parts.program.header.smooth = parts.units.hybridMode ? -1 : type;
    if (! parts.units.crossfadeUnitReady)
        return type < 0;

    restartUnits();
    return true;
}

void UnitSetup::setUnitLength (int unit, int lengthSet, double microseconds)
{
    if (unit < 0 || unit >= parts.units.unitCount || ! isLengthSet (lengthSet))
        return;

    const AudioGate::DryPause pause (parts.gate);
    const auto element =
        parts.units.hybridMode && unit == 0 && lengthSet == 1 ? parts.units.lastUnit() : unit;
    if (parts.program.reloadElement (element, lengthSet, toSamples (microseconds)))
        restartUnits();
    else
        parts.dispatch.resetBuffers();
}

void UnitSetup::setUnitFadeOut (int unit, double microseconds)
{
    const AudioGate::Pause pause (parts.gate);
    parts.program.setElementFadeOut (parts.units.hybridMode && unit == 0 ? parts.units.lastUnit() : unit,
                                     toSamples (microseconds));
}

SampledTime UnitSetup::toSamples (double microseconds) const
{
    const std::int32_t rate = parts.sampleRate;
    return { saturatedInteger (microseconds > 0 ? rate * microseconds / 1e6 : microseconds), rate };
}

// The players serve calls of any length alike, so no unit has to be set up again for it.
void UnitSetup::setHostBlockLength (std::int32_t samples)
{
    if (parts.sizes.partitioned || samples <= 0)
        return;

    if (parts.units.hostBlockLength.exchange (samples) != samples && parts.sizes.zeroLatency)
        engineLog ({ "beanhostbuffer *hostdim: ", intToText (samples) }, 0, 3);
}

void UnitSetup::setWorkerThreshold (std::int32_t samples)
{
    if (parts.units.workerThreshold.exchange (samples) == samples || ! parts.sizes.useWorker)
        return;

    const AudioGate::Pause pause (parts.gate);
    parts.units.updateHandOff();
}

void UnitSetup::runDiagnostic()
{
    const AudioGate::DryPause pause (parts.gate);
    engineLog ("diagnostic starts", 0, 3);

    // Without its node, the first unit plays the kernel that it is handed.
    const auto kernelLength =
        nextPowerOfTwo (microsecondsToSamples (parts.sampleRate, parts.settings.lTimed));
    const SampleArray kernel (parts.pool, kernelLength);
    StereoBuffer samples (parts.pool, kLongestBlock), results (parts.pool, kLongestBlock);
    const UnitCall call { asInput (samples.pair()), results.pair(), { kernel.data(), kernel.data() } };
    auto node = std::exchange (parts.units[0].player->node, {});

    std::int16_t winner = 0;
    auto shortest = std::numeric_limits<std::int64_t>::max();
    for (std::int16_t level = kFirstTimedLevel; level <= kLastTimedLevel; ++level)
        if (const auto ticks = timeLevel (level, call, kernelLength); ticks < shortest)
        {
            shortest = ticks;
            winner = level;
        }

    parts.units.tearDownAll();
    parts.units[0].player->node = std::move (node);
    setUpAgain (winner);
    engineLog ("diagnostic ends", 0, 3);
}

std::int64_t UnitSetup::timeLevel (int level, const UnitCall& call, int kernelLength)
{
    engineLog ({ "testing optimization ", intToText (level) }, 0, 3);
    parts.units.setUpUnit (
        0, level, { .firstLength = kernelLength, .secondLength = kernelLength, .workLength = kernelLength });

    auto& player = *parts.units[0].player;
    const auto start = platform::performanceCounter();
    for (int run = 0; run < kTimedBlocks * (parts.sizes.dspBlockLength / player.blockLength()); ++run)
        player.processBlock (call);

    const auto ticks = platform::performanceCounter() - start;
    engineLog ({ "result ", CoreString::constructFromDouble (double (ticks)) }, 0, 3);
    return ticks;
}
} // namespace vorlan
