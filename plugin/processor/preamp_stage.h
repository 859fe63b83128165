// The preamp: the side signal goes through the engine while the mid waits for it.
#pragma once

#include "engine/instance/bridge/engine_bridge.h"
#include "plugin/processor/dsp/fade.h"
#include "plugin/processor/dsp/sample_delay.h"
#include "plugin/processor/dsp/stereo_block.h"

namespace orvanthelium
{
struct PreampSettings
{
    // With the power off the stage only delays.
    bool isInUse() const { return normal || highQuality; }
    bool usesEngine() const { return powerOn && isInUse(); }

    vorlan::PreampProgram program() const
    {
        return highQuality ? vorlan::PreampProgram::x8 : vorlan::PreampProgram::x1;
    }

    bool powerOn = true;
    bool normal = false, highQuality = false;
};

// In real time a program loads while the audio runs, and the engine fades over to it. A render must not
// depend on how long that takes, so there the engine is *settled* first: `awaitProgram`, then `finishFades`.
// Only `awaitProgram` may run at the same time as another call.
class PreampStage
{
public:
    explicit PreampStage (vorlan::VorlanAPIstatic& engineBridge) : bridge (engineBridge) {}

    void prepare (double sampleRate, int maximumBlockSize);

    // Both do nothing unless the engine has booted. A load begins with a fade, which advances only while
    // audio runs: so `runSilence` is called again and again during the wait, and runs the engine if the
    // caller may.
    void awaitProgram (const PreampSettings& settings, bool isOffline,
                       const std::function<void()>& runSilence);
    void finishFades (const PreampSettings& settings);

    // Runs a slice of silence through the engine.
    void runSilence();

    // Puts the fade between the engine and the delayed side where the settings want it.
    void finishPowerFade (const PreampSettings& settings)
    {
        engineFade.moveTo (settings.usesEngine());
        engineFade.finish();
    }

    // Empties the delay lines. The engine is flushed before it is next heard.
    void clear();

    void beginBlock (bool isOffline);

    int latency (const PreampSettings& settings) const
    {
        return settings.isInUse() ? bridge.getLatency() : 0;
    }

    // In place; the block is no longer than the prepared size. As shipped, only an offline block may wait.
    template <typename Sample>
    void process (StereoBlock<Sample> block, const PreampSettings& settings);

private:
    template <typename Sample>
    struct Path
    {
        std::vector<Sample> mid, side, drySide;
        std::array<std::vector<Sample>, vorlan::EngineEffect::kNumChannels - 1> silentChannels;
    };

    void requestInitialPrograms();
    void request (vorlan::PreampProgram program);
    void readyEngine (const PreampSettings& settings);

    template <typename SampleOfAge>
    void runUnheard (int numSamples, SampleOfAge sampleOfAge);
    template <typename Sample>
    void runEngine (std::span<Sample> samples);

    vorlan::VorlanAPIstatic& bridge;
    PerPrecision<Path> paths;
    std::vector<float> unheard; // one slice for the engine, whose output is dropped
    SampleDelay preampMidDelay, preampSideDelay;
    Fade engineFade; // off is the delayed side

    std::atomic<bool> initialProgramsLoaded { false };
    std::atomic<bool> settled { false }; // since the last request and the last real-time block
    bool offline = false, engineMissedSamples = false;
};
} // namespace orvanthelium
