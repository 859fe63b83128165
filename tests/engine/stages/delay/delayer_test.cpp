// The DELAYER, and the functions that time its terms.
#include "engine/stages/delay/delayer.h"

#include <gtest/gtest.h>

namespace vorlan
{
namespace
{
TEST (DelayTimes, turnOperandsAndTempoIntoMicroseconds)
{
    struct Case
    {
        const char* key;
        double a, b, tempo, expected;
    };
    for (auto& c : { Case { "+a(1ms) range b", 0, 5000, 0, 2000 },
                     { "no such function", 1, 960, 0, 1000 },
                     { "", 1, 940, 0, 0 },
                     { "+a(10ms) range b", 0, 50000, 0, 20000 },
                     { "+a(100ms) range b", 1, 250000, 0, 200000 },
                     { "+a(1000ms) range b", 1, 2.5e6, 0, 2e6 },
                     { "+a(100us) range b", 1, 250, 0, 200 },
                     { "21 values", 0, 0, 120, 750000 },
                     { "21 values", 0, 0, 60, 375000 },
                     { "21 values", 1, 0, 60, 25000 },
                     { "21 values", 0.5, 0, 60, 1e6 / 12 },
                     { "21 values", 1e300, 0, 60, 1e6 },
                     { "21 values", 0, 0, -60, 0 },
                     { "tusko", 0, 0, 120, 2e6 / 6 },
                     { "tusko", 1, 1, 120, 2e6 / 64 * 6 / 7 },
                     { "tusko", -3, 3, 120, 2e6 },
                     { "tusko", 0, 0, 0, 0 },
                     { "lfo", 0.5, 1001, 0, 750.75 },
                     { "tusko quantize not", 0.5, 1001, 0, 750.75 },
                     { "tusko quantize 4", 1, 1.48e6, 120, 1.5e6 },
                     { "tusko quantize 4", 1, 1.3e6, 120, 1e6 },
                     { "tusko quantize 8", 1, 460000, 120, 250000 },
                     { "tusko quantize 16", 1, 490000, 120, 375000 },
                     { "tusko quantize 32", 1, 490000, 120, 437500 },
                     { "tusko quantize 64", 1, 490000, 120, 468750 },
                     { "tusko quantize 64", 1, 490000, -120, 0 } })
        EXPECT_NEAR (DelayTimeTable::find (c.key).microseconds (c.a, c.b, c.tempo), c.expected, 1e-6)
            << c.key << ' ' << c.a;
}

struct Delayer : testing::Test
{
    static constexpr int kRate = 48000;

    // The delay that an impulse meets after a tick, once all fades have ended.
    int heardDelay (double tempo = 120)
    {
        delayer.tick (kRate, tempo);
        std::vector<double> left (6000), right (6000);
        left[2000] = right[2000] = 1;
        delayer.process (left, right);
        EXPECT_EQ (left, right);
        return int (std::ranges::find (right, 1.0) - right.begin()) - 2000;
    }

    double published() const { return signals->value (Signal::delayer1); }

