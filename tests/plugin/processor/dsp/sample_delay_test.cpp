// The whole-sample delay.
#include "plugin/processor/dsp/sample_delay.h"

#include "tests/plugin/processor/dsp/plain_delay.h"
#include "tests/plugin/processor/dsp/signals.h"

#include <gtest/gtest.h>

namespace orvanthelium
{
TEST (SampleDelay, equalsTheFrameworksLineWhileDelayAndBlockSizeChange)
{
    std::mt19937 random;
    SampleDelay line;
    PlainDelay plain;
    line.prepare (700);

    for (int block = 0; block < 200; ++block)
    {
        const auto delay = int (someBlockSize (random, 700));
        auto actual = Signal<double>::noise (someBlockSize (random, 3000), random).left;
        auto expected = actual;

        line.process (std::span (actual), delay);
        plain.process (expected, delay);
        ASSERT_EQ (actual, expected) << "block " << block;
    }
}

TEST (SampleDelay, holdsTheDelayWithinItsRangeAndIsEmptiedByPrepare)
{
    SampleDelay line;
    for (const auto& [delay, expected] : { std::pair { 1000, std::vector<float> { 0, 0, 1, 2 } },
                                           { -1, { 1, 2, 3, 4 } },
                                           { 1, { 0, 1, 2, 3 } } })
    {
        std::vector<float> samples { 1, 2, 3, 4 };
        line.prepare (2);
        line.process (std::span (samples), delay);
        EXPECT_EQ (samples, expected) << delay;
    }
}
} // namespace orvanthelium
