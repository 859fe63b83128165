// The limiter: its delay, its ceiling, its release and its link.
#include "bridges/effects/limiter.h"

#include "tests/bridges/tones.h"
#include "tests/support/allocation_watch.h"

#include <gtest/gtest.h>

using namespace bridges;
using namespace test;

namespace
{
constexpr int kRate = 44100;
const double kHalfInDb = 20 * std::log10 (0.5);

struct Stereo
{
    Samples left, right;
};

Stereo through (Limiter& limiter, Stereo signal)
{
    limiter.process ({ signal.left.data(), signal.right.data() }, int (signal.left.size()));
    return signal;
}

Stereo limited (int factor, const LimiterSettings& settings, Stereo signal)
{
    Limiter limiter (kRate, factor);
    limiter.tune (settings);
    return through (limiter, std::move (signal));
}
} // namespace

TEST (Limiter, onlyDelaysASignalBelowTheThresholdBySixSamplesWithEveryFactorButOne)
{
    const Stereo input { scaled (sine (500, 1000, kRate), 0.9), scaled (noise (500, 1), 0.3) };
    for (const int factor : { 0, 1, 2, 3, 8 })
    {
        const auto delay = factor == 1 ? 0 : 6;
        Limiter limiter (kRate, factor);
        const auto output = through (limiter, input);

        EXPECT_EQ (limiter.latency(), delay);
        EXPECT_EQ (output.left, delayed (input.left, delay)) << factor;
        EXPECT_EQ (output.right, delayed (input.right, delay)) << factor;
        EXPECT_EQ (limiter.gainDb(), 0);
    }
}

TEST (Limiter, passesAFullScaleSineAtFactorEightAndHoldsALouderOneThereBeforeAnyTuning)
{
    for (const double level : { 1.0, 4.0 })
    {
        Limiter limiter (kRate, 8);
        const auto input = scaled (sine (4500, 1000, kRate), level);
        const auto output = through (limiter, { input, input }).left;
        EXPECT_NEAR (levelAt (std::span (output).last (4410), 1000, kRate), 0, 0.05) << level;
    }
}

TEST (Limiter, letsNoSampleExceedTheThresholdAfterTheInputGain)
{
    for (const int factor : { 1, 2, 8 })
        for (const double release : { -1.0, 0.0, 20.0 })
        {
            const auto output = limited (factor, { kHalfInDb, 0, 12, release },
                                         { noise (3000, 1), scaled (noise (3000, 2), 0.01) });
            EXPECT_LE (peakOf (output.left), 0.5 + 1e-15) << factor << " " << release;
            EXPECT_GT (peakOf (output.left), 0.35) << factor << " " << release;
            EXPECT_NEAR (peakOf (output.right), 0.0398, 1e-4) << factor << " " << release;
        }
}

TEST (Limiter, appliesTheInputGainToBothChannelsWithoutReportingIt)
{
    Limiter limiter (kRate, 1);
    limiter.tune ({ .inputGainDb = kHalfInDb });
    const auto output = through (limiter, { { 1.5 }, { -0.5 } });

    EXPECT_NEAR (output.left[0], 0.75, 1e-12);
    EXPECT_NEAR (output.right[0], -0.25, 1e-12);
    EXPECT_EQ (limiter.gainDb(), 0);
}

TEST (Limiter, seesThePeaksBetweenSamplesOnlyWithAFactor)
{
    // Every sample is 3 dB below the crest.
    const auto input = sine (400, kRate / 4.0, kRate, std::numbers::pi / 4);
    const auto settledLevel = [&] (int factor)
    {
        const auto output = limited (factor, { -2, 1, 0, 0 }, { input, input }).left;
        return levelAt (std::span (output).last (200), kRate / 4.0, kRate);
    };

    EXPECT_NEAR (settledLevel (1), 0, 1e-9);
    EXPECT_NEAR (settledLevel (8), -2, 0.2);
}

TEST (Limiter, holdsThePeakBetweenTwoSamplesUntilBothHavePassed)
{
    Samples input (30);
    input[10] = input[11] = 1;
    const auto output = limited (8, { 0, 1, 0, 0 }, { input, input }).left;

    EXPECT_LT (output[16], 0.85);
    EXPECT_EQ (output[17], output[16]);
}

TEST (Limiter, takesTheGainAtOnceAndReleasesItExponentially)
{
    Samples input (442, 0.1);
    input[0] = 2;
    Limiter limiter (2 * kRate, 1);
    limiter.tune ({ .thresholdDb = kHalfInDb, .link = 0, .releaseMilliseconds = 5 });
    const auto output = through (limiter, { input, Samples (input.size()) }).left;

    EXPECT_NEAR (output[0], 0.5, 1e-12);
    for (const int i : { 1, 100, 441 })
        EXPECT_NEAR (output[i], 0.1 * (1 - 0.75 * std::exp (-i / 441.0)), 1e-12) << i;
    EXPECT_NEAR (limiter.gainDb(), 20 * std::log10 (1 - 0.75 / std::numbers::e), 1e-9);
}

TEST (Limiter, lowersTheQuietChannelByTheLink)
{
    for (const auto& [link, quietGain] :
         { std::pair { 0.0, 1.0 }, { 0.5, 1 / 2.25 }, { 1.0, 0.25 }, { 7.0, 0.25 } })
    {
        Limiter limiter (kRate, 1);
        limiter.tune ({ .link = link });
        const auto output = through (limiter, { { 0.5 }, { -4 } });

        EXPECT_NEAR (output.left[0], 0.5 * quietGain, 1e-12) << link;
        EXPECT_NEAR (output.right[0], -1, 1e-12) << link;
        EXPECT_NEAR (limiter.gainDb(), 2 * kHalfInDb, 1e-9) << link;
    }
}

TEST (Limiter, recoversFromSamplesThatAreNotFinite)
{
    Samples input (2000, 0.5);
    input[3] = std::numeric_limits<double>::infinity();
    input[30] = std::numeric_limits<double>::quiet_NaN();
    for (const int factor : { 1, 4 })
        EXPECT_NEAR (limited (factor, { .releaseMilliseconds = 1 }, { input, input }).left.back(), 0.5, 1e-9);
}

TEST (Limiter, givesTheSameInCallsOfAnyLengthAndAllocatesNothing)
{
    const LimiterSettings settings { -10, 0.5, 3, 2 };
    Stereo signal { noise (600, 1), noise (600, 2) };
    const auto expected = limited (8, settings, signal);

    Limiter limiter (kRate, 8);
    const auto processAll = [&]
    {
        int done = 0;
        for (const int count : { 1, 2, 0, 64, 5, 528 })
        {
            limiter.tune (settings);
            limiter.process ({ &signal.left[done], &signal.right[done] }, count);
            limiter.gainDb();
            done += count;
        }
    };

    EXPECT_EQ (allocationsDuring (processAll), 0);
    EXPECT_EQ (signal.left, expected.left);
    EXPECT_EQ (signal.right, expected.right);
}