    SignalTableRef signals = SignalTableRef::make();
    CoreRef<CorePool> pool = CoreRef<CorePool>::make();
    DelayerModulator delayer { signals, pool };
};

TEST_F (Delayer, followsItsSourceBetweenItsTwoTimes)
{
    delayer.configure ({ .maxDelayMicroseconds = 10000 }, kRate);
    EXPECT_EQ (heardDelay(), 480);
    EXPECT_EQ (published(), 1);

    delayer.configure ({ .maxDelayMicroseconds = 10000, .minDelayMicroseconds = 5000, .source = "LFO1" },
                       kRate);
    EXPECT_EQ (heardDelay(), 360);
    EXPECT_EQ (published(), 0.5);

    signals->publish (Signal::lfo1, -1);
    EXPECT_EQ (heardDelay (0), 360); // without a tempo it stands still
    EXPECT_EQ (heardDelay(), 240);
    signals->publish (Signal::lfo1, 1e300);
    EXPECT_EQ (heardDelay(), 240);
}

TEST_F (Delayer, addsItsTermsWithinItsTwoTimes)
{
    DelayerSettings settings { .maxDelayMicroseconds = 40000, .minDelayMicroseconds = 21000 };
    settings.terms[0] = { "0", "50000", "+a(10ms) range b" };
    settings.terms[7] = { "LFO1", "20000", "lfo" };
    delayer.configure (settings, kRate);

    struct Case
    {
        double source;
        int delay;
        double signal;
    };
    for (auto& c : { Case { 0, 1440, 0.5 }, { -1, 1008, 0.05 }, { 3, 1920, 1 } })
    {
        signals->publish (Signal::lfo1, c.source);
        EXPECT_EQ (heardDelay(), c.delay);
        EXPECT_NEAR (published(), c.signal, 1e-12);
    }

    // Nothing stays of the last program's first term.
    settings.terms[0] = {};
    settings.terms[7].a = "1.5";
    delayer.configure (settings, kRate);
    EXPECT_EQ (heardDelay(), 1200);
}

TEST_F (Delayer, takesANewOffsetAtTheNextTick)
{
    DelayerSettings settings { .maxDelayMicroseconds = 20000 };
    settings.terms[0] = { "ON", "10000", "lfo" };
    delayer.configure (settings, kRate);
    for (auto [offset, delay] : { std::pair (0, 480), { -80, 400 }, { -480, 0 }, { INT32_MIN, 0 } })
    {
        delayer.setDelayOffset (offset);
        EXPECT_EQ (heardDelay(), delay);
        EXPECT_EQ (delayer.isDelaying(), delay > 0);
    }

    delayer.configure (delayer.settings(), kRate);
    EXPECT_EQ (heardDelay(), 480);
}

TEST_F (Delayer, fadesOverHalfItsLongestDelayAtMost)
{
    for (auto [fade, samples] : { std::pair (2000, 96), { 20000, 240 }, { -5, 1 } })
    {
        delayer.configure ({ .maxDelayMicroseconds = 10000, .fadeMicroseconds = fade }, kRate);
        std::vector<double> left (500, 1.0), right = left;
        delayer.process (left, right);

        delayer.tick (kRate, 120);
        delayer.process (left, right);
        EXPECT_EQ (std::ranges::find (left, 1.0) - left.begin(), samples - 1) << fade;
    }
}

TEST_F (Delayer, forgetsWhatItHasHeardAlsoInAFadeAndKeepsItsDelay)
{
    signals->publish (Signal::mix1, 0);
    delayer.configure ({ .maxDelayMicroseconds = 10000, .source = "MIX1" }, kRate);
    delayer.tick (kRate, 120);
    std::vector<double> left (600, 1.0), right = left;
    delayer.process (left, right);

    signals->publish (Signal::mix1, 1);
    delayer.tick (kRate, 120);
    delayer.clearLines();

    std::vector<double> expected (600, 1.0);
    left = right = expected;
    delayer.process (left, right);
    std::fill_n (expected.begin(), 480, 0.0);
    EXPECT_EQ (left, expected);
    EXPECT_EQ (right, expected);
}

TEST_F (Delayer, passesAMutedSideBitForBit)
{
    for (const bool muteLeft : { true, false })
    {
        delayer.configure ({ .maxDelayMicroseconds = 10000, .muteLeft = muteLeft, .muteRight = ! muteLeft },
                           kRate);
        for (int i = 0; i < 100 * 64; ++i)
        {
            if (i % 64 == 0)
                delayer.tick (kRate, 120);

            double left = std::sin (i), right = left;
            delayer.processFrame (left, right);
            ASSERT_EQ (muteLeft ? left : right, std::sin (i)) << i;
            ASSERT_EQ (muteLeft ? right : left, i < 480 ? 0 : std::sin (i - 480)) << i;
        }
    }
}

TEST_F (Delayer, isInactiveWithoutAWholeSampleOrWithoutMemory)
{
    const auto expectInactiveAfter = [this] (const std::function<void()>& change)
    {
        delayer.configure ({ .maxDelayMicroseconds = 1000 }, kRate);
        EXPECT_EQ (heardDelay(), 48);
        change();
        EXPECT_EQ (heardDelay(), 0);
        EXPECT_FALSE (delayer.isActive() || delayer.isDelaying());
        EXPECT_EQ (pool->allocated(), 0);
    };

    pool->setLimit (10000);
    expectInactiveAfter ([this] { delayer.reset(); });
    expectInactiveAfter ([this] { delayer.configure ({ .maxDelayMicroseconds = 20 }, kRate); });
    expectInactiveAfter (
        [this] { EXPECT_THROW (delayer.configure ({ .maxDelayMicroseconds = 100000 }, kRate), CoreAnsx); });
}
} // namespace
} // namespace vorlan
