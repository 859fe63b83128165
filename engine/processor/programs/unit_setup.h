// Sets the units up for the program's elements, and again after every edit that concerns them.
#pragma once

#include "engine/processor/audio/audio_gate.h"
#include "engine/processor/audio/block/program_switches.h"
#include "engine/processor/audio/timing/program_rate.h"
#include "engine/processor/programs/unit_set.h"
#include "engine/stages/controls/sampled_time.h"

namespace vorlan
{
class BlockDispatch;
class ProgramChain;

class UnitSetup
{
public:
    struct Parts
    {
        CoreRef<CorePool> pool;
        ProcessorSettings& settings;
        const BlockSizes& sizes;
        const std::atomic<std::int32_t>& sampleRate;
        AudioGate& gate;
        ProgramChain& program;
        const ProgramSwitches& switches;
        UnitSet& units;
        ProgramRate& programRate;
        BlockDispatch& dispatch;
    };

    explicit UnitSetup (const Parts& processorParts) : parts (processorParts) {}

    // ---- Under a DryPause.

    // Gives the units the nodes of a program that has just been loaded.
    void wireUnits();

    // Tears all units down, sets them up with the algorithm of that level, which becomes OTIMED, and starts
    // them. False for lack of memory.
    bool adjustOptimization (std::int16_t level);

    // How many units play, and whether SMOOTH does.
    void updateUnitCount();

    // ---- Under programLock. Out of range, the answers are 0 and false.

    double unitLengthMicros (int unit, int lengthSet) const;
    bool unitFlag (int unit, int lengthSet) const; // whether the unit plays that set

    // ---- These take their locks themselves.

    // For the boot: OFREQD becomes the players' default, or 20 when it can't be used.
    void installDefaultAlgorithm();

    void setOptimizationLevel (std::int16_t level); // 0 or less stands for OTIMED
    void setDefaultAlgorithm (std::int16_t index);  // unless it can't be used
    void setUnitLimit (std::int16_t hDim);
    void setProgramUnitLimit (std::int16_t hDim);

    // Sets the program's SMOOTH; negative is off. False when it can only take effect with the next load, or
    // in a hybrid program not at all.
    bool selectCrossfade (std::int16_t type);

    void setUnitLength (int unit, int lengthSet, double microseconds);
    void setUnitFadeOut (int unit, double microseconds);

    // These two leave the audio alone, unless the threshold concerns a worker.
    void setHostBlockLength (std::int32_t samples);
    void setWorkerThreshold (std::int32_t samples);

    // Times the levels 1 to 5, and makes the fastest OTIMED. This is one of the engine's services for others:
    // the engine itself never calls it.
    void runDiagnostic();

private:
    int elementOf (int unit) const;
    int levelFor (int unit, int requested) const;
    bool setUpUnit (int unit, int level);
    void applyUnitLengthSets();
    void setUpAgain (std::int16_t level);
    void restartUnits();
    std::int64_t timeLevel (int level, const UnitCall&, int kernelLength);
    SampledTime toSamples (double microseconds) const;

    Parts parts;
};
} // namespace vorlan
