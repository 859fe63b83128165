// The polyphase filter of the FIR clipper forms.
#include "engine/convolution/filters/polyphase_filter.h"
#include "tests/bridges/signals.h"
#include "tests/support/allocation_watch.h"

#include <gtest/gtest.h>

using namespace test;
using namespace vorlan;

namespace
{
Samples stepped (CoreOvpz& filter, int phase, Samples samples)
{
    const auto run = [&]
    {
        for (auto& sample : samples)
            sample = filter.step (phase, sample);
    };
    EXPECT_EQ (allocationsDuring (run), 0);
    return samples;
}

Samples delayed (Samples samples, int delay)
{
    std::fill (samples.begin(), std::shift_right (samples.begin(), samples.end(), delay), 0.0);
    return samples;
}
} // namespace

TEST (PolyphaseFilter, dealsTheTapsOutToItsPhasesAndIsLateByItsBatch)
{
    const Samples impulse { 1, 0, 0, 0, 0, 0, 0, 0 };
    CoreOvpz filter (CoreRef<CorePool>::make());

    for (const auto& kernel : { Samples { 1, 2, 3, 4 }, Samples { 1, 2, 3, 4, 5 } })
        for (const auto& [batch, latency] : { std::pair { -1, 0 }, { 0, 0 }, { 1, 1 }, { 3, 4 }, { 4, 4 } })
        {
            EXPECT_EQ (filter.setKernel (kernel, 2, batch), latency);
            EXPECT_EQ (stepped (filter, 0, impulse), delayed ({ 1, 3, 0, 0, 0, 0, 0, 0 }, latency)) << batch;
            EXPECT_EQ (stepped (filter, 1, impulse), delayed ({ 2, 4, 0, 0, 0, 0, 0, 0 }, latency)) << batch;
        }
}

TEST (PolyphaseFilter, convolvesWithALongKernelInEveryForm)
{
    const auto kernel = noise (1500, 1), input = noise (5000, 2), expected = convolved (input, kernel);
    for (const auto batch : { 0, 8, 64, 1024 })
    {
        CoreOvpz filter (CoreRef<CorePool>::make());
        filter.setKernel (kernel, 1, batch);
        EXPECT_LT (largestDifference (stepped (filter, 0, input), delayed (expected, batch)), 1e-12) << batch;
    }
}

TEST (PolyphaseFilter, isTransparentWithoutATapForEveryPhaseAndAfterAnAbsurdBatch)
{
    const Samples kernel { 1, 2, 3 }, input { 5, 6 };
    CoreOvpz filter (CoreRef<CorePool>::make());

    for (const auto phases : { 4, 0 })
        for (const auto batch : { -1, 4 })
        {
            filter.setKernel (kernel, 1, batch);
            EXPECT_EQ (filter.setKernel (kernel, phases, batch), 0);
            EXPECT_TRUE (filter.isTransparent());
            EXPECT_EQ (stepped (filter, 0, input), input);
        }

    EXPECT_THROW (filter.setKernel (kernel, 1, std::numeric_limits<int>::max()), CoreAnsx);
    EXPECT_EQ (stepped (filter, 0, input), input);
}
