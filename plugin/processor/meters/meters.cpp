// Measures the audio and publishes the results for the editor.
#include "plugin/processor/meters/meters.h"

namespace orvanthelium
{
namespace
{
constexpr double kCorrelationRampSeconds = 0.08;
} // namespace

void Meters::prepare (double sampleRate, int maximumBlockSize)
{
    splitMeter.prepare (sampleRate);
    outputMeter.prepare (sampleRate);

    outputCorrelation.reset (sampleRate, kCorrelationRampSeconds);
    outputCorrelation.setCurrentAndTargetValue (0);
    published.outputCorrelationSmoothed = 0;

    midAndSide.prepare (maximumBlockSize);
    published.sideFeed.prepare (maximumBlockSize);
    published.midFeed.prepare (maximumBlockSize);
}

void Meters::advance (int numSamples)
{
    published.outputCorrelationSmoothed = outputCorrelation.skip (numSamples);
}

template <typename Sample>
void Meters::pushAnalyserFeeds (StereoBlock<Sample> monitored, Monitoring monitoring)
{
    const auto [mid, side] = midAndSide.first (monitored.size());

    // A soloed side stands in both channels, where it would pass for the mid.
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

    // Each of the two switches gives the side's feed a block of its own.
    if (monitoring.midSolo && monitoring.sideSolo)
        published.sideFeed.pushBuffer (buffer);
}

template void Meters::pushAnalyserFeeds (StereoBlock<float>, Monitoring);
template void Meters::pushAnalyserFeeds (StereoBlock<double>, Monitoring);
} // namespace orvanthelium
