// The phase limiter and its parts.
#include "plugin/processor/dsp/bands/phase_limiter.h"

#include "plugin/processor/dsp/bands/fast_decibels.h"
#include "tests/plugin/processor/dsp/signals.h"

#include <gtest/gtest.h>

namespace orvanthelium
{
namespace
{
// The limiter's output for this side signal while it takes its levels from `band`.
std::vector<float> limited (Signal<float> band, std::vector<float> side)
{
    PhaseLimiter limiter;
    limiter.prepare (48000, int (band.size()));
    limiter.setStrength (strengthFor (100, true));
    limiter.process (band.block(), std::span (side));
    return side;
}
} // namespace

TEST (FastDecibels, areAsExactAsSinglePrecision)
{
    for (auto decibels = -140.0f; decibels < 140; decibels += 0.0137f)
    {
        const auto gain = std::pow (10.0, decibels / 20.0);
        const auto resolution = 1.2e-7 * (std::abs (decibels) + 10);
        ASSERT_NEAR (fastDecibels::fromGain (float (gain)), decibels, resolution);
        ASSERT_NEAR (20 * std::log10 (double (fastDecibels::toGain (decibels))), decibels, resolution);
    }
    EXPECT_EQ (fastDecibels::fromGain (1), 0);
    EXPECT_EQ (fastDecibels::toGain (0), 1);
}

TEST (PhaseLimiter, reducesTheSideByHowFarItExceedsTheMid)
{
    struct Case
    {
        float sideOverMidDb;
        bool fullSlope;
        float expectedDb;
    };
    for (auto& c : { Case { -6, true, 0 },
                     { -3, true, 0 },
                     { 0, true, -0.5625f },
                     { 6, true, -4.5f },
                     { 6, false, -2.25f },
                     { 3, false, -2.25f },
                     { 3.0001f, false, -1.125f },
                     { 100, true, -75 } })
        EXPECT_NEAR (reductionFor (c.sideOverMidDb, strengthFor (100, c.fullSlope)), c.expectedDb, 1e-4f)
            << c.sideOverMidDb;
}

TEST (PhaseLimiter, settlesWhereTheLevelsFloorAndTheGainsFloorPutIt)
{
    struct Case
    {
        float left, right;
        double expectedGain;
    };
    for (auto& c : { Case { 0.5f, 0.5f, 1 },
                     { 0, 0, std::pow (10, -0.5625 / 20) },
                     { 1, -1, std::pow (10, -75.0 / 20) },
                     { 100, -100, 0 } })
        EXPECT_NEAR (limited (Signal<float> (2000, c.left, c.right), std::vector<float> (2000, 1)).back(),
                     c.expectedGain, c.expectedGain * 1e-5)
            << c.left;
}

TEST (PhaseLimiter, reachesAReductionTwentyMillisecondsAfterFindingIt)
{
    Signal<float> band (2000, 1, 1);
    band.right[500] = -1;
    const auto gains = limited (band, std::vector<float> (2000, 1));

    EXPECT_NEAR (gains[500], 1, 1e-4);
    EXPECT_LT (gains[501], 0.999f);
    EXPECT_EQ (std::ranges::min_element (gains) - gains.begin(), 500 + 960);
}

TEST (PhaseLimiter, recoversFromLevelsThatAreNotFinite)
{
    Signal<float> band (48000, 1, 1);
    band.left[0] = NAN;
    band.left[1] = INFINITY;
    EXPECT_NEAR (limited (band, std::vector<float> (48000, 1)).back(), 1, 1e-3);
}

TEST (GainRamp, leadsIntoAReductionWithAStraightLineAcrossBlocks)
{
    for (const auto blockSize : { 1, 3, 12 })
    {
        std::vector<float> gains { 0, 0, 0, 0, 0, 0, -8, 0, 0, 0, 0, 0 };
        GainRamp ramp;
        ramp.prepare (4, blockSize);
        for (auto start = gains.begin(); start != gains.end(); start += blockSize)
            ramp.process ({ start, start + blockSize });

        EXPECT_EQ (gains, (std::vector<float> { 0, 0, 0, 0, 0, 0, 0, -2, -4, -6, -8, 0 })) << blockSize;
    }
}
} // namespace orvanthelium
