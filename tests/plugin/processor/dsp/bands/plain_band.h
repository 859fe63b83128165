// A band the slow and obvious way, with whole copies, the framework's delay lines and the C library's
// logarithms: the yardstick for BandProcessor and its limiter.
#pragma once

#include "plugin/processor/dsp/bands/band_processor.h"
#include "tests/plugin/processor/dsp/plain_delay.h"
#include "tests/plugin/processor/dsp/signals.h"

namespace orvanthelium
{
class PlainLimiter
{
public:
    explicit PlainLimiter (double rate) : sampleRate (rate), history (std::size_t (0.02 * rate)) {}

    void setOwnStrength()
    {
        attack = 0.01;
        release = 0.14;
        slope = 1.0f / 6 - 1;
        fullSlope = false;
    }

    void setStrength (float target, bool useFullSlope)
    {
        attack = (20 - target * 19.9f / 100) * 0.001;
        release = (target * 140 / 100 + 10) * 0.001;
        slope = 1 / (target * 2.99f / 100 + 1.01f) - 1;
        fullSlope = useFullSlope;
    }

    template <typename Sample>
    void process (const Signal<Sample>& band, std::vector<Sample>& side)
    {
        const auto oldCount = history.size();
        for (std::size_t i = 0; i < band.size(); ++i)
        {
            const auto reduction = computeGain (float (band.left[i]), float (band.right[i]));
            const auto a = std::exp (-1 / ((state > reduction ? attack : release) * sampleRate));
            state = (1 - a) * reduction + a * state;
            history.push_back (float (state));
        }
        drawRamps (oldCount);

        lookahead.process (side, int (0.005 * sampleRate));
        for (std::size_t i = 0; i < side.size(); ++i)
            side[i] = float (side[i]) * juce::Decibels::decibelsToGain (history[i]);
        history.erase (history.begin(), history.begin() + std::ptrdiff_t (side.size()));
    }

    template <typename Sample>
    void rest (std::vector<Sample>& side)
    {
        lookahead.process (side, int (0.005 * sampleRate));
        std::ranges::fill (history, 0.0f);
        state = 0;
    }

private:
    float computeGain (float left, float right) const
    {
        const auto levelDb = [] (float x)
        { return juce::Decibels::gainToDecibels (std::max (std::abs (x), 1e-6f)); };
        const auto over = levelDb ((left - right) * 0.5f) - levelDb ((left + right) * 0.5f);

        if (over <= -3)
            return 0;
        if (over <= 3)
            return slope * (over + 3) * (over + 3) * 0.5f / 6;
        return fullSlope ? slope * over : slope * over * 0.5f;
    }

    void drawRamps (std::size_t rampLength)
    {
        float next = 0, step = 0;
        auto value = history.rbegin();

        for (; value != history.rend() - std::ptrdiff_t (rampLength); ++value)
        {
            if (*value > next)
                *value = std::exchange (next, next + step);
            else
                next = *value + (step = -*value / float (rampLength));
        }
        for (; value != history.rend() && *value > next; ++value)
            *value = std::exchange (next, next + step);
    }

    double sampleRate, attack = 0, release = 0, state = 0;
    float slope = 0;
    bool fullSlope = false;
    std::vector<float> history;
    PlainDelay lookahead;
};

template <typename Sample>
class PlainBand
{
public:
    explicit PlainBand (double rate) : fs (rate), limiter (rate) { gain.reset (rate, 0.05); }

    void process (Signal<Sample>& band, const BandSettings& settings)
    {
        limiter.setOwnStrength();
        if (settings.modeS)
            limiter.setStrength (settings.correlationTarget, true);
        if (settings.modeC)
            limiter.setStrength (settings.correlationTarget, false);
        gain.setTargetValue (juce::Decibels::decibelsToGain (Sample (settings.gainDb)));

        auto dry = band, wet = band;
        const auto latency = int (fs * 0.005);
        dryLeft.process (dry.left, latency);
        dryRight.process (dry.right, latency);

        spread (wet, settings);
        for (std::size_t i = 0; settings.gainOn && i < wet.size(); ++i)
        {
            wet.left[i] *= gain.getNextValue();
            wet.right[i] *= gain.getCurrentValue();
        }
        const auto width = settings.widthPercent / 100;
        scale (wet, 1, settings.multiply && width > 1 ? (width - 1) * 3 + 1 : width);
        depth (wet, settings.depthPercent);
        const auto levels = limit (wet, settings);

        if (settings.powerOn && ! settings.bypass)
        {
            band = wet;
            std::tie (sideLevelInDb, sideLevelOutDb) = levels;
        }
        else if (! settings.truePhase)
        {
            band = dry;
        }
    }

