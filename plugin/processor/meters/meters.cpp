// Measures the audio and publishes the results for the editor.
#include "plugin/processor/meters/meters.h"

#include "plugin/processor/dsp/bands/band_processor.h"

#include <functional>
#include <utility>

namespace orvanthelium
{
namespace
{
constexpr double kCorrelationRampSeconds = 0.08;
} // namespace

void Meters::prepare (double sampleRate, int maximumBlockSize)
{
    watched = published.isWatched;
    levels.prepare (sampleRate);
    forBoth (splitSums, [=] (auto& sum) { sum.prepare (maximumBlockSize); });
    splitDelayL.prepare (bandLatency (sampleRate));
    splitDelayR.prepare (bandLatency (sampleRate));

    outputCorrelation.reset (sampleRate, kCorrelationRampSeconds);
    outputCorrelation.setCurrentAndTargetValue (0);
    published.outputCorrelationSmoothed = 0;

    midAndSide.prepare (maximumBlockSize);
    for (auto* feed : { &published.sideFeed, &published.midFeed })
        feed->prepare (int (sampleRate / published.kFeedBlocksPerSecond));
}

void Meters::beginBlock (int numSamples)
{
    if (const bool before = std::exchange (watched, published.isWatched.load()); watched != before)
    {
        levels.restart();
        splitDelayL.clear();
        splitDelayR.clear();
        published.splitLevelDb = published.outputLevelDb = kSilenceDb;
        correlationStartsAnew = true;
    }
    published.outputCorrelationSmoothed = outputCorrelation.skip (numSamples);
}

template <typename Sample>
void Meters::keepSplit (std::span<const StereoBlock<Sample>> bands, int delay)
{
    const auto sum = std::get<StereoBuffer<Sample>> (splitSums).copyOf (bands.front());
    for (const auto& band : bands.subspan (1))
        combine (sum, band, std::plus());
    splitDelayL.process (sum.left, delay);
    splitDelayR.process (sum.right, delay);
}

template <typename Sample>
void Meters::measureLevels (StereoBlock<Sample> summedBands)
{
    const auto split = std::get<StereoBuffer<Sample>> (splitSums).first (summedBands.size());
    levels.measure (split, published.splitLevelDb, summedBands, published.outputLevelDb);
}

template <typename Sample>
void Meters::measureOutputCorrelation (StereoBlock<Sample> output, int numOutputChannels)
{
    const auto correlation = computeCorrelation (output, numOutputChannels);
    outputCorrelation.setTargetValue (correlation);
    if (std::exchange (correlationStartsAnew, false))
    {
        outputCorrelation.setCurrentAndTargetValue (correlation);
        published.outputCorrelationSmoothed = correlation;
    }
}

template <typename Sample>
void Meters::pushAnalyserFeeds (StereoBlock<Sample> monitored, Monitoring monitoring)
{
    const auto [mid, side] = midAndSide.first (monitored.size());

    // With the side soloed both channels carry the side, so the side's feed gets their sum.
    const auto sum = monitoring.sideSolo ? side : mid;
    const auto difference = monitoring.sideSolo ? mid : side;
    for (std::size_t i = 0; i < monitored.size(); ++i)
    {
        sum[i] = float (midOf (monitored.left[i], monitored.right[i]));
        difference[i] = float (sideOf (monitored.left[i], monitored.right[i]));
    }

    float* channels[] { mid.data(), side.data() };
    const juce::AudioBuffer<float> buffer (channels, 2, int (monitored.size()));
    published.midFeed.pushBuffer (buffer);
    published.sideFeed.pushBuffer (buffer);
}

template void Meters::keepSplit (std::span<const StereoBlock<float>>, int);
template void Meters::keepSplit (std::span<const StereoBlock<double>>, int);
template void Meters::measureLevels (StereoBlock<float>);
template void Meters::measureLevels (StereoBlock<double>);
template void Meters::measureOutputCorrelation (StereoBlock<float>, int);
template void Meters::measureOutputCorrelation (StereoBlock<double>, int);
template void Meters::pushAnalyserFeeds (StereoBlock<float>, Monitoring);
template void Meters::pushAnalyserFeeds (StereoBlock<double>, Monitoring);
} // namespace orvanthelium
