// The sums behind the meters: levels and left/right correlation.
#include "plugin/processor/dsp/meters.h"

#include <juce_audio_basics/juce_audio_basics.h>

#include <cmath>
#include <optional>

namespace orvanthelium
{
namespace
{
double rmsOf (double sumOfSquares, std::size_t count)
{
    return count > 0 ? std::sqrt (sumOfSquares / double (count)) : 0;
}

template <typename Sample>
double rmsOf (std::span<Sample> samples)
{
    double sumOfSquares = 0;
    for (const auto sample : samples)
        sumOfSquares += sample * sample;
    return rmsOf (sumOfSquares, samples.size());
}

// Nothing when both channels are silent, or so far out of range that the sums overflow.
template <typename Sample>
std::optional<float> correlationOf (StereoBlock<Sample> block)
{
    constexpr auto silence = Sample (0.0001);
    if (Sample (rmsOf (block.left)) < silence && Sample (rmsOf (block.right)) < silence)
        return std::nullopt;

    float leftRight = 0, leftLeft = 0, rightRight = 0;
    for (std::size_t i = 0; i < block.size(); ++i)
    {
        const auto left = float (block.left[i]), right = float (block.right[i]);
        leftRight += left * right;
        leftLeft += left * left;
        rightRight += right * right;
    }

    const auto energies = leftLeft * rightRight;
    if (! std::isfinite (energies))
        return std::nullopt;

    const auto correlation = energies > 0 ? leftRight / std::sqrt (energies) : 1.0f;
    return float (std::rint (correlation * 1.0e6) / 1.0e6);
}
} // namespace

template <typename Sample>
float meanChannelRms (std::span<Sample> first, std::span<Sample> second)
{
    return float ((rmsOf (first) + rmsOf (second)) / 2);
}

template <typename Sample>
float measureCorrelation (StereoBlock<Sample> band)
{
    return correlationOf (band).value_or (1.0f);
}

template <typename Sample>
float computeCorrelation (StereoBlock<Sample> output, int outputChannelCount)
{
    return outputChannelCount == 2 ? correlationOf (output).value_or (0.0f) : 0.0f;
}

void LevelMeter::prepare (double sampleRate)
{
    filter = {};
    filter.setCutoff (usableCutoff (200, sampleRate), sampleRate);
}

template <typename Sample>
void LevelMeter::measure (StereoBlock<Sample> block, std::atomic<float>& publishedDb)
{
    double leftSquares = 0, rightSquares = 0;
    for (std::size_t i = 0; i < block.size(); ++i)
    {
        const auto high = filter.process (frameOf (block.left[i], block.right[i])).high;
        const auto squares = high * high;
        leftSquares += squares[0];
        rightSquares += squares[1];
    }
    filter.snapToZero();

    const auto level = float ((rmsOf (leftSquares, block.size()) + rmsOf (rightSquares, block.size())) / 2);

    // Every reading stays in the published mean, so an infinite one would never leave it.
    if (std::isfinite (level))
        publishedDb = (publishedDb + juce::Decibels::gainToDecibels (level)) * 0.5f;
}

template float meanChannelRms (std::span<float>, std::span<float>);
template float meanChannelRms (std::span<double>, std::span<double>);
template float measureCorrelation (StereoBlock<float>);
template float measureCorrelation (StereoBlock<double>);
template float computeCorrelation (StereoBlock<float>, int);
template float computeCorrelation (StereoBlock<double>, int);
template void LevelMeter::measure (StereoBlock<float>, std::atomic<float>&);
template void LevelMeter::measure (StereoBlock<double>, std::atomic<float>&);
} // namespace orvanthelium
