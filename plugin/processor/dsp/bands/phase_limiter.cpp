// Lowers a band's side signal where it comes near the mid, which keeps the correlation from turning negative.
#include "plugin/processor/dsp/bands/phase_limiter.h"

#include "bridges/vector_dispatch.h"
#include "plugin/processor/dsp/bands/fast_decibels.h"

#include <cmath>
#include <utility>

namespace orvanthelium
{
namespace
{
constexpr float kneeDb = 6, halfKneeDb = kneeDb / 2;
constexpr float silenceDb = -100, silenceLevel = 0.00001f;

// Single precision on purpose: it lies just below 5 ms, which makes 239 samples at 48 kHz.
constexpr float lookaheadSeconds = 0.005f;
constexpr double rampSeconds = 0.02;

// Silence meets this floor in mid and side at once and reads as 0 dB apart: a small constant reduction.
// What is not a number counts as silence too, and so never reaches the limiter's state.
float levelOf (float sample)
{
    const auto level = std::abs (sample);
    return level > silenceLevel ? level : silenceLevel;
}

template <typename Sample>
void findReductions (StereoBlock<Sample> band, LimiterStrength strength, std::span<float> reductionsDb)
{
    for (std::size_t i = 0; i < band.size(); ++i)
    {
        const auto left = float (band.left[i]), right = float (band.right[i]);
        const auto sideOverMid = levelOf (sideOf (left, right)) / levelOf (midOf (left, right));
        reductionsDb[i] = reductionFor (fastDecibels::fromGain (sideOverMid), strength);
    }
}

template <typename Sample>
void applyGains (std::span<const float> gainsDb, std::span<Sample> side)
{
    for (std::size_t i = 0; i < side.size(); ++i)
        side[i] = float (side[i]) * (gainsDb[i] > silenceDb ? fastDecibels::toGain (gainsDb[i]) : 0.0f);
}
} // namespace

LimiterStrength strengthFor (float correlationTarget, bool fullSlope)
{
    const auto attackMilliseconds = 20 - correlationTarget * 19.9f / 100;
    const auto releaseMilliseconds = correlationTarget * 140 / 100 + 10;

    return { .attackSeconds = attackMilliseconds / 1000.0,
             .releaseSeconds = releaseMilliseconds / 1000.0,
             .ratio = correlationTarget * 2.99f / 100 + 1.01f,
             .fullSlope = fullSlope };
}

float reductionFor (float sideOverMidDb, const LimiterStrength& strength)
{
    const auto slope = 1 / strength.ratio - 1;
    const auto intoKnee = sideOverMidDb + halfKneeDb;
    const auto withinKnee = slope * intoKnee * intoKnee * (0.5f / kneeDb);

    // With half the slope the curve steps back where the knee ends.
    const auto aboveKnee = slope * (strength.fullSlope ? 1.0f : 0.5f) * sideOverMidDb;

    return sideOverMidDb > halfKneeDb ? aboveKnee : intoKnee > 0 ? withinKnee : 0;
}

void PhaseLimiter::prepare (double newSampleRate, int maximumBlockSize)
{
    sampleRate = newSampleRate;
    updateCoefficients();
    smoothedDb = 0;

    lookaheadSamples = int (lookaheadSeconds * sampleRate);
    lookaheadDelay.prepare (lookaheadSamples);
    gainRamp.prepare (int (rampSeconds * sampleRate), maximumBlockSize);
    gains.resize (std::size_t (maximumBlockSize));
}

void PhaseLimiter::clear()
{
    smoothedDb = 0;
    lookaheadDelay.clear();
    gainRamp.clear();
}

void PhaseLimiter::setStrength (const LimiterStrength& newStrength)
{
    if (newStrength == strength)
        return;

    strength = newStrength;
    if (sampleRate > 0)
        updateCoefficients();
}

void PhaseLimiter::updateCoefficients()
{
    attackCoefficient = std::exp (-1 / (strength.attackSeconds * sampleRate));
    releaseCoefficient = std::exp (-1 / (strength.releaseSeconds * sampleRate));
}

template <typename Sample>
void PhaseLimiter::process (StereoBlock<Sample> band, std::span<Sample> side)
{
    const auto gainsDb = std::span (gains).first (band.size());

    bridges::runOn (instructions,
                    [=, this]<int>
                    {
                        findReductions (band, strength, gainsDb);
                        applyBallistics (gainsDb);
                    });
    gainRamp.process (gainsDb);
    lookaheadDelay.process (side, lookaheadSamples);
    bridges::runOn (instructions, [=]<int> { applyGains (gainsDb, side); });
}

template <typename Sample>
void PhaseLimiter::rest (std::span<Sample> side)
{
    lookaheadDelay.feed (side);
    if (std::exchange (smoothedDb, 0) != 0)
        gainRamp.clear();
}

// The level follows a lower reading with the attack and a higher one with the release. Both are computed, so
// that there is no branch: when the attack is the faster one, the lower result is the right one either way,
// else the higher.
void PhaseLimiter::applyBallistics (std::span<float> reductionsDb)
{
    const auto follow = [&] (auto choose)
    {
        auto smoothed = smoothedDb;
        for (auto& reduction : reductionsDb)
        {
            // The feedback's product comes first, and so is the one that a fused operation adds to.
            const auto fall = attackCoefficient * smoothed + (1 - attackCoefficient) * reduction;
            const auto rise = releaseCoefficient * smoothed + (1 - releaseCoefficient) * reduction;
            smoothed = choose (fall, rise);
            reduction = float (smoothed);
        }
        smoothedDb = smoothed;
    };

    if (attackCoefficient <= releaseCoefficient)
        follow ([] (double fall, double rise) { return fall < rise ? fall : rise; });
    else
        follow ([] (double fall, double rise) { return fall > rise ? fall : rise; });
}

template void PhaseLimiter::process (StereoBlock<float>, std::span<float>);
template void PhaseLimiter::process (StereoBlock<double>, std::span<double>);
template void PhaseLimiter::rest (std::span<float>);
template void PhaseLimiter::rest (std::span<double>);
} // namespace orvanthelium
