// The oversampler: its delay, its response, and what the block function gets.
#include "bridges/effects/oversampler.h"

#include "tests/bridges/tones.h"
#include "tests/support/allocation_watch.h"

#include <gtest/gtest.h>

using namespace bridges;
using namespace test;

namespace
{
constexpr int kRate = 44100;

void leaveAlone (StereoChannels, int) {}

// The left channel's result, for a silent right one.
Samples through (Oversampler&& oversampler, Samples left)
{
    Samples right (left.size());
    oversampler.process ({ left.data(), right.data() }, int (left.size()));
    EXPECT_EQ (peakOf (right), 0);
    return left;
}

// Over a tenth of a second, after the filters have settled.
double levelThrough (Oversampler&& oversampler, double hertzIn, double hertzOut)
{
    const auto output = through (std::move (oversampler), sine (4500, hertzIn, kRate));
    return levelAt (std::span (output).last (4410), hertzOut, kRate);
}
} // namespace

TEST (Oversampler, delaysBySixSamplesWithEveryFactorButOne)
{
    for (const int factor : { -3, 0, 1, 2, 3, 4, 8, 16, 1 << 30 })
    {
        const auto delay = factor == 1 ? 0 : 6;
        EXPECT_EQ (Oversampler (16, factor, leaveAlone).latency(), delay);

        Samples impulse (41);
        impulse[20 - delay] = 1;
        const auto response = through ({ 16, factor, leaveAlone }, impulse);

        EXPECT_LT (largestDifference (response, Samples (response.rbegin(), response.rend())), 1e-14)
            << factor;
        EXPECT_GT (response[20], 0.9) << factor;
        if (factor <= 1)
        {
            EXPECT_EQ (response, delayed (impulse, delay));
        }
    }
}

TEST (Oversampler, isFlatUpTo20Kilohertz)
{
    EXPECT_NEAR (levelThrough ({ 64, 8, leaveAlone }, 1000, 1000), 0, 0.05);
    for (const int factor : { 2, 3, 8 })
        for (int hertz = 1000; hertz <= 20000; hertz += 1000)
            EXPECT_NEAR (levelThrough ({ 64, factor, leaveAlone }, hertz, hertz), 0, 0.35)
                << factor << " " << hertz;
}

TEST (Oversampler, keepsWhatTheFunctionMakesAboveTheAudioBandFromFoldingBack)
{
    const auto cube = [] (StereoChannels channels, int count)
    {
        for (auto& sample : std::span (channels[0], count))
            sample *= sample * sample;
    };

    // The third harmonic of 13 kHz is a quarter of full scale, and would fold back to 5.1 kHz.
    EXPECT_NEAR (levelThrough ({ 64, 1, cube }, 13000, 5100), -12.04, 0.01);
    EXPECT_LT (levelThrough ({ 64, 8, cube }, 13000, 5100), -30);
    EXPECT_NEAR (levelThrough ({ 64, 8, cube }, 1000, 3000), -12.04, 0.2);
}

TEST (Oversampler, handsTheFunctionEachBlockTimesTheFactor)
{
    struct Case
    {
        int length, factor, count;
        std::vector<int> expected;
    };
    for (const auto& c : { Case { 64, 8, 64, { 512 } },
                           { 64, 3, 5, { 15 } },
                           { 64, 1, 64, { 64 } },
                           { 64, 0, 64, { 64 } },
                           { 64, 2, 150, { 128, 128, 44 } },
                           { 0, 2, 2, { 2, 2 } } })
    {
        std::vector<int> counts;
        through ({ c.length, c.factor, [&] (StereoChannels, int count) { counts.push_back (count); } },
                 Samples (c.count));
        EXPECT_EQ (counts, c.expected) << c.factor;
    }
}

TEST (Oversampler, givesTheSameInCallsOfAnyLengthAndAllocatesNothing)
{
    auto left = noise (600, 1), right = noise (600, 2);
    const auto expectedLeft = through ({ 600, 4, leaveAlone }, left);
    const auto expectedRight = through ({ 600, 4, leaveAlone }, right);

    Oversampler oversampler (64, 4, leaveAlone);
    const auto processAll = [&]
    {
        int done = 0;
        for (const int count : { 1, 2, 0, 64, 5, 300, 228 })
        {
            oversampler.process ({ &left[done], &right[done] }, count);
            done += count;
        }
    };

    EXPECT_EQ (allocationsDuring (processAll), 0);
    EXPECT_EQ (left, expectedLeft);
    EXPECT_EQ (right, expectedRight);
}
