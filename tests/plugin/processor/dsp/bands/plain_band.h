// A band the slow and obvious way, with whole copies, the framework's delay lines and the C library's
// logarithms: the yardstick for BandProcessor and its limiter.
#pragma once

#include "plugin/processor/dsp/bands/band_processor.h"
#include "tests/plugin/processor/dsp/plain_delay.h"
#include "tests/plugin/processor/dsp/plain_fade.h"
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

        for (std::size_t i = 0; i < side.size(); ++i)
            side[i] = float (side[i]) * juce::Decibels::decibelsToGain (history[i]);
        history.erase (history.begin(), history.begin() + std::ptrdiff_t (side.size()));
    }

    void rest()
    {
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
};

template <typename Sample>
class PlainBand
{
public:
    explicit PlainBand (double rate)
        : fs (rate), limiter (rate), effect { int (rate * 0.01) }, limiting { int (rate * 0.01), 0 }
    {
        modes.fill (limiting);
        for (auto* factor : { &gain, &width, &dryWet, &depthAmount })
            factor->reset (rate, 0.05);
    }

    void process (Signal<Sample>& band, const BandSettings& settings)
    {
        limiter.setOwnStrength();
        if (settings.modeS)
            limiter.setStrength (settings.correlationTarget, true);
        if (settings.modeC)
            limiter.setStrength (settings.correlationTarget, false);

        auto dry = band, wet = band;
        const auto latency = int (fs * 0.005);
        dryLeft.process (dry.left, latency);
        dryRight.process (dry.right, latency);
        if (settings.truePhase)
            dry = band;

        spread (wet, settings);
        gain.setTargetValue (juce::Decibels::decibelsToGain (settings.gainOn ? settings.gainDb : 0));
        const auto gains = next (gain, wet.size());
        scale (wet, gains, gains);
        const auto factor = settings.widthPercent / 100;
        width.setTargetValue (settings.multiply && factor > 1 ? (factor - 1) * 3 + 1 : factor);
        scale (wet, constant (1), next (width, wet.size()));
        depth (wet, settings.depthPercent);
        const auto levels = limit (wet, settings);

        const bool isWet = settings.powerOn && ! settings.bypass;
        if (isWet)
            std::tie (sideLevelInDb, sideLevelOutDb) = levels;
        else
            sideLevelOutDb = sideLevelInDb;
        for (std::size_t i = 0; i < band.size(); ++i)
        {
            const auto weight = effect.next (isWet);
            band.left[i] = Sample (std::lerp (dry.left[i], wet.left[i], weight));
            band.right[i] = Sample (std::lerp (dry.right[i], wet.right[i], weight));
        }
    }

    float sideLevelInDb = -60, sideLevelOutDb = -60;

private:
    using Factors = std::vector<double>;
    using Ramp = juce::SmoothedValue<double>;

    static constexpr std::size_t longestBlock = 2000;
    static Factors constant (double factor) { return Factors (longestBlock, factor); }

    static Factors next (Ramp& factor, std::size_t count)
    {
        Factors factors (count);
        std::ranges::generate (factors, [&] { return factor.getNextValue(); });
        return factors;
    }

    static void scale (Signal<Sample>& signal, const Factors& midFactors, const Factors& sideFactors)
    {
        for (std::size_t i = 0; i < signal.size(); ++i)
        {
            const auto mid = (signal.left[i] + signal.right[i]) / 2 * Sample (midFactors[i]);
            const auto side = (signal.left[i] - signal.right[i]) / 2 * Sample (sideFactors[i]);
            signal.left[i] = mid + side;
            signal.right[i] = mid - side;
        }
    }

    static void add (Signal<Sample>& target, const Signal<Sample>& source)
    {
        for (std::size_t i = 0; i < target.size(); ++i)
        {
            target.left[i] += source.left[i];
            target.right[i] += source.right[i];
        }
    }

