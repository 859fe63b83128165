// One block's road: input gain, preamp, crossovers, bands, their sum, output gain and monitoring.
#pragma once

#include "plugin/processor/dsp/smoothed_gain.h"
#include "plugin/processor/meters/meters.h"
#include "plugin/processor/parameters/parameter_handles.h"
#include "plugin/processor/preamp_stage.h"

namespace orvanthelium
{
// After `prepare` nothing here allocates, and a real-time block never waits.
class SignalPath
{
public:
    SignalPath (ParameterState&, std::span<BandProcessor, kMaximumBands>, MeterValues&,
                vorlan::VorlanAPIstatic&);

    void prepare (double sampleRate, int maximumBlockSize);
    bool isPrepared() const { return sliceLength > 0; }

    // Any thread but the audio thread, also beside blocks: waits until the preamp's switches have their
    // program.
    void awaitPreampProgram() { preamp.awaitProgram (parameters.preampSettings()); }

    // Takes the settings ahead of the first block, with every gain at its parameter's value at once and the
    // engine's fades over.
    void startAtParameters();

    // For every block, even one that will not be processed.
    void beginBlock (int numSamples, bool offline);

    // Takes the settings for what is processed next, correcting the crossovers' parameters on the way.
    template <typename Sample>
    void pullParameters();

    // In samples, for the settings last taken.
    int latency() const;

    // In place, at any length.
    template <typename Sample>
    void process (StereoBlock<Sample> block, int numOutputChannels);

private:
    template <typename Sample>
    struct Gains
    {
        SmoothedGain<Sample> input { 1 }, output { 1 };
    };

    struct Settings
    {
        bool powerOn = true, truePhase = false;
        PreampSettings preamp;
        SplitSettings split;
        std::array<bool, kMaximumBands> audible {};
        Monitoring monitoring;
    };

    std::array<bool, kMaximumBands> audibleBands (int bandCount) const;

    template <typename Sample>
    void aimGains();
    void takeSettings (const SplitSettings& split);

    template <typename Sample>
    void processSlice (StereoBlock<Sample> block, int numOutputChannels);
    template <typename Sample>
    void processBands (StereoBlock<Sample> block);

    ParameterHandles parameters;
    const std::span<BandProcessor, kMaximumBands> bandProcessors;
    Meters meters;
    PreampStage preamp;
    BandSplitter splitter;
    PerPrecision<Gains> gains;

    double sampleRate = 0;
    std::size_t sliceLength = 0;
    Settings settings;
};
} // namespace orvanthelium
