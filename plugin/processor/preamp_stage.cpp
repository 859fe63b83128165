// The preamp: the side signal goes through the engine while the mid waits for it.
#include "plugin/processor/preamp_stage.h"

#include <algorithm>
#include <utility>

namespace orvanthelium
{
namespace
{
// An engine's latency follows its programs, so it is not known when the delays are sized.
constexpr int kLongestEngineLatency = 96000;
} // namespace

void PreampStage::prepare (int maximumBlockSize)
{
    forBoth (paths,
             [size = std::size_t (maximumBlockSize)] (auto& path)
             {
                 path.mid.resize (size);
                 for (auto& channel : path.engineChannels)
                     channel.resize (size);
             });

    preampMidDelay.prepare (kLongestEngineLatency);
    preampSideDelay.prepare (kLongestEngineLatency);
}

void PreampStage::requestInitialPrograms()
{
    if (std::exchange (initialProgramsLoaded, true))
        return;

    bridge.loadProgram (vorlan::PreampProgram::x1);
    bridge.loadProgram (vorlan::PreampProgram::off);
}

template <typename Sample>
void PreampStage::process (StereoBlock<Sample> block, const PreampSettings& settings)
{
    if (! settings.isInUse())
        return;

    auto& path = std::get<Path<Sample>> (paths);
    const auto mid = std::span (path.mid).first (block.size());
    const auto side = std::span (path.engineChannels[0]).first (block.size());
    std::fill_n (path.engineChannels[1].begin(), block.size(), Sample());

    splitIntoMidAndSide (block, mid, side);

    if (settings.powerOn && settings.normal)
        runEngine<Sample> (vorlan::PreampProgram::x1, int (block.size()));
    if (settings.powerOn && settings.highQuality)
        runEngine<Sample> (vorlan::PreampProgram::x8, int (block.size()));

    // Asked only now: a new program may have taken over within this block.
    const int delay = bridge.getLatency();
    if (! settings.powerOn)
        preampSideDelay.process (side, delay);
    preampMidDelay.process (mid, delay);

    joinMidAndSide (mid, side, block);
}

template <typename Sample>
void PreampStage::runEngine (vorlan::PreampProgram program, int numSamples)
{
    if (std::exchange (requestedProgram, program) != program)
        bridge.loadProgram (program);

    auto* engine = bridge.effect();
    if (engine == nullptr)
        return;

    auto& [side, second, third, fourth] = std::get<Path<Sample>> (paths).engineChannels;
    std::fill_n (third.begin(), numSamples, Sample());
    std::fill_n (fourth.begin(), numSamples, Sample());
    Sample* channels[] { side.data(), second.data(), third.data(), fourth.data() };

    if constexpr (std::is_same_v<Sample, float>)
        engine->processReplacing (channels, channels, numSamples);
    else
        engine->processDoubleReplacing (channels, channels, numSamples);
}

template void PreampStage::process (StereoBlock<float>, const PreampSettings&);
template void PreampStage::process (StereoBlock<double>, const PreampSettings&);
} // namespace orvanthelium