    static void addSideOf (Signal<Sample>& band, Signal<Sample> source, const Factors& factors)
    {
        scale (source, constant (0), factors);
        add (band, source);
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

    using SpreadDelays = std::array<int, 3>;

    // Each is heard through two lines while its delay changes.
    struct Echo
    {
        PlainDelay line, oldLine;
    };

    void delay (Echo& echo, std::vector<Sample>& samples, std::size_t whichDelay)
    {
        auto old = samples;
        echo.line.process (samples, delays[whichDelay]);
        echo.oldLine.process (old, oldDelays[whichDelay]);
        auto fade = delayFade;
        for (std::size_t i = 0; i < samples.size(); ++i)
            samples[i] = Sample (std::lerp (old[i], samples[i], fade.next (true)));
    }

    void spread (Signal<Sample>& band, const BandSettings& settings)
    {
        const auto ms = settings.spreadMilliseconds;
        const SpreadDelays wanted { int (fs / 1000 * ms), int (double (ms * 7.619f / 40) * fs / 1000),
                                    int (double (ms * 1.95f / 40) * fs / 1000) };
        if (ms > 0 && wanted != delays && delayFade.isFinished())
        {
            oldDelays = std::exchange (delays, wanted);
            if (std::ranges::any_of (modes, [] (PlainFade& mode) { return mode.position > 0; }))
                delayFade.position = 0;
        }

        dryWet.setTargetValue (settings.dryWetSpreadPercent / 100);
        std::array<Factors, 3> amounts;
        amounts.fill (next (dryWet, band.size()));
        for (std::size_t mode = 0; const bool isOn : { settings.mode1, settings.mode2, settings.mode3 })
        {
            for (auto& amount : amounts[mode])
                amount *= modes[mode].next (isOn && ms > 0);
            ++mode;
        }

        auto haas = band;
        delay (echoes[0], haas.right, 0);
        addSideOf (band, haas, amounts[0]);

        auto a = band, b = band;
        delay (echoes[1], a.left, 0);
        delay (echoes[2], b.right, 0);
        delay (echoes[3], a.right, 1);
        delay (echoes[4], b.left, 2);
        negate (b.right);
        add (a, b);
        addSideOf (band, a, amounts[2]);

        auto mid = band;
        scale (mid, constant (1), constant (0));
        delay (echoes[5], mid.left, 0);
        mid.right = mid.left;
        negate (mid.right);
        addSideOf (band, mid, amounts[1]);

        for (std::size_t i = 0; i < band.size(); ++i)
            delayFade.next (true);
    }

    void depth (Signal<Sample>& band, float percent)
    {
        auto a = band, b = band;
        depthRight.process (b.right, int (fs / 1000 * 27));
        depthLeft.process (a.left, int (fs / 1000 * 27));
        addSideOf (a, b, constant (1));
        depthAmount.setTargetValue (percent / 100 * 0.5f);
        addSideOf (band, a, next (depthAmount, band.size()));
    }

    // Returns the side's levels before and after.
    std::pair<float, float> limit (Signal<Sample>& band, const BandSettings& settings)
    {
        auto mid = band, side = band;
        scale (mid, constant (1), constant (0));
        scale (side, constant (0), constant (1));
        sideDelay.process (side.left, int (fs * 0.005));
        const auto levelIn = levelDb (side.left);

        auto limited = side.left, lateMid = mid.left;
        settings.limit || limiting.position > 0 ? limiter.process (band, limited) : limiter.rest();
        midDelay.process (lateMid, int (fs * 0.005));
        for (std::size_t i = 0; i < band.size(); ++i)
            side.left[i] = Sample (std::lerp (side.left[i], limited[i], limiting.next (settings.limit)));
        if (! settings.truePhase)
            mid.left = lateMid;
        const auto levelOut =
            settings.limit && settings.correlationTarget > 0 ? levelDb (side.left) : levelIn;

        mid.right = mid.left;
        side.right = side.left;
        negate (side.right);
        band = mid;
        add (band, side);
        return { levelIn, levelOut };
    }

    double fs;
    PlainLimiter limiter;
    PlainFade effect, limiting, delayFade { 512 };
    std::array<PlainFade, 3> modes;
    Ramp gain { 1 }, width { 1 }, dryWet { 1 }, depthAmount { 0 };
    SpreadDelays delays {}, oldDelays {};
    std::array<Echo, 6> echoes;
    PlainDelay midDelay, sideDelay, depthLeft, depthRight, dryLeft, dryRight;
};
} // namespace orvanthelium
