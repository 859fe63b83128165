// What a program does to one block: from the input ring through its stages and units to the output ring.
#pragma once

#include "engine/processor/audio/block/feedback_path.h"
#include "engine/processor/audio/block/gains.h"
#include "engine/processor/audio/timing/processing_load.h"
#include "engine/processor/audio/timing/program_clock.h"
#include "engine/program/program_header.h"

namespace vorlan
{
class ExternalCompensation;
class HostControls;
class LevelMeters;

// All that the dispatch has decided for a block. The audio thread goes on while a worker reads this copy.
struct Block
{
    int position = 0, length = 0;
    TickPeriods periods;
    Gains gains;
    bool sideChainPresent = false, fadeActive = false;
};

// It runs on the audio thread or on the worker, never on both; its other calls run under a pause.
class BlockStep
{
public:
    struct Parts
    {
        const ProcessorSettings& settings;
        ProcessorStatus& status;
        ProgramChain& program;
        const ProgramSwitches& switches;
        UnitSet& units;
        ProcessingRings& rings;
        ProgramClock& clock;
        LevelMeters& meters;
        HostControls& hostControls;
        ExternalCompensation& compensation;
        ProcessingLoad& cpuLoad;
    };

    BlockStep (const CoreRef<CorePool>&, int dspBlockLength, const Parts&);

    void processBlock (const Block&);

    // For a new program. Throws CoreAnsx when memory is short.
    void prepare();

    // Forgets the signal, but for what the EXTERNAL stages hold.
    void clear();

    // The gain that the dry mix leaves to the wet signal (GAINDRYCOMPENSATION). The audio thread may ask at
    // any time.
    double wetFactor() const { return wetShare.load (std::memory_order_relaxed); }

private:
    // A sub-block, or as much of one as there is.
    struct Stretch
    {
        int position, count;
        OutputPair input, output;
    };

    int processStretch (const Block&, int position, int samplesLeft);
    bool mayRunToNextTick() const;
    void runTicks (const Block&);
    void readControls (const Block&);
    FeedbackPath::Mix feedbackMix() const;

    void runInputStages (const Block&, const Stretch&);
    void convolve (const Stretch&);
    void applyOutputGains (const Block&, const Stretch&);
    void mixInDry (const Stretch&);
    void runExternals (const Stretch&);
    void runOutputStages (const Stretch&);
    void runBlenders (const Stretch&, BlenderPosition);
    void watchForOverload (const Stretch&);
    void feedFollowers (const Block&, const Stretch&);
    void takeOutputGains (const Gains&);

    Parts parts;
    const double ceiling;
    const bool trimSync;

    FeedbackPath feedback;
    StereoBuffer chain, wet;

    // From the last process tick.
    double feedbackAmount = 0, dryFactor = 0;
    std::atomic<double> wetShare { 1 };
    int lookAhead = 0;

    // With GAINPADINTRIMSYNC these follow the input trim so that the two never overshoot together.
    std::array<double, 2> outputGains {};
    double dryTrimCompensation = 0, lastTrim = 0;
    bool trimRising = false;

    bool overloaded = false; // since the last process tick: it silences the feedback
    bool limiting = false;   // for the rest of this block
    double lastOutput = 0;
};

// NaN gives 0.
inline double limited (double sample, double ceiling)
{
    return sample == sample ? std::clamp (sample, -ceiling, ceiling) : 0.0;
}
} // namespace vorlan
