// The DelayLine, which fades to a new delay, and the fixed DelayLineSet.
#include "engine/stages/delay/delay_line.h"
#include "engine/stages/delay/delay_line_set.h"

#include <gtest/gtest.h>

#include <numeric>

namespace vorlan
{
namespace
{
using Samples = std::vector<double>;

// Its input counts up from 1.
struct CountingLine
{
    CountingLine (int capacity, int crossfade, int delay)
        : line (CoreRef<CorePool>::make(), capacity, crossfade)
    {
        line.setDelay (delay);
    }

    Samples next (int count)
    {
        Samples outputs (count);
        for (auto& output : outputs)
            output = line.process (++input);
        return outputs;
    }

    DelayLine line;
    double input = 0;
};

TEST (DelayLine, delaysByUpToItsCapacity)
{
    EXPECT_EQ (CountingLine (3, 0, 3).next (6), (Samples { 0, 0, 0, 1, 2, 3 }));

    CountingLine counting (3, 0, 1);
    counting.line.setDelay (4);
    EXPECT_EQ (counting.next (6), (Samples { 0, 1, 2, 3, 4, 5 }));
    counting.line.setDelay (-2);
    EXPECT_EQ (counting.next (2), (Samples { 7, 8 }));
}

TEST (DelayLine, fadesFromWhatTheOldDelayHasInHand)
{
    struct Case
    {
        int crossfade, from, to, after;
        Samples expected;
    };
    for (auto& c : { Case { 5, 2, 10, 30, { 29, 28, 11.5, 18, 25, 26 } },
                     { 5, 0, 3, 50, { 0, 12.25, 25, 38.25, 52 } },
                     { 5, 20, 0, 40, { 21, 27, 33, 39, 45 } },
                     { 1, 2, 10, 30, { 21, 22 } },
                     { 2, 2, 10, 30, { 29, 22 } } })
    {
        CountingLine counting (20, c.crossfade, c.from);
        counting.next (c.after);
        counting.line.setDelay (c.to);
        EXPECT_EQ (counting.next (int (c.expected.size())), c.expected) << c.from << " to " << c.to;
    }
}

TEST (DelayLine, fadesOnFromARunningFade)
{
    for (auto& [delay, expected] :
         { std::pair (16, Samples { 21, 20, 19, 20, 21 }), { 0, { 21, 23.5, 27, 32, 37 } } })
    {
        CountingLine counting (20, 5, 8);
        counting.next (30);
        counting.line.setDelay (16);
        EXPECT_EQ (counting.next (2), (Samples { 23, 22 }));
        counting.line.setDelay (delay);
        EXPECT_EQ (counting.next (5), expected) << delay;
    }
}

TEST (DelayLineSet, delaysByItsLengthHoweverItIsFed)
{
    DelayLineSet set (CoreRef<CorePool>::make());
    for (const int length : { 0, 1, 7, 7, 64, -3 })
    {
        set.setLength (length);
        Samples left (100), right (100);
        std::iota (left.begin(), left.end(), 1);
        std::iota (right.begin(), right.end(), 1);

        set.processFrame (left[0], right[0]);
        set.process (0, std::span (left).subspan (1, 30));
        set.process (0, std::span (left).subspan (31));
        for (auto& sample : std::span (right).subspan (1))
            sample = set.processSample (1, sample);

        EXPECT_EQ (left, right);
        for (int i = 0; i < 100; ++i)
            ASSERT_EQ (left[i], std::max (i + 1 - std::max (length, 0), 0)) << length;
    }
}

TEST (DelayLineSet, staysAsItWasWhenMemoryIsShort)
{
    const auto pool = CoreRef<CorePool>::make();
    DelayLineSet set (pool);
    set.setLength (1);
    set.processSample (0, 5);

    pool->setLimit (1000); // the first new line is still granted
    EXPECT_THROW (set.setLength (1000), CoreAnsx);
    EXPECT_EQ (set.processSample (0, 0), 5);
}
} // namespace
} // namespace vorlan
