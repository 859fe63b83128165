// The rules between the crossover frequencies.
#include "plugin/processor/dsp/crossovers/crossover_constraints.h"

#include <gtest/gtest.h>

#include <cmath>

namespace orvanthelium
{
TEST (CrossoverConstraints, correctInOrderAndInWholeHertz)
{
    struct Case
    {
        int bandCount;
        CrossoverFrequencies given, expected;
    };
    const Case cases[] {
        { 1, { 20000, 20, 20 }, { 20000, 20, 20 } },
        { 5, { 20000, 20, 20 }, { 20000, 20, 20 } },
        { 2, { 15000, 20, 20 }, { 13145, 20, 20 } },
        { 2, { 20, 20, 20 }, { 30, 20, 20 } },
        { 3, { 200, 1000, 10000 }, { 200, 1000, 10000 } },
        { 3, { 1000, 1200, 20 }, { 778, 1200, 20 } },
        { 3, { 8000, 7139, 20 }, { 4627, 7139, 20 } }, // from 4627.4998
        { 3, { 20, 20, 20 }, { 30, 48, 20 } },
        { 3, { 20, 40, 20 }, { 30, 48, 20 } },
        { 3, { 20000, 20000, 20 }, { 8521, 13145, 20 } }, // in two rounds
        { 4, { 6000, 7000, 9000 }, { 4097, 6321, 9752 } },
        { 4, { 20, 1000, 20000 }, { 30, 1000, 13145 } },
        { 4, { 20, 20, 20 }, { 30, 48, 80 } },
        { 4, { 20000, 20000, 20000 }, { 5523, 8521, 13145 } },
        { 4, { 6482, 10000, 20000 }, { 6482, 10306, 13932 } },
        { 4, { 11000, 19000, 20000 }, { 11000, 17490, 20000 } }, // the last step asks for 23643
        { 4, { 8000, 12720, 17195 }, { 8000, 12720, 17195 } },   // four steps fire and undo each other
    };

    for (const auto& c : cases)
        EXPECT_EQ (constrainCrossoverFrequencies (c.given, c.bandCount), c.expected) << c.bandCount;
}

TEST (CrossoverConstraints, leaveNothingToCorrect)
{
    std::vector<float> grid;
    for (auto hz = 20.0f; hz < 20000; hz = std::ceil (hz * 1.17f))
        grid.push_back (hz);

    for (const auto bandCount : { 3, 4 })
        for (std::size_t i = 0, n = grid.size(); i < n * n * n; ++i)
        {
            const auto corrected =
                constrainCrossoverFrequencies ({ grid[i % n], grid[i / n % n], grid[i / n / n] }, bandCount);
            ASSERT_EQ (constrainCrossoverFrequencies (corrected, bandCount), corrected) << bandCount;
        }
}
} // namespace orvanthelium
