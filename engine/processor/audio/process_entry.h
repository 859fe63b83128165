// The audio thread's way into a processor. Every call feeds the dry route, a plain delay as long as the
// program's, and tries for the processing route; the output is one of them, or a fade between the two.
#pragma once

#include "engine/processor/audio/block/block_dispatch.h"
#include "engine/processor/audio/bypass_fade.h"
#include "engine/variables/audio_call.h"

namespace vorlan
{
class ProcessEntry
{
public:
    struct Parts
    {
        const ProcessorSettings& settings;
        const BlockSizes& sizes;
        ProcessorStatus& status;
        AudioGate& gate;
        const ProgramSwitches& switches;
        const UnitSet& units;
        ProgramRate& programRate;
        ProgramClock& clock;
        const ExternalCompensation& compensation;
        ProcessingLoad& cpuLoad;
        BlockDispatch& dispatch;
    };

    ProcessEntry (const CoreRef<CorePool>&, const Parts&);

    // One thread at a time. There are always two outputs; with one channel the dry route leaves the second
    // alone. Without a worker it waits only offline, for a time stretch.
    void process (const AudioCall&);

    // With AUTOHOSTBUFFER: the longest call so far that was shorter than a DSP block. For any thread.
    std::atomic<std::int32_t> longestShortCall { 0 };

private:
    void run (const AudioCall&);
    void noteCall (const AudioCall&);

    template <typename Sample>
    int runPieces (const AudioCall&, bool hasLock, bool wantsDry);

    template <typename Sample>
    Piece takeInput (const AudioCall&, int offset, int count);

    int runProgram (Piece, bool wantsDry);
    InputPair readDry (int count);
    void pace (int samples) const;

    Parts parts;
    const double ceiling, bypassGain;

    StereoBuffer input, sideChain, dry, processed;
    StereoRing dryRing;
    int dryPosition = 0;
    double dryGain = 1;
    BypassFade bypass;
};
} // namespace vorlan
