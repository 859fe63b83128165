// One block's road: input gain, preamp, crossovers, bands, their sum, output gain and monitoring.
#pragma once

#include "plugin/processor/dsp/fade.h"
#include "plugin/processor/dsp/smoothed_gain.h"
#include "plugin/processor/meters/meters.h"
#include "plugin/processor/parameters/parameter_handles.h"
#include "plugin/processor/preamp_stage.h"

namespace orvanthelium
{
// After `prepare` nothing here allocates, and as shipped a real-time block never waits. Most controls and
// switches fade to new settings. The first block that is heard after a `prepare` or a `reset` starts without
// a fade: a host sends automation only with the blocks.
class SignalPath
{
public:
    SignalPath (ParameterState&, std::span<BandProcessor, kMaximumBands>, MeterValues&,
                vorlan::VorlanAPIstatic&);

    void prepare (double sampleRate, int maximumBlockSize);
    bool isPrepared() const { return sliceLength > 0; }

    // Any thread, also during a block: the next block starts with empty filters and delay lines.
    void reset() { resetRequested = true; }

    // Any thread but the audio thread, also during a block: waits until the preamp's switches have their
    // program. `runSilence` is called again and again meanwhile, and should run silence through the engine
    // while no block can come.
    void awaitPreampProgram (bool offline, const std::function<void()>& runSilence)
    {
        preamp.awaitProgram (parameters.preampSettings(), offline, runSilence);
    }

    // Never during a block.
    void runSilenceThroughEngine() { preamp.runSilence(); }

    // Takes the settings ahead of the first block, and ends the engine's fades.
    void settle();

    // For every block, even one that will not be processed.
    void beginBlock (int numSamples, bool offline);

    // Takes the settings for what is processed next.
    void pullParameters() { takeSettings (true); }

    // In samples, for the settings last taken.
    int latency() const;

    // Any thread: for how long echoes and linear-phase filters sound on after the input's end.
    double tailSeconds() const;

    // In place, at any length.
    template <typename Sample>
    void process (StereoBlock<Sample> block, int numOutputChannels);

    // Replaces `beginBlock`, `pullParameters` and `process` while the host bypasses. A copy of the block
    // takes the same road, so that afterwards the sound goes on without a gap. The meters stay as they are.
    template <typename Sample>
    void processUnheard (StereoBlock<Sample> block, bool offline);

private:
    template <typename Sample>
    struct Gains
    {
        SmoothedGain<Sample> input, output;
    };

    struct Settings
    {
        bool heard = true, metered = false;
        bool powerOn = true, truePhase = false;
        PreampSettings preamp;
        SplitSettings split;
        bool soloed = false; // at least one band is
        std::array<bool, kMaximumBands> audible {};
        Monitoring monitoring;
    };

    int delayOfBands() const;

    void takeSettings (bool heard);
    void takeSolosAndMutes();
    void startIfDue();
    void finishFades();

    template <typename Sample>
    void processSlice (StereoBlock<Sample> block, int numOutputChannels);
    template <typename Sample>
    void processBands (StereoBlock<Sample> block);
    template <typename Sample>
    void applyMonitoring (StereoBlock<Sample> block);

    ParameterHandles parameters;
    const std::span<BandProcessor, kMaximumBands> bandProcessors;
    Meters meters;
    PreampStage preamp;
    BandSplitter splitter;
    PerPrecision<Gains> gains;
    std::array<Fade, kMaximumBands> bandFades;
    Fade midSoloFade, sideSoloFade;
    PerPrecision<StereoBuffer> unheardCopies;

    std::atomic<bool> resetRequested { false };
    bool awaitsFirstHeardBlock = true;

    double sampleRate = 0;
    std::size_t sliceLength = 0, runningBands = 0;
    Settings settings;
};
} // namespace orvanthelium
