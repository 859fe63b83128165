// Fade curves, windows, scaled copies and levels.
#include "engine/runtime/numbers/curves.h"

#include "engine/runtime/numbers/levels.h"
#include "tests/support/allocation_watch.h"

#include <gtest/gtest.h>

#include <complex>
#include <numbers>

namespace vorlan
{
namespace
{
using Values = std::vector<double>;

// The expected length decides how much is compared. A shorter result makes at throw.
void expectNear (const Values& actual, const Values& expected)
{
    for (std::size_t i = 0; i < expected.size(); ++i)
        EXPECT_NEAR (actual.at (i), expected[i], 1e-14) << "at " << i;
}

Values windowOf (int type, std::size_t size)
{
    // Starting from ones, the multiplication leaves the window itself.
    Values window (size, 1.0);
    applyWindow (window, type);
    return window;
}

TEST (FadeCurve, hasTheShapeOfItsType)
{
    // Three points show start, middle and end. Types 2 and 19 raise the straight line to that
    // power, so 2 has 0.5 * 0.5 = 0.25 in the middle. Types 20 and 21 fall to 1e-5 and 22 to
    // 1e-10, evenly in the exponent. Type 33 leaves the range from 0 to 1 and matches one half of
    // window 2 below. A single point is 1, where a step of 1 / (size - 1) would divide by zero.
    const std::pair<int, Values> cases[] {
        { -4, { 1, 0.5, 0 } },
        { 1, { 1, 0.5, 0 } },
        { 2, { 1, 0.25, 0 } },
        { 19, { 1, std::pow (0.5, 19), 0 } },
        { 20, { 1, std::pow (10.0, -2.5), 1e-5 } },
        { 21, { 1, std::pow (10.0, -2.5), 1e-5 } },
        { 22, { 1, 1e-5, 1e-10 } },
        { 30, { 1, 0, 0 } },
        { 31, { 1, 0.5, 0 } },
        { 33, { 4.64, -0.258, 0.004 } },
        { 36, { 1, 1, 1 } },
        { 1, { 1 } },
        { 20, { 1 } },
        { 31, { 1 } },
        { 31, {} },
    };
    for (const auto& [type, expected] : cases)
    {
        SCOPED_TRACE (type);
        // Filled with -1, so a point that is not written shows.
        Values curve (expected.size(), -1.0);
        makeFadeCurve (curve, type);
        expectNear (curve, expected);
    }
}

TEST (FadeCurve, gathersTheRoundingOfItsStepsButNeverFallsBelowZero)
{
    Values curve (11);
    makeFadeCurve (curve, 1);
    // Compared exactly: computing each point directly would give a clean 0 here and change the
    // curve.
    EXPECT_EQ (curve.back(), 1.3877787807814457e-16); // 1 less ten times 0.1

    for (std::size_t size = 2; size < 50; ++size)
    {
        // Other sizes may round the other way, and the end must then be held at 0.
        curve.resize (size);
        makeFadeCurve (curve, 1);
        EXPECT_GE (curve.back(), 0.0) << size;
    }
}

TEST (Window, multipliesByTheWindowOfItsType)
{
    // The input is 2 throughout, so the results are twice the window: 9.28 stands for 4.64. The
    // types 9 and -1 leave the values alone.
    const std::pair<int, Values> cases[] { { 0, { 0, 1, 2, 1, 0 } },
                                           { 1, { 0.15344, 1.07672, 2, 1.07672, 0.15344 } },
                                           { 2, { 0.008, -0.516, 9.28, -0.516, 0.008 } },
                                           { 3, { 0.0007256, 0.4539648, 2, 0.4539648, 0.0007256 } },
                                           { 9, { 2, 2, 2, 2, 2 } },
                                           { -1, { 2, 2, 2, 2, 2 } } };
    for (const auto& [type, expected] : cases)
    {
        SCOPED_TRACE (type);
        Values values (5, 2.0);
        applyWindow (values, type);
        expectNear (values, expected);
    }
}

// An error of 1e-12 in any coefficient raises the side lobes above this.
TEST (Window, albrechtsKeepsItsSideLobes280DecibelsDown)
{
    constexpr int size = 256;
    // The extra point gives the window a middle, at 128. The sum below leaves out the last point,
    // which repeats the first one of the next period.
    const auto window = windowOf (4, size + 1);
    EXPECT_NEAR (window[size / 2], 1.0, 1e-15);

    const auto responseAt = [&] (double bin)
    {
        // -280 decibels is a ratio of 1e-14, close to the rounding of a double, so the sum is kept
        // in long double.
        std::complex<long double> sum;
        for (int i = 0; i < size; ++i)
            sum += std::polar (1.0L, 2 * std::numbers::pi_v<long double> * bin * i / size)
                   * static_cast<long double> (window[i]);
        return double (std::abs (sum));
    };
    // Half bins lie near the tops of the side lobes. At whole bins a window made of cosines has
    // its zeros, and the test would prove little.
    for (double bin = 11.5; bin < 40; ++bin)
        EXPECT_LT (20 * std::log10 (responseAt (bin) / responseAt (0)), -280) << bin;
}

TEST (Blocks, areCopiedScaledPaddedAndInvertedWithoutAllocating)
{
    const Values source { 1, -2 };
    // The nines must be overwritten by the padding. The vectors are made here so that their
    // allocations are not counted.
    Values halved (4, 9.0), withoutGain (3, 9.0), tooShort (1), curve { 1, 0.25, 0 };

    const auto work = [&]
    {
        copyScaledPadded (halved, source, 0.5);
        // A gain of 0 copies unscaled and does not silence: the result is 1, -2, 0.
        copyScaledPadded (withoutGain, source, 0.0);
        copyScaledPadded (tooShort, source, 1.0);
        // Each value is taken from 1, so 0.25 becomes 0.75; the order of the points stays.
        invertCurve (curve);
    };
    EXPECT_EQ (test::allocationsDuring (work), 0);

    EXPECT_EQ (halved, (Values { 0.5, -1, 0, 0 }));
    EXPECT_EQ (withoutGain, (Values { 1, -2, 0 }));
    EXPECT_EQ (tooShort, Values { 1 });
    EXPECT_EQ (curve, (Values { 0, 0.75, 1 }));
}

TEST (Levels, convertAndStopAtTheFloor)
{
    EXPECT_NEAR (gainToDb (0.5), -6.0206, 1e-5);
    EXPECT_NEAR (dbToGain (-6.0206), 0.5, 1e-7);
    // Close to 0 decibels means a gain of 1.
    EXPECT_EQ (dbToGain (1e-310), 1.0);
    // The floor also catches zero, negative values and NaN, for which a logarithm gives no usable
    // level.
    for (const double gain : { 0.0, -1.0, 1e-300, 1e-310, double (NAN) })
        EXPECT_EQ (gainToDb (gain), -192.64) << gain;

    EXPECT_EQ (bipolarToUnipolar (-0.5), 0.25);
    EXPECT_EQ (unitToBipolar (0.25), -0.5);
}
} // namespace
} // namespace vorlan
