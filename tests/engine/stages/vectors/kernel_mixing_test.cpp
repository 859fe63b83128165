// The mixing, scaling and fading of kernel pairs.
#include "engine/stages/vectors/kernel_mixing.h"
#include "tests/bridges/signals.h"

#include <gtest/gtest.h>

namespace
{
using namespace test;
using namespace vorlan;

constexpr auto kSubnormal = 1e-310;

KernelPair pairOf (const Samples& left, const Samples& right)
{
    KernelPair pair (CoreRef<CorePool>::make(), int (left.size()));
    std::ranges::copy (left, pair.left.data());
    std::ranges::copy (right, pair.right.data());
    return pair;
}

Samples samplesOf (const SampleArray& side)
{
    return { side.data(), side.data() + side.size() };
}

TEST (KernelPairs, areScaledAndFlushed)
{
    auto pair = pairOf ({ 2, kSubnormal }, { kSubnormal, 3 });
    pair.scale (2);
    EXPECT_EQ (samplesOf (pair.left), (Samples { 4, 0 }));
    EXPECT_EQ (samplesOf (pair.right), (Samples { 0, 6 }));
}

TEST (KernelPairs, fadeAtBothEndsInsideTheLength)
{
    struct Case
    {
        std::size_t fadeIn, fadeOut;
        Samples expected;
    };
    const Samples rising { 2, 3, 4, 5, 6 }, falling { 10, 20 }, kernel { 1, kSubnormal, 1, 1, 1 };

    for (const auto& c : { Case { 0, 0, kernel },
                           { 1, 0, { 2, 0, 1, 1, 1 } },
                           { 0, 2, { 1, 0, 10, 20, 1 } },
                           { 5, 1, { 2, 0, 4, 50, 1 } } })
    {
        auto pair = pairOf (kernel, kernel);
        pair.fade (4, std::span (rising).first (c.fadeIn), std::span (falling).first (c.fadeOut));
        EXPECT_EQ (samplesOf (pair.left), c.expected);
        EXPECT_EQ (samplesOf (pair.right), c.expected);
    }
}

TEST (KernelPairs, mixTheInputsIntoWhatTheLiquidFactorLeaves)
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
    const auto job = [] (bool vectorMode, bool pan, const MixParameters& parameters)
    { return MixJob { vectorMode, pan, parameters, 1, {}, {} }; };

    const double lefts[] { 1, 10, 100 }, rights[] { 2, 20, 200 };
    const std::array inputLefts { lefts, lefts + 1, lefts + 2 },
        inputRights { rights, rights + 1, rights + 2 };

    for (auto c : { Case { job (false, false, all), 226, 452, 226 },
                    { job (true, false, between), 207, 414, 207 },
                    { job (true, false, upperOnly), 10, 20, 10 },
                    { job (false, true, fullRight), 0, 333, 111 },
                    { job (false, true, fullLeft), 333, 0, 111 } })
    {
        double left = 8, right = 16, scalar = 8;
        c.job.inputLefts = inputLefts;
        c.job.inputRights = inputRights;
        c.job.output = { &left, &right };
        mixKernels (c.job);
        c.job.output = { &scalar, nullptr };
        mixFirstValue (c.job);
        EXPECT_EQ ((Samples { left, right, scalar }), (Samples { c.left, c.right, c.scalar }));
    }
}
} // namespace