    float sideLevelInDb = -60, sideLevelOutDb = -60;

private:
    static void scale (Signal<Sample>& signal, Sample midFactor, Sample sideFactor)
    {
        for (std::size_t i = 0; i < signal.size(); ++i)
        {
            const auto mid = (signal.left[i] + signal.right[i]) / 2 * midFactor;
            const auto side = (signal.left[i] - signal.right[i]) / 2 * sideFactor;
            signal.left[i] = mid + side;
            signal.right[i] = mid - side;
        }
    }

    static void add (Signal<Sample>& target, const Signal<Sample>& source, Sample factor)
    {
        for (std::size_t i = 0; i < target.size(); ++i)
        {
            target.left[i] += factor * source.left[i];
            target.right[i] += factor * source.right[i];
        }
    }

    static void addSideOf (Signal<Sample>& band, Signal<Sample> source, Sample factor)
    {
        scale (source, 0, 1);
        add (band, source, factor);
    }

    static void negate (std::vector<Sample>& channel)
    {
        std::ranges::transform (channel, channel.begin(), std::negate());
    }

    static float levelDb (const std::vector<Sample>& side)
    {
        juce::AudioBuffer<Sample> pair (2, int (side.size()));
        pair.clear();
        pair.copyFrom (0, 0, side.data(), pair.getNumSamples());
        const auto rms = [&] (int channel) { return pair.getRMSLevel (channel, 0, pair.getNumSamples()); };
        return juce::Decibels::gainToDecibels (float ((rms (0) + rms (1)) / 2));
    }

    void spread (Signal<Sample>& band, const BandSettings& settings)
    {
        const auto milliseconds = settings.spreadMilliseconds,
                   wet = milliseconds > 0 ? settings.dryWetSpreadPercent / 100 : 0;
        const auto delay = int (fs / 1000 * milliseconds);

        auto unheard = band;
        if (! settings.mode2 && ! settings.mode3)
            lineA.process (unheard.left, delay);
        if (! settings.mode1 && ! settings.mode2 && ! settings.mode3)
            lineB.process (unheard.right, delay);
        if (! settings.mode3)
        {
            unheard = band;
            lineC.process (unheard.right, delay);
            lineD.process (unheard.left, delay);
        }

        if (settings.mode1)
        {
            auto copy = band;
            lineB.process (copy.right, delay);
            addSideOf (band, copy, wet);
        }
        if (settings.mode3)
        {
            auto a = band, b = band;
            lineA.process (a.left, delay);
            lineB.process (b.right, delay);
            lineC.process (a.right, int (double (milliseconds * 7.619f / 40) * fs / 1000));
            lineD.process (b.left, int (double (milliseconds * 1.95f / 40) * fs / 1000));
            negate (b.right);
            add (a, b, 1);
            addSideOf (band, a, wet);
        }
        if (settings.mode2)
        {
            auto mid = band;
            scale (mid, 1, 0);
            lineA.process (mid.left, delay);
            lineB.process (mid.right, delay);
            negate (mid.right);
            addSideOf (band, mid, wet);
        }
    }

    void depth (Signal<Sample>& band, float percent)
    {
        auto a = band, b = band;
        depthRight.process (b.right, int (fs / 1000 * 27));
        depthLeft.process (a.left, int (fs / 1000 * 27));
        addSideOf (a, b, 1);
        addSideOf (band, a, percent / 100 * 0.5f);
    }

    // Returns the side's levels before and after.
    std::pair<float, float> limit (Signal<Sample>& band, const BandSettings& settings)
    {
        auto mid = band, side = band;
        scale (mid, 1, 0);
        scale (side, 0, 1);
        const auto levelIn = levelDb (side.left);

        auto limited = side.left, lateMid = mid.left;
        settings.limit ? limiter.process (band, limited) : limiter.rest (limited);
        sideDelay.process (side.left, int (fs * 0.005));
        midDelay.process (lateMid, int (fs * 0.005));
        if (settings.limit)
            side.left = limited;
        if (! settings.truePhase)
            mid.left = lateMid;
        const auto levelOut =
            settings.limit && settings.correlationTarget > 0 ? levelDb (side.left) : levelIn;

        mid.right = mid.left;
        side.right = side.left;
        negate (side.right);
        band = mid;
        add (band, side, 1);
        return { levelIn, levelOut };
    }

    double fs;
    PlainLimiter limiter;
    juce::SmoothedValue<Sample> gain { 1 };
    PlainDelay lineA, lineB, lineC, lineD, midDelay, sideDelay, depthLeft, depthRight, dryLeft, dryRight;
};
} // namespace orvanthelium
