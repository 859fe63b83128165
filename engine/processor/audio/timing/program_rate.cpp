// How often a program ticks.
#include "engine/processor/audio/timing/program_rate.h"

#include "engine/processor/programs/unit_set.h"
#include "engine/runtime/log/engine_log.h"
#include "engine/runtime/numbers/curves.h"
#include "engine/runtime/numbers/foreign_numbers.h"
#include "engine/runtime/numbers/integers.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
namespace
{
constexpr std::int16_t kExportQuality = 4;

// In samples: a multiple of every sub-block length, and small enough for countdowns in 32 bits.
constexpr std::int32_t kLongestPeriod = 1 << 30;

// In samples. The players stretch the crossfade table over the whole tick, so longer ticks need no longer
// table.
constexpr std::int32_t kLongestCrossfade = 1 << 16;

std::int32_t periodOf (std::int32_t microseconds, std::int32_t hertz)
{
    return std::min (microsecondsToSamples (hertz, microseconds), kLongestPeriod);
}
} // namespace

ProgramRate::ProgramRate (CoreRef<CorePool> memoryPool, const ProcessorSettings& processorSettings,
                          UnitSet& unitSet, const std::atomic<std::int32_t>& processorRate)
    : programRateSetting (processorSettings.programRate.load()),
      programRateRequest (processorSettings.programRate.load()), pool (std::move (memoryPool)),
      settings (processorSettings), units (unitSet), sampleRate (processorRate)
{
}

void ProgramRate::selectProgramRate (std::int32_t microseconds)
{
    selectProgramRate (microseconds, sampleRate);
}

void ProgramRate::selectProgramRate (std::int32_t microseconds, std::int32_t hertz)
{
    // With SMOOTH every tick flips the kernel sets, and the players follow one flip in a sub-block.
    const std::int32_t subBlock = units.subBlockLength;
    const auto shortest = units.crossfadeType >= 0 ? subBlock : 1;
    const auto rounded = [&] (std::int32_t samples)
    { return samples > 0 ? (samples + subBlock - 1) / subBlock * subBlock : shortest; };

    const auto slow = rounded (periodOf (microseconds, hertz));
    const auto quick = rounded (slow / maxInt (settings.exportAudioQuality, 1));
    allocateCrossfade (slow);
    units.setSampleRate (hertz);

    slowPeriods = periodsOf (slow, hertz);
    fastPeriods = periodsOf (quick, hertz);
    programRateRequest = microseconds;
    programRateSetting = subBlock > 1 ? saturatedInteger (slow * 1e6 / hertz) : microseconds;
    ++selectionCount;

    engineLog ({ "slow PROG RATE ", intToText (slow) }, 0, 2);
    engineLog ({ "fast PROG RATE ", intToText (quick) }, 0, 2);
}

TickPeriods ProgramRate::periodsOf (std::int32_t tick, std::int32_t hertz) const
{
    return { tick, std::max (tick, periodOf (settings.processRate, hertz)),
             settings.mixRate > 0 ? periodOf (settings.mixRate, hertz) : -1 };
}

void ProgramRate::allocateCrossfade (std::int32_t tick)
{
    if (units.crossfadeType < 0)
        return;

    const auto points = std::min (tick, kLongestCrossfade) + 1;
    SampleArray falling (pool, points), rising (pool, points);
    makeFadeCurve (falling.all(), units.crossfadeType);
    std::ranges::copy (falling.all(), rising.data());
    invertCurve (rising.all());

    crossfadeFalling = std::move (falling);
    crossfadeRising = std::move (rising);
}

TickPeriods ProgramRate::periodsFor (std::int16_t qualityCode)
{
    fast = settings.fixedQuality || qualityCode == kExportQuality;

    auto periods = currentPeriods();
    periods.isOffline = qualityCode == kExportQuality;
    if (std::exchange (intervalInUse, periods.tick) != periods.tick)
        notedInterval = periods.tick;
    return periods;
}

void ProgramRate::logNotedInterval()
{
    if (const auto interval = notedInterval.exchange (0); interval != 0)
        engineLog ({ "actual PROG RATE ", intToText (interval) }, 0, 2);
}

SmoothTables ProgramRate::smoothTables (int currentSet, std::int32_t samplesToNextFlip) const
{
    // The first table weights the unit with the second set of kernels, which fades in while that set is the
    // current one.
    if (currentSet == 0)
        return { crossfadeFalling.all(), crossfadeRising.all(), samplesToNextFlip };
    return { crossfadeRising.all(), crossfadeFalling.all(), samplesToNextFlip };
}
} // namespace vorlan
