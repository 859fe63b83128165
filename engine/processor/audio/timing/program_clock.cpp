// Ticks a program's modulators.
#include "engine/processor/audio/timing/program_clock.h"

#include "engine/processor/programs/unit_set.h"
#include "engine/program/program_chain.h"
#include "engine/stages/followers/evf_modulator.h"
#include "engine/stages/modulators/prm_modulator.h"
#include "engine/stages/vectors/vector_node.h"

namespace vorlan
{
namespace
{
// The limit for one call of advanceModulation, whose number of samples may come from a peer on the network.
// The blocks of real hosts stay below it.
constexpr int kMostTicks = 8192;
} // namespace

ProgramClock::ProgramClock (const ProcessorSettings& processorSettings, ProcessorStatus& processorStatus,
                            AudioGate& audioGate, ProgramChain& chain, const UnitSet& unitSet,
                            const ProgramRate& tickRate)
    : settings (processorSettings), status (processorStatus), gate (audioGate), program (chain),
      units (unitSet), programRate (tickRate)
{
}

double ProgramClock::requestFollowerLevel (int follower)
{
    if (follower < 0 || follower >= kFollowers)
        return 0;

    followersRequested |= 1u << follower;
    return followerLevels[std::size_t (follower)];
}

void ProgramClock::advanceModulation (std::int32_t samples)
{
    if (samples <= 0 || ! gate.processingLock.tryAcquire())
        return;

    if (! gate.wantsDry() && gate.workerDone.tryAcquire())
    {
        followPeriods (programRate.currentPeriods());

        auto left = std::int64_t (untilTick) - samples;
        for (int ticks = 0; left <= 0 && ticks < kMostTicks; ++ticks, left += periods.tick)
            program.tickModulators (true, periods.tick, 0, status.tempo, false, false);

        untilTick = std::int32_t (std::max<std::int64_t> (left, 0));
        gate.workerDone.release();
    }
    gate.processingLock.release();
}

void ProgramClock::refreshUserParameters()
{
    if (status.booting)
        return;

    if (audioHasRun.exchange (false))
    {
        const AudioGate::ProgramHold hold (gate);
        evaluateUserParameters();
    }
    else
    {
        const AudioGate::Pause pause (gate);
        program.tickModulators (false, 0, 0, settings.bpmDefault, false, false);
        evaluateUserParameters();
    }
    status.refreshPending = true;
}

void ProgramClock::evaluateUserParameters()
{
    for (const auto& parameter : program.components().prms)
        parameter->evaluate();
}

void ProgramClock::beginBlock (const TickPeriods& blockPeriods, double lastOutput)
{
    followPeriods (blockPeriods);
    serveRequests (lastOutput);
}

void ProgramClock::followPeriods (const TickPeriods& newPeriods)
{
    // Without SMOOTH, the current period keeps its old length.
    const auto smoothPeriodChanged = newPeriods.tick != periods.tick && units.crossfadeType >= 0;
    if (std::exchange (selectionSeen, programRate.selections()) != programRate.selections()
        || smoothPeriodChanged)
        untilTick = untilProcessTick = untilMixTick = 0;
    periods = newPeriods;
}

void ProgramClock::serveRequests (double lastOutput)
{
    if (tickRequested && tickRequested.exchange (false))
        program.tickModulators (true, 0, lastOutput, status.tempo, true, true, periods.isOffline);

    if (followersRequested == 0)
        return;

    const auto requested = followersRequested.exchange (0);
    for (std::size_t i = 0; i < followerLevels.size(); ++i)
        if ((requested >> i & 1) != 0)
        {
            auto& follower = *program.components().evfs[i];
            follower.tick (true);
            followerLevels[i] =
                follower.settings().routingDirectReversed ? 1 - follower.output() : follower.output();
        }
}

bool ProgramClock::isMixTickDue() const
{
    return periods.mix >= 0 && untilMixTick <= 0 && pendingMixTicks > 0;
}

void ProgramClock::runDueTicks (double lastOutput, bool fadeActive)
{
    if (isMixTickDue())
    {
        untilMixTick += periods.mix;
        --pendingMixTicks;
        program.tickModulators (true, 0, lastOutput, status.tempo, true, true, periods.isOffline);
        status.refreshPending.store (true, std::memory_order_relaxed);
    }

    while (untilTick <= 0)
    {
        untilTick += periods.tick;
        if (units.crossfadeType >= 0)
            flipVectorSet();

        program.tickModulators (true, periods.tick, lastOutput, status.tempo, fadeActive, false,
                                periods.isOffline);
        status.refreshPending.store (true, std::memory_order_relaxed);
    }
}

void ProgramClock::flipVectorSet()
{
    auto& node = *program.element (0).node;
    node.selectBufferSet (1 - node.currentSet);
    samplesBetweenFlips = untilTick;
}

bool ProgramClock::takeProcessTick()
{
    if (untilProcessTick > 0)
        return false;

    untilProcessTick += periods.process;
    return true;
}

void ProgramClock::advance (std::int32_t samples)
{
    untilTick -= samples;
    untilProcessTick -= samples;
    if (untilMixTick > 0)
        untilMixTick -= samples;
}

std::int32_t ProgramClock::samplesUntilTick() const
{
    if (isMixTickDue())
        return 1;

    const auto samples = std::min (untilTick, untilProcessTick);
    return untilMixTick > 0 ? std::min (samples, untilMixTick) : samples;
}

SmoothTables ProgramClock::smoothTables() const
{
    if (units.crossfadeType < 0)
        return {};
    return programRate.smoothTables (program.element (0).node->currentSet, samplesBetweenFlips);
}
} // namespace vorlan
