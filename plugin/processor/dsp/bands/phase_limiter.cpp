// Lowers a band's side signal where it comes near the mid, which works against a negative correlation.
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

// On purpose longer than the look-ahead of 5 ms: a reduction is complete 15 ms behind its cause.
constexpr double rampSeconds = 0.02;

// Levels stop at -100 dB. So silence counts as equally loud in mid and side and is lowered a little, on
// purpose, and a NaN counts as silence and never reaches the limiter's state.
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

    // With half the slope the reduction drops to half of its value where the knee ends.
    const auto aboveKnee = slope * (strength.fullSlope ? 1.0f : 0.5f) * sideOverMidDb;

    return sideOverMidDb > halfKneeDb ? aboveKnee : intoKnee > 0 ? withinKnee : 0;
}

int bandLatency (double sampleRate)
{
    return int (sampleRate * 0.005);
}

void PhaseLimiter::prepare (double newSampleRate, int maximumBlockSize)
{
    sampleRate = newSampleRate;
    updateCoefficients();
    smoothedDb = 0;

    gainRamp.prepare (int (rampSeconds * sampleRate), maximumBlockSize);
    gains.resize (std::size_t (maximumBlockSize));
}

void PhaseLimiter::clear()
{
    smoothedDb = 0;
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
    bridges::runOn (instructions, [=]<int> { applyGains (gainsDb, side); });
}

void PhaseLimiter::rest()
{
    if (std::exchange (smoothedDb, 0) != 0)
        gainRamp.clear();
}

// Smooths the gain reductions by a one-pole filter: with the attack while the gain falls, with the release
// while it rises. Both results are computed, which saves a branch. The faster one always moves further, so
// with a faster attack the lower result is right in both directions, and with a faster release the higher.
void PhaseLimiter::applyBallistics (std::span<float> reductionsDb)
{
    const auto follow = [&] (auto choose)
    {
        auto smoothed = smoothedDb;
        for (auto& reduction : reductionsDb)
        {
            // GCC fuses the first product with the addition. With the recursive one in that place, the
            // feedback loop is a single multiply-add.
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
} // namespace orvanthelium
