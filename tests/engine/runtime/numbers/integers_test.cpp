// Sizes, times, flags and random numbers.
#include "engine/runtime/numbers/integers.h"
#include "engine/runtime/numbers/random_numbers.h"

#include <gtest/gtest.h>

#include <thread>

namespace vorlan
{
// 1 gives 2 and anything below gives 0. The largest int gets 2^30, a smaller number than itself,
// because 2^31 does not fit.
TEST (Integers, roundUpToAPowerOfTwoFromTwoOn)
{
    const std::pair<int, int> cases[] { { -5, 0 }, { 0, 0 },       { 1, 2 },       { 2, 2 },
                                        { 3, 4 },  { 1024, 1024 }, { 1025, 2048 }, { INT32_MAX, 1 << 30 } };
    for (const auto& [size, expected] : cases)
        EXPECT_EQ (nextPowerOfTwo (size), expected) << size;
}

TEST (Integers, turnMicrosecondsIntoWholeSamples)
{
    // 44.982 samples are cut to 44. The next product, 1.92e12, needs 64 bits on the way.
    EXPECT_EQ (microsecondsToSamples (44100, 1020), 44);
    EXPECT_EQ (microsecondsToSamples (192000, 10'000'000), 1'920'000);
    // A negative time comes back unchanged, not as samples.
    EXPECT_EQ (microsecondsToSamples (48000, -7), -7);
    EXPECT_EQ (microsecondsToSamples (INT32_MAX, INT32_MAX), INT32_MAX);
}

TEST (Integers, changeOneBitAboveTheirBaseByMode)
{
    struct Case
    {
        std::int16_t value, state, bit, base, mode, expected;
    };
    // Bit 1 is worth 2, so 5 and 7 differ in it. Mode 0 flips it for state 0 and clears it for -1,
    // mode -1 takes the state's lowest bit, mode 1 the state's own bit 1, and mode 2 leaves the
    // value. Bit 33 acts as 1, and 31 lies outside the 16 bits.
    const Case cases[] { { 5, 0, 1, 1, 0, 7 },  { 7, 0, 1, 1, 0, 5 },  { 5, -1, 1, 1, 0, 5 },
                         { 7, -1, 1, 1, 0, 5 }, { 5, 2, 1, 1, -1, 5 }, { 5, 3, 1, 1, -1, 7 },
                         { 7, 0, 1, 1, -1, 5 }, { 5, 0, 1, 1, 1, 5 },  { 5, 2, 1, 1, 1, 7 },
                         { 5, 1, 1, 1, 2, 5 },  { 5, 0, 33, 1, 0, 7 }, { 0, 0, 15, 0, 0, -32768 },
                         { 0, 0, 31, 1, 0, 0 }, { 0, 0, 0, 1, -1, -1 } };
    for (const auto& c : cases)
        EXPECT_EQ (updateBitFlag (c.value, c.state, c.bit, c.base, c.mode), c.expected)
            << "row " << &c - cases;
}

TEST (RandomNumbers, followOneSequenceInEachThreadAlone)
{
    seedRandom (1);
    EXPECT_EQ (nextRandom(), 41);

    std::thread (
        []
        {
            // A new thread starts as if seeded with 1, and its own seed must not disturb the
            // sequence that the first thread continues below.
            EXPECT_EQ (nextRandom(), 41);
            seedRandom (12345);
            EXPECT_EQ (nextRandom(), 7584);
        })
        .join();

    EXPECT_EQ (randomBelow (65535), 18467);
    EXPECT_EQ (randomBelow (10), 6334 % 10);
    // A negative limit works like its positive counterpart, and 0 gives 0 without dividing by it.
    EXPECT_EQ (randomBelow (-1000), 26500 % 1000);
    EXPECT_EQ (randomBelow (0), 0);
}
} // namespace vorlan
