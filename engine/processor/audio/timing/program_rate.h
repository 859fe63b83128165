// How often a program ticks, and the tables with which SMOOTH crossfades from one tick's kernels to the next.
#pragma once

#include "engine/convolution/player/smooth_weights.h"
#include "engine/convolution/scheme/sample_array.h"
#include "engine/processor/configuration/processor_settings.h"

namespace vorlan
{
class UnitSet;

// In samples.
struct TickPeriods
{
    std::int32_t tick = 1;    // of the modulators
    std::int32_t process = 1; // of the block step's own Controls and meters
    std::int32_t mix = -1;    // of the extra ticks that MIXRATECYCLES asks for
    bool isOffline = false;   // then the ticks wait for a time stretch
};

// Calls that change the rate run under a pause.
class ProgramRate
{
public:
    ProgramRate (CoreRef<CorePool>, const ProcessorSettings&, UnitSet&,
                 const std::atomic<std::int32_t>& sampleRate);

    // Rounds the time up to whole sub-blocks, at the processor's sample rate or at the one given. The ticks
    // start anew. Throws CoreAnsx when memory is short.
    void selectProgramRate (std::int32_t microseconds);
    void selectProgramRate (std::int32_t microseconds, std::int32_t hertz);

    // For the audio thread. It only notes a change, which logNotedInterval writes for any other thread.
    TickPeriods periodsFor (std::int16_t qualityCode);
    void logNotedInterval();

    TickPeriods currentPeriods() const { return fast ? fastPeriods : slowPeriods; }
    SmoothTables smoothTables (int currentSet, std::int32_t samplesToNextFlip) const;

    // It goes up with every selection.
    std::uint32_t selections() const { return selectionCount; }

    // Any thread may read these. The first is the slow interval after rounding, in microseconds.
    std::atomic<std::int32_t> programRateSetting;
    std::atomic<std::int32_t> programRateRequest; // what the last selection was given

    // The time as the program gave it or as it was set, which is what a save writes.
    std::atomic<bool> programRateFromProgram { false };
    std::atomic<std::int32_t> explicitProgramRate { 0 };

private:
    TickPeriods periodsOf (std::int32_t tick, std::int32_t hertz) const;
    void allocateCrossfade (std::int32_t tick);

    const CoreRef<CorePool> pool;
    const ProcessorSettings& settings;
    UnitSet& units;
    const std::atomic<std::int32_t>& sampleRate;

    TickPeriods slowPeriods, fastPeriods;
    bool fast = false;
    std::uint32_t selectionCount = 0;
    SampleArray crossfadeFalling, crossfadeRising;

    std::int32_t intervalInUse = 0;
    std::atomic<std::int32_t> notedInterval { 0 };
};
} // namespace vorlan
