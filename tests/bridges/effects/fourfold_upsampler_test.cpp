// The upsampler of the true-peak meters.
#include "bridges/effects/fourfold_upsampler.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

TEST (FourfoldUpsampler, fillsInASineUpTo20kHzAndIsLateBy24Samples)
{
    for (const auto frequency : { 100.0, 9000.0, 20000.0 })
    {
        const auto sineAt = [=] (double time)
        { return std::sin (2 * std::numbers::pi * frequency / 44100 * time); };

        bridges::FourfoldUpsampler upsampler;
        double worst = 0;
        for (int time = 0; time < 200; ++time)
        {
            const auto raised = upsampler.raise (float (sineAt (time)));
            for (int phase = 0; phase < 4 && time >= 48; ++phase)
                worst = std::max (worst, std::abs (raised[phase] - sineAt (time - 24 + phase / 4.0)));
        }
        EXPECT_LT (worst, 0.002) << frequency;
    }
}
