// The preamp: the side signal goes through the engine while the mid waits for it.
#pragma once

#include "engine/instance/engine_bridge.h"
#include "plugin/processor/dsp/sample_delay.h"
#include "plugin/processor/dsp/stereo_block.h"

namespace orvanthelium
{
struct PreampSettings
{
    bool isInUse() const { return normal || highQuality; }

    bool powerOn = true;
    bool normal = false, highQuality = false; // both together make two passes
};

class PreampStage
{
public:
    explicit PreampStage (vorlan::VorlanAPIstatic& engineBridge) : bridge (engineBridge) {}

    void prepare (int maximumBlockSize);

    // Only the first call requests anything.
    void requestInitialPrograms();

    int latency (const PreampSettings& settings) const
    {
        return settings.isInUse() ? bridge.getLatency() : 0;
    }

    // In place; the block is no longer than the prepared size.
    template <typename Sample>
    void process (StereoBlock<Sample> block, const PreampSettings& settings);

private:
    template <typename Sample>
    struct Path
    {
        std::vector<Sample> mid;
        std::array<std::vector<Sample>, vorlan::EngineEffect::kNumChannels> engineChannels; // the side first
    };

    template <typename Sample>
    void runEngine (vorlan::PreampProgram program, int numSamples);

    vorlan::VorlanAPIstatic& bridge;
    bool initialProgramsLoaded = false;
    std::optional<vorlan::PreampProgram> requestedProgram;
    PerPrecision<Path> paths;
    SampleDelay preampMidDelay, preampSideDelay;
};
} // namespace orvanthelium
