// The crossovers built from the framework's filters, one pass each: the yardstick for BandSplitter.
#pragma once

#include "plugin/processor/dsp/crossovers/band_splitter.h"
#include "tests/plugin/processor/dsp/plain_delay.h"
#include "tests/plugin/processor/dsp/plain_fade.h"
#include "tests/plugin/processor/dsp/signals.h"

namespace orvanthelium
{
class PlainLinkwitzRiley
{
public:
    using Type = juce::dsp::LinkwitzRileyFilterType;

    PlainLinkwitzRiley (Type type, double sampleRate)
    {
        filter.setType (type);
        filter.prepare ({ sampleRate, 1, 2 });
    }

    void clear() { filter.reset(); }

    template <typename Sample>
    void process (Signal<Sample>& signal, float cutoffHz)
    {
        filter.setCutoffFrequency (cutoffHz);
        for (std::size_t i = 0; i < signal.size(); ++i)
        {
            signal.left[i] = filter.processSample (0, float (signal.left[i]));
            signal.right[i] = filter.processSample (1, float (signal.right[i]));
        }
        filter.snapToZero();
    }

private:
    juce::dsp::LinkwitzRileyFilter<float> filter;
};

template <typename Sample>
class PlainSplitter
{
public:
    using Bands = std::vector<Signal<Sample>>;

    explicit PlainSplitter (double rate) : sampleRate (rate) {}

    Bands split (const Signal<Sample>& input, const SplitSettings& settings)
    {
        Bands bands (std::size_t (settings.bandCount), input);
        clearJoiningStages (bands.size() - 1, settings.linearPhase);
        if (bands.size() > 1 && settings.linearPhase)
            splitLinearPhase (bands, settings.frequencies);
        else if (bands.size() > 1)
            splitLinkwitzRiley (bands, settings.frequencies);
        return bands;
    }

private:
    using Filter = juce::dsp::FIR::Filter<Sample>;

    // Both sets of filters hear everything, so either can take a new cutoff while the other fades out.
    struct Stage
    {
        std::array<Filter, 2> filters, oldFilters;
        float cutoffHz = 0;
        PlainFade fade { 512 };
        PlainDelay complement[2];
    };

    void clearJoiningStages (std::size_t count, bool linearPhase)
    {
        if (std::exchange (ranLinearPhase, linearPhase) != linearPhase)
            runningStages = 0;

        const std::vector<PlainLinkwitzRiley*> filters[] { { &low1, &high1 },
                                                           { &low2, &high2, &allpassLower },
                                                           { &low3, &high3, &allpassUpper } };
        PlainDelay* const alignments[] { nullptr, lowBandDelay, secondBandDelay };
        for (auto stage = std::exchange (runningStages, count); stage < count; ++stage)
        {
            for (auto* filter : filters[stage])
                filter->clear();
            stages[stage].cutoffHz = 0; // makes new filters
            for (const auto channel : { 0, 1 })
            {
                stages[stage].complement[channel].clear();
                if (stage > 0)
                    alignments[stage][channel].clear();
            }
        }
    }

    void splitLinkwitzRiley (Bands& bands, CrossoverFrequencies cutoffs)
    {
        if (bands.size() == 4)
        {
            low2.process (bands[1], cutoffs[1]);
            allpassLower.process (bands[1], cutoffs[2]);
            high2.process (bands[2], cutoffs[1]);
            allpassUpper.process (bands[2], cutoffs[0]);
            bands[0] = bands[1];
            bands[3] = bands[2];
            low3.process (bands[2], cutoffs[2]);
            high3.process (bands[3], cutoffs[2]);
        }

        low1.process (bands[0], cutoffs[0]);
        high1.process (bands[1], cutoffs[0]);

        if (bands.size() == 3)
        {
            allpassLower.process (bands[0], cutoffs[1]);
            bands[2] = bands[1];
            low2.process (bands[1], cutoffs[1]);
            high2.process (bands[2], cutoffs[1]);
        }
    }

    void splitLinearPhase (Bands& bands, CrossoverFrequencies cutoffs)
    {
        runStage (stages[0], bands[0], bands[1], cutoffs[0], 1440, 720);
        if (bands.size() >= 3)
        {
            runStage (stages[1], bands[1], bands[2], cutoffs[1], 256, 128);
            delay (lowBandDelay, bands[0], bands.size() == 3 ? 128 : 192);
        }
        if (bands.size() == 4)
        {
            runStage (stages[2], bands[2], bands[3], cutoffs[2], 128, 64);
            delay (secondBandDelay, bands[1], 64);
        }
    }

    void runStage (Stage& stage, Signal<Sample>& lower, Signal<Sample>& upper, float cutoffHz,
                   std::size_t order, int complementDelay)
    {
        const auto taps = juce::dsp::FilterDesign<Sample>::designFIRLowpassWindowMethod (
            cutoffHz, sampleRate, order, juce::dsp::WindowingFunction<Sample>::hamming, 2);

        if (stage.cutoffHz == 0)
        {
            for (auto* filters : { &stage.filters, &stage.oldFilters })
                *filters = { Filter (taps), Filter (taps) };
            stage.cutoffHz = cutoffHz;
            stage.fade.position = stage.fade.length;
        }
        else if (cutoffHz != stage.cutoffHz && stage.fade.isFinished())
        {
            std::swap (stage.filters, stage.oldFilters);
            stage.filters[0].coefficients = stage.filters[1].coefficients = taps;
            stage.cutoffHz = cutoffHz;
            stage.fade.position = 0;
        }

        upper = lower;
        delay (stage.complement, upper, complementDelay);
        for (std::size_t i = 0; i < lower.size(); ++i)
        {
            const auto weight = stage.fade.next (true);
            const auto filtered = [&] (std::size_t channel, Sample input)
            {
                const auto old = stage.oldFilters[channel].processSample (input);
                return Sample (std::lerp (old, stage.filters[channel].processSample (input), weight));
            };
            upper.left[i] -= lower.left[i] = filtered (0, lower.left[i]);
            upper.right[i] -= lower.right[i] = filtered (1, lower.right[i]);
        }
    }

    static void delay (PlainDelay (&lines)[2], Signal<Sample>& signal, int samples)
    {
        lines[0].process (signal.left, samples);
        lines[1].process (signal.right, samples);
    }

    using enum juce::dsp::LinkwitzRileyFilterType;

    double sampleRate;
    std::size_t runningStages = 0;
    bool ranLinearPhase = false;
    PlainLinkwitzRiley low1 { lowpass, sampleRate }, high1 { highpass, sampleRate };
    PlainLinkwitzRiley low2 { lowpass, sampleRate }, high2 { highpass, sampleRate };
    PlainLinkwitzRiley low3 { lowpass, sampleRate }, high3 { highpass, sampleRate };
    PlainLinkwitzRiley allpassLower { allpass, sampleRate }, allpassUpper { allpass, sampleRate };
    Stage stages[3];
    PlainDelay lowBandDelay[2], secondBandDelay[2];
};
} // namespace orvanthelium
