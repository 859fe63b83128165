// Mixing, fading and flushing of kernels, and the direct-form FIR step.
#include "bridges/kernel_routines.h"
#include "tests/bridges/signals.h"

#include <gtest/gtest.h>

#include <cstring>
#include <utility>

using namespace test;
using namespace bridges;

// No register width divides the lengths here, so both the vector loops and their remainders run.

TEST (KernelRoutines, flushOnlyZerosAndSubnormals)
{
    using Limits = std::numeric_limits<double>;
    const Samples kept { Limits::min(), -Limits::min(), -0.5, Limits::infinity(), Limits::quiet_NaN() };

    for (const auto set : instructionSets())
    {
        Samples samples, expected;
        for (const auto value : kept)
        {
            samples.insert (samples.end(), { -0.0, value, Limits::denorm_min(), -Limits::min() / 2, value });
            expected.insert (expected.end(), { 0.0, value, 0.0, 0.0, value });
        }
        flushSubnormals (int (samples.size()), samples.data(), set);
        EXPECT_EQ (std::memcmp (samples.data(), expected.data(), samples.size() * sizeof (double)), 0);
    }
}

TEST (KernelRoutines, fadeOutTheEndAndNeverReachBeforeTheStart)
{
    struct Case
    {
        int fadeLength;
        Samples expected;
    };
    const Samples curve { 7, 6, 5, 4, 3, 2, 1 };

    for (const auto set : instructionSets())
        for (const auto& c :
             { Case { 0, { 1, 1, 1, 1, 1, 1 } }, { 2, { 1, 1, 1, 7, 6, 1 } }, { 7, { 7, 6, 5, 4, 3, 1 } } })
        {
            Samples left (6, 1.0), right = left;
            fadeOutEnd (5, c.fadeLength, left.data(), right.data(), curve.data(), set);
            EXPECT_EQ (left, c.expected);
            EXPECT_EQ (right, c.expected);
        }
}

TEST (KernelRoutines, scaleAddAndPan)
{
    constexpr int count = 37;
    const auto inLeft = noise (count, 1), inRight = noise (count, 2), oldLeft = noise (count, 3),
               oldRight = noise (count, 4);

    for (const auto set : instructionSets())
    {
        auto left = oldLeft, right = oldRight;
        applyGain (count, left.data(), right.data(), 0.5, set);
        addWeighted (count, { left.data(), right.data() }, { inLeft.data(), inRight.data() }, 3, set);
        addPanned (count, { left.data(), right.data() }, { inLeft.data(), inRight.data() }, 10, 20, 40, 30,
                   set);

        for (int i = 0; i < count; ++i)
        {
            EXPECT_NEAR (left[i], 0.5 * oldLeft[i] + 13 * inLeft[i] + 30 * inRight[i], 1e-13);
            EXPECT_NEAR (right[i], 0.5 * oldRight[i] + 20 * inLeft[i] + 43 * inRight[i], 1e-13);
        }
    }
}

TEST (KernelRoutines, stepAnFirFilterInsideTheirRing)
{
    const auto input = noise (100, 1);
    for (const auto set : instructionSets())
        for (const auto length : { 1, 3, 21 })
        {
            const auto kernel = noise (length, 2);
            Samples accumulation (3 * length), output;
            for (int position = length; const auto sample : input)
            {
                stepFir (length, position, &sample, kernel.data(), accumulation.data(), set);
                output.push_back (std::exchange (accumulation[position], 0.0));
                position = position + 1 < 2 * length ? position + 1 : length;
            }

            EXPECT_LT (largestDifference (output, convolved (input, kernel)), 1e-14) << length;
            std::fill_n (accumulation.begin() + length, length, 0.0);
            EXPECT_EQ (accumulation, Samples (3 * length)) << length;
        }
}
