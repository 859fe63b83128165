// The time stretch: lengths, pitch, the attack, and the place of events.
#include "bridges/effects/time_stretch.h"

#include "tests/bridges/tones.h"

#include <gtest/gtest.h>

using namespace test;

namespace
{
constexpr int kRate = 44100, kHop = 441;

struct Stretched
{
    // The source is as long as callers make it.
    Stretched (Samples first, Samples second, double ratio, int rate = kRate)
        : left (std::move (first)), right (std::move (second))
    {
        const auto room = int (left.size());
        frames = bridges::stretchInPlace ({ left.data(), right.data() }, rate,
                                          ratio > 1 ? int (room / ratio) : room, room, ratio);
    }

    Samples left, right;
    int frames;
};
} // namespace

TEST (TimeStretch, givesRoomTimesRatioFramesAndClearsTheRest)
{
    struct Case
    {
        int room;
        double ratio;
        int expected, rate = kRate;
    };
    for (const auto& c : { Case { 1000, 0.5, 500 },
                           { 1000, 2, 1000 },
                           { 3001, 0.75, 2250 },
                           { 3, 0.5, 1 },
                           { 0, 2, 0 },
                           { 1000, 0, 0 },
                           { 1000, -1, 0 },
                           { 1000, std::nan (""), 0 },
                           { 1000, 1e-300, 0 },
                           { 1000, 1e300, 1000 },
                           { 1000, 0.5, 500, 0 },
                           { 1000, 0.5, 500, 2000000000 } })
    {
        const Stretched result (Samples (c.room, 1), Samples (c.room, 1), c.ratio, c.rate);
        ASSERT_EQ (result.frames, c.expected) << c.ratio;
        EXPECT_EQ (peakOf (std::span (result.right).subspan (result.frames)), 0) << c.ratio;
    }
}

TEST (TimeStretch, keepsALevelToTheLastFrameAndTakesNothingFromBeyondTheSource)
{
    for (const double ratio : { 0.4, 0.9, 1.1, 1.5, 4.0 })
    {
        Samples input (6000, 100);
        std::fill_n (input.begin(), int (6000 / std::max (ratio, 1.0)), 1.0);
        const Stretched result (input, input, ratio);
        EXPECT_LT (
            largestDifference (std::span (result.left).first (result.frames), Samples (result.frames, 1)),
            1e-12)
            << ratio;
    }
}

TEST (TimeStretch, keepsPitchAndLevelOfAToneInEitherChannel)
{
    // Plain overlap-add would cancel this one at ratio 1.5.
    const auto tone = sine (8820, 1050, kRate);
    const Samples silence (tone.size());

    for (const double ratio : { 0.5, 1.5, 2.0 })
    {
        const Stretched onLeft (tone, silence, ratio), onRight (silence, tone, ratio);
        EXPECT_NEAR (levelAt (std::span (onLeft.left).first (onLeft.frames), 1050, kRate), 0, 0.01) << ratio;
        EXPECT_EQ (onRight.right, onLeft.left) << ratio;
    }
}

TEST (TimeStretch, keepsTheAttackAndTakesBothChannelsFromTheSamePlaces)
{
    // Mixing and stretching can be swapped only when the channels share their grains.
    const auto a = noise (4000, 1), b = noise (4000, 2);
    Samples sum (4000), difference (4000);
    for (int i = 0; i < 4000; ++i)
    {
        sum[i] = a[i] + b[i];
        difference[i] = a[i] - b[i];
    }

    for (const double ratio : { 0.6, 1.7 })
    {
        Stretched plain (a, b, ratio);
        EXPECT_EQ (largestDifference (std::span (plain.left).first (kHop), std::span (a).first (kHop)), 0);

        std::ranges::transform (plain.left, plain.right, plain.left.begin(), std::plus());
        EXPECT_LT (largestDifference (Stretched (sum, difference, ratio).left, plain.left), 1e-12) << ratio;
    }
}

TEST (TimeStretch, joinsHannGrainsOf20MillisecondsFromWithin5OfTheirPlaces)
{
    // The left channel counts the source's frames, too quietly to have a say in the choice of grains.
    constexpr int rate = 96000, hop = 960, room = 40 * hop;
    constexpr double step = 0x1p-40, ratio = 1.5;
    Samples counter (room);
    for (int i = 0; i < room; ++i)
        counter[i] = i * step;
    const Stretched result (counter, noise (room, 1), ratio, rate);

    // In its middle a grain sounds alone.
    const auto startOf = [&] (int grain) { return result.left[(grain + 1) * hop] / step - hop; };

    double furthest = 0;
    for (int grain = 1; grain < 35; ++grain)
    {
        furthest = std::max (furthest, std::abs (startOf (grain) - grain * hop / ratio));

        const auto risen = std::pow (std::sin (std::numbers::pi / 8), 2);
        EXPECT_NEAR (result.left[grain * hop + hop / 4] / step,
                     std::lerp (startOf (grain - 1) + hop, startOf (grain), risen) + hop / 4, 1e-6)
            << grain;
    }
    EXPECT_LE (furthest, 0.005 * rate);
    EXPECT_GT (furthest, 0.004 * rate);
}

TEST (TimeStretch, movesTheEndOfASoundByTheRatio)
{
    auto input = noise (4000, 1);
    input.resize (10000);

    for (const double ratio : { 0.5, 2.0 })
    {
        const Stretched result (input, input, ratio);
        const auto end = result.left.rend()
                         - std::find_if (result.left.rbegin(), result.left.rend(),
                                         [] (double sample) { return sample != 0; });
        EXPECT_NEAR (double (end), 4000 * ratio, 2 * kHop) << ratio;
    }
}

TEST (TimeStretch, leavesAFastDecayAsItIsAtRatioOne)
{
    auto input = sine (3000, 1050, kRate);
    const auto hiss = noise (3000, 1);
    for (int i = 0; i < 3000; ++i)
        input[i] = (input[i] + 0.01 * hiss[i]) * std::exp (-i / 300.0);

    EXPECT_LT (largestDifference (Stretched (input, input, 1).left, input), 1e-12);
}
