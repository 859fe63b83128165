// The routines with which vector nodes mix and finish their kernels.
#include "engine/convolution/algorithms/algorithm_table.h"
#include "tests/bridges/signals.h"

#include <gtest/gtest.h>

using namespace test;
using namespace vorlan;

namespace
{
const BufferRoutines defaults = bufferRoutinesOf (nullptr);
constexpr auto kSubnormal = 1e-310;
} // namespace

TEST (BufferRoutines, anAlgorithmsOwnRoutineStandsInForThatDefaultAloneWhileItIsSelected)
{
    AlgorithmTable table;
    const auto own = +[] (void*, double*, double*, int, double) {};
    table.entries[20].routines.scale = own;
    EXPECT_EQ (bufferRoutinesOf (&table).scale, defaults.scale);

    table.selected = 20;
    EXPECT_EQ (bufferRoutinesOf (&table).scale, own);
    EXPECT_EQ (bufferRoutinesOf (&table).mix, defaults.mix);
}

TEST (BufferRoutines, allocateZerosThatThePoolCounts)
{
    CorePool pool;
    auto* samples = defaults.allocate (nullptr, pool, 100);
    EXPECT_EQ (Samples (samples, samples + 100), Samples (100));
    EXPECT_GE (pool.allocated(), 800);
    defaults.free (nullptr, pool, samples);
    EXPECT_EQ (pool.allocated(), 0);
}

TEST (BufferRoutines, copyClearAndScale)
{
    const Samples source { 2, kSubnormal };
    Samples samples (7, 1.0);
    defaults.copy (nullptr, samples.data(), source.data(), 2, 1, false);
    defaults.copy (nullptr, samples.data(), source.data(), 2, 3, true);
    defaults.copy (nullptr, samples.data(), nullptr, 1, 6, false);
    EXPECT_EQ (samples, (Samples { 1, 2, kSubnormal, 2, 0, 1, 0 }));

    Samples left = source, right { kSubnormal, 3 };
    defaults.scale (nullptr, left.data(), right.data(), 2, 2);
    EXPECT_EQ (left, (Samples { 4, 0 }));
    EXPECT_EQ (right, (Samples { 0, 6 }));
}

TEST (BufferRoutines, finishWindowsBothEndsInsideTheLength)
{
    struct Case
    {
        int fadeIn, fadeOut;
        Samples expected;
    };
    const Samples window { 2, 3, 4, 5, 6 }, curve { 10, 20 };

    for (const auto& c : { Case { 0, 0, { 1, kSubnormal, 1, 1, 1 } },
                           { 1, 0, { 2, 0, 1, 1, 1 } },
                           { 0, 2, { 1, 0, 10, 20, 1 } },
                           { 5, 1, { 2, 0, 4, 50, 1 } } })
    {
        Samples left { 1, kSubnormal, 1, 1, 1 }, right = left;
        defaults.finish (nullptr, 4, left.data(), right.data(), c.fadeIn,
                         c.fadeIn > 0 ? window.data() : nullptr, c.fadeOut,
                         c.fadeOut > 0 ? curve.data() : nullptr);
        EXPECT_EQ (left, c.expected);
        EXPECT_EQ (right, c.expected);
    }
}

TEST (BufferRoutines, mixTheInputsIntoWhatTheLiquidFactorLeaves)
{
    struct Case
    {
        MixJob job;
        double left, right, scalar;
    };
    const MixParameters all { .gain = 2, .liquid = 0.5 },
        between { .liquid = 0.5, .lowerWeight = 2, .upperWeight = 3, .lowerIndex = 2, .upperIndex = 0 },
        upperOnly { .lowerWeight = 2, .upperWeight = 1, .lowerIndex = -1, .upperIndex = 1 },
        fullRight { .a = 0, .b = 1, .c = 0, .d = 1 }, fullLeft { .a = 1, .b = 0, .c = 1, .d = 0 };
    const auto job = [] (bool converged, bool vectorMode, bool pan, const MixParameters& parameters)
    { return MixJob { converged, vectorMode, pan, parameters, 1, {}, {} }; };

    const double lefts[] { 1, 10, 100 }, rights[] { 2, 20, 200 };
    const std::array inputLefts { lefts, lefts + 1, lefts + 2 },
        inputRights { rights, rights + 1, rights + 2 };

    for (auto c : { Case { job (false, false, false, all), 226, 452, 226 },
                    { job (true, false, false, all), 8, 16, 8 },
                    { job (false, true, false, between), 207, 414, 207 },
                    { job (false, true, false, upperOnly), 10, 20, 10 },
                    { job (false, false, true, fullRight), 0, 333, 111 },
                    { job (false, false, true, fullLeft), 333, 0, 111 } })
    {
        double left = 8, right = 16, scalar = 8;
        c.job.inputLefts = inputLefts;
        c.job.inputRights = inputRights;
        c.job.left = &left;
        c.job.right = &right;
        defaults.mix (nullptr, c.job);
        c.job.left = &scalar;
        mixScalar (nullptr, c.job);
        EXPECT_EQ ((Samples { left, right, scalar }), (Samples { c.left, c.right, c.scalar }));
    }
}
