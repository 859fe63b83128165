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

constexpr int kFramesThatEndAnyFade = 32768;
constexpr std::size_t kUnheardSliceLength = 1024;
} // namespace

void PreampStage::prepare (double sampleRate, int maximumBlockSize)
{
    engineFade.prepare (switchFadeLength (sampleRate));
    forBoth (paths,
             [size = std::size_t (maximumBlockSize)] (auto& path)
             {
                 path.mid.resize (size);
                 path.side.resize (size);
                 path.drySide.resize (size);
                 for (auto& channel : path.silentChannels)
                     channel.resize (std::max (size, kUnheardSliceLength));
             });
    unheard.resize (kUnheardSliceLength);

    preampMidDelay.prepare (kLongestEngineLatency);
    preampSideDelay.prepare (kLongestEngineLatency);
    engineMissedSamples = true;
    settled = offline = false;
}

void PreampStage::clear()
{
    preampMidDelay.clear();
    preampSideDelay.clear();
    engineMissedSamples = true;
}

void PreampStage::awaitProgram (const PreampSettings& settings, bool isOffline,
                                const std::function<void()>& runSilence)
{
    if (! bridge.isBooted())
        return;

    requestInitialPrograms();
    if (! settings.usesEngine())
        return;

    request (settings.program());
    bridge.waitForPrograms (isOffline, runSilence);
}

void PreampStage::runSilence()
{
    runUnheard (int (kUnheardSliceLength), [] (int) { return 0.0f; });
}

void PreampStage::finishFades (const PreampSettings& settings)
{
    if (! bridge.isBooted() || ! settings.usesEngine())
        return;

    settled = offline || bridge.hasServedRequests(); // a block waits only once for what doesn't come
    runUnheard (kFramesThatEndAnyFade, [] (int) { return 0.0f; });
    engineMissedSamples = true;
}

void PreampStage::beginBlock (bool isOffline)
{
    requestInitialPrograms(); // after a late boot
    offline = isOffline;
    if (! offline)
        settled = false;
}

void PreampStage::requestInitialPrograms()
{
    if (initialProgramsLoaded || initialProgramsLoaded.exchange (true))
        return;

    request (vorlan::PreampProgram::x1);
    request (vorlan::PreampProgram::off);
}

void PreampStage::request (vorlan::PreampProgram program)
{
    if (bridge.loadProgram (program))
        settled = false;
}

template <typename Sample>
void PreampStage::process (StereoBlock<Sample> block, const PreampSettings& settings)
{
    engineFade.moveTo (settings.usesEngine());
    if (! settings.isInUse())
        engineFade.finish();

    if (settings.usesEngine())
        readyEngine (settings);
    else if (engineFade.isOff())
        engineMissedSamples = true;

    auto& path = std::get<Path<Sample>> (paths);
    const auto mid = std::span (path.mid).first (block.size());
    const auto side = std::span (path.side).first (block.size());
    splitIntoMidAndSide (block, mid, side);

    // Both lines are always fed, so that mid and side go on without a gap when a switch changes.
    if (! settings.isInUse())
    {
        preampMidDelay.feed (mid);
        preampSideDelay.feed (side);
        return;
    }

    if (engineFade.isOff())
    {
        preampSideDelay.process (side, latency (settings));
    }
    else
    {
        const auto drySide = std::span (path.drySide).first (block.size());
        preampSideDelay.process (side, drySide, latency (settings));
        runEngine (side);
        if (! engineFade.isOn())
            engineFade.mix (drySide, side, side);
        engineFade.advance (block.size());
    }

    // The latency is read again, since the engine may have changed its program during this block.
    preampMidDelay.process (mid, latency (settings));
    joinMidAndSide (mid, side, block);
}

void PreampStage::readyEngine (const PreampSettings& settings)
{
    request (settings.program());
    if (offline && ! settled)
    {
        awaitProgram (settings, offline, [this] { runSilence(); });
        finishFades (settings);
    }

    // After a pause the engine's filters still hold old audio, so the side's latest samples replace it
    // unheard. A linear-phase filter is twice as long as its latency.
    if (std::exchange (engineMissedSamples, false))
        runUnheard (std::clamp (bridge.getLatency(), 0, kLongestEngineLatency / 2) * 2,
                    [this] (int age) { return preampSideDelay.sampleOfAge (age); });
}

// Runs samples through the engine and drops its output. They go from the oldest to the latest, of age 1.
template <typename SampleOfAge>
void PreampStage::runUnheard (int numSamples, SampleOfAge sampleOfAge)
{
    for (int age = numSamples; age > 0;)
    {
        const auto slice = std::span (unheard).first (std::min (unheard.size(), std::size_t (age)));
        for (auto& sample : slice)
            sample = sampleOfAge (age--);
        runEngine (slice);
    }
}

template <typename Sample>
void PreampStage::runEngine (std::span<Sample> samples)
{
    auto* engine = bridge.effect();
    if (engine == nullptr)
        return;

    auto& silent = std::get<Path<Sample>> (paths).silentChannels;
    for (auto& channel : silent)
        std::fill_n (channel.begin(), samples.size(), Sample());
    Sample* channels[] { samples.data(), silent[0].data(), silent[1].data(), silent[2].data() };

    if constexpr (std::is_same_v<Sample, float>)
        engine->processReplacing (channels, channels, int (samples.size()));
    else
        engine->processDoubleReplacing (channels, channels, int (samples.size()));
}

template void PreampStage::process (StereoBlock<float>, const PreampSettings&);
template void PreampStage::process (StereoBlock<double>, const PreampSettings&);
} // namespace orvanthelium
