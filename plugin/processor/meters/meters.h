// Measures the audio at four points of the signal path, and publishes the results for the editor.
#pragma once

#include "plugin/processor/dsp/meter_sums.h"
#include "plugin/processor/dsp/sample_delay.h"
#include "plugin/processor/meters/meter_values.h"

namespace orvanthelium
{
// While a switch is on, both outputs carry only that part of the signal.
struct Monitoring
{
    bool midSolo = false, sideSolo = false;
};

// For the audio thread. Blocks are only read, and are no longer than the prepared size.
class Meters
{
public:
    explicit Meters (MeterValues& valuesToPublish) : published (valuesToPublish) {}

    void prepare (double sampleRate, int maximumBlockSize);

    // For every block: moves the shown correlation along its ramp, and asks whether a window is open.
    void beginBlock (int numSamples);

    // While nobody watches, none of the calls below is needed. The first measurement after that time starts
    // afresh.
    bool isWatched() const { return watched; }

    // Keeps the sum of the split bands, before the bands are processed in place. It waits for as many samples
    // as the processed bands will come late.
    template <typename Sample>
    void keepSplit (std::span<const StereoBlock<Sample>> bands, int delay);

    // Measures the level of the sum that `keepSplit` has kept, and that of the processed bands' sum.
    template <typename Sample>
    void measureLevels (StereoBlock<Sample> summedBands);

    template <typename Sample>
    void measureOutputCorrelation (StereoBlock<Sample> output, int numOutputChannels);

    template <typename Sample>
    void pushAnalyserFeeds (StereoBlock<Sample> monitored, Monitoring monitoring);

private:
    MeterValues& published;
    bool watched = false, correlationStartsAnew = false;
    GainMatchMeter levels;
    PerPrecision<StereoBuffer> splitSums;
    SampleDelay splitDelayL, splitDelayR;
    juce::SmoothedValue<float> outputCorrelation;
    StereoBuffer<float> midAndSide;
};
} // namespace orvanthelium
