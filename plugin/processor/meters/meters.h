// Measures the audio at four points of its road, and publishes the results for the editor.
#pragma once

#include "plugin/processor/dsp/meters.h"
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

    // Moves the shown correlation along its ramp.
    void advance (int numSamples);

    template <typename Sample>
    void measureSplitLevel (StereoBlock<Sample> bandsAsSplit)
    {
        splitMeter.measure (bandsAsSplit, published.splitLevelDb);
    }

    template <typename Sample>
    void measureOutputLevel (StereoBlock<Sample> summedBands)
    {
        outputMeter.measure (summedBands, published.outputLevelDb);
    }

    template <typename Sample>
    void measureOutputCorrelation (StereoBlock<Sample> output, int numOutputChannels)
    {
        outputCorrelation.setTargetValue (computeCorrelation (output, numOutputChannels));
    }

    template <typename Sample>
    void pushAnalyserFeeds (StereoBlock<Sample> monitored, Monitoring monitoring);

private:
    MeterValues& published;
    LevelMeter splitMeter, outputMeter;
    juce::SmoothedValue<float> outputCorrelation;
    StereoBuffer<float> midAndSide;
};
} // namespace orvanthelium
