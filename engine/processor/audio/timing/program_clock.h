// Ticks a program's modulators: at their periods while it plays, and when somebody asks for a tick.
#pragma once

#include "engine/processor/audio/audio_gate.h"
#include "engine/processor/audio/timing/program_rate.h"
#include "engine/processor/processor_status.h"

namespace vorlan
{
class ProgramChain;

class ProgramClock
{
public:
    static constexpr int kFollowers = 12;

    ProgramClock (const ProcessorSettings&, ProcessorStatus&, AudioGate&, ProgramChain&, const UnitSet&,
                  const ProgramRate&);

    // ---- For any thread. The next block step serves these; none takes a lock.

    // A tick that doesn't advance time. In standby the request is ignored.
    void requestTick() { tickRequested = ! gate.isStandby(); }
    void restartMixCycles() { pendingMixTicks = settings.mixRateCycles.load(); }

    // Requests the linear level of an EVF, and returns the one that the previous request has found.
    double requestFollowerLevel (int follower);

    // ---- Keeps the modulators of a processor moving that gets no audio. It only tries the locks, so the
    // audio thread may call it.
    void advanceModulation (std::int32_t samples);

    // Evaluates the PRMs. When no audio has run since the last call, the modulators tick first. Takes its own
    // locks.
    void refreshUserParameters();

    // Only evaluates the PRMs, under programLock.
    void evaluateUserParameters();

    // ---- For the block step.

    void noteAudio() { audioHasRun.store (true, std::memory_order_relaxed); }
    void beginBlock (const TickPeriods&, double lastOutput);
    void runDueTicks (double lastOutput, bool fadeActive);
    bool takeProcessTick(); // true for each that is due
    void advance (std::int32_t samples);

    std::int32_t samplesUntilTick() const;
    SmoothTables smoothTables() const;

private:
    void followPeriods (const TickPeriods&);
    void serveRequests (double lastOutput);
    bool isMixTickDue() const;
    void flipVectorSet();

    const ProcessorSettings& settings;
    ProcessorStatus& status;
    AudioGate& gate;
    ProgramChain& program;
    const UnitSet& units;
    const ProgramRate& programRate;

    TickPeriods periods;
    std::uint32_t selectionSeen = 0;
    std::int32_t untilTick = 0, untilProcessTick = 0, untilMixTick = 0;
    std::int32_t samplesBetweenFlips = 0;

    std::atomic<bool> tickRequested { false }, audioHasRun { false };
    std::atomic<std::int32_t> pendingMixTicks { 0 };
    std::atomic<std::uint32_t> followersRequested { 0 };
    std::array<std::atomic<double>, kFollowers> followerLevels {};
};
} // namespace vorlan
