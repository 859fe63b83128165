// Host parameters.
#include "engine/stages/modulators/host_parameter.h"
#include "platform/clock.h"

#include <gtest/gtest.h>

#include <thread>

namespace vorlan
{
namespace
{
using Slot = HostParameter::Slot;
using Freeze = HostParameter::Freeze;
using Direction = HostParameter::Direction;

struct HostParameters : testing::Test
{
    double published() const { return signals->value (Signal::mix3); }

    SignalTableRef signals = SignalTableRef::make();
    HostParameter mix { signals, HostParameterSettings::mix (3) };
};

TEST_F (HostParameters, takeNormalisedWritesOnlyWhileActive)
{
    mix.setNormalized (1);
    EXPECT_EQ (mix.plain(), 0);

    mix.activate();
    mix.setNormalized (1.25);
    mix.setNormalized (std::nan (""));
    EXPECT_EQ (published(), 1.5);
    EXPECT_EQ (mix.normalized(), 1.25);

    mix.setPlain (-1, false);
    mix.setNormalized (1);
    EXPECT_EQ (published(), -1);
    EXPECT_EQ (mix.reportDirection(), Direction::none);
}

TEST_F (HostParameters, reportTheirDirectionAgainstTheLastPlainWrite)
{
    mix.setPlain (0.25, true);
    mix.setNormalized (0.625);
    EXPECT_EQ (mix.reportDirection(), Direction::same);

    for (auto [value, direction] :
         { std::pair (1.0, Direction::up), { 0.75, Direction::up }, { 0.5, Direction::down } })
    {
        mix.setNormalized (value);
        EXPECT_EQ (mix.reportDirection(), direction) << value;
    }

    mix.setPlain (0, true);
    EXPECT_EQ (mix.reportDirection(), Direction::same);
}

TEST_F (HostParameters, secondSlotStartsAnewAndNeverReachesTheSignal)
{
    mix.setPlain (0.5, true);
    for (int round = 0; round < 2; ++round)
    {
        mix.useSecondSlot (true);
        mix.setNormalized (1, Slot::current);
        EXPECT_EQ (mix.plain (Slot::current), -1);

        mix.setPlain (0, true, Slot::current);
        mix.nudge (4);
        mix.cacheNormalized();
        EXPECT_EQ (mix.cachedNormalized(), 0.625);
        EXPECT_EQ (published(), 0.5);

        mix.useSecondSlot (false);
        EXPECT_EQ (mix.plain (Slot::current), 0.5);
    }
}

TEST_F (HostParameters, areNudgedByTheSquareOfTheCount)
{
    for (auto [count, expected] :
         { std::pair (1, 65.0 / 128), { -3, 55.0 / 128 }, { 0, 0.5 }, { 9, 1 }, { INT32_MIN, 0 } })
    {
        mix.setPlain (0, true);
        mix.nudge (count);
        EXPECT_EQ (mix.normalized(), expected) << count;
    }
}

TEST_F (HostParameters, comeInTheirForms)
{
    HostParameter frozen (signals, HostParameterSettings::mix (9));
    frozen.setPlain (1, true);
    frozen.setPlain (-1, true, Slot::first, Freeze::respect);
    frozen.cacheNormalized (Freeze::respect);
    EXPECT_EQ (signals->value (Signal::mix9), 1);
    EXPECT_EQ (frozen.normalized (Slot::first, Freeze::respect), 0.5);
    EXPECT_EQ (frozen.normalized(), 1);
    EXPECT_EQ (frozen.cachedNormalized(), 0);

    HostParameter gain (signals, HostParameterSettings::gainOut());
    EXPECT_EQ (gain.normalized(), 1);
    gain.activate();
    gain.setNormalized (0.25);
    EXPECT_EQ (signals->value (Signal::gainOut), 0.25);
    EXPECT_EQ (gain.reportDirection(), Direction::none);

    HostParameter unpublished (signals, HostParameterSettings::mix (11));
    unpublished.setPlain (0.5, true);
    EXPECT_EQ (unpublished.settings().label.view(), "Mix 11");
    EXPECT_EQ (signals->value (Signal::off), -1);
}

// Only the last write of a race shows, so this runs many short ones. The threads spin in order to start each
// together, and a loaded machine merely gets through fewer.
TEST_F (HostParameters, endWithValueAndSignalAlikeAfterRacingWrites)
{
    constexpr int stop = -1;
    std::atomic<int> started { 0 }, finished { 0 };
    mix.activate();

    std::thread host (
        [&]
        {
            for (int round; (round = started) != stop;)
                if (round != finished)
                {
                    mix.setNormalized (round % 100 * 0.01);
                    finished = round;
                }
        });

    int disagreements = 0;
    const platform::Deadline end (500);
    for (int round = 1; end.millisecondsLeft() > 0; ++round)
    {
        started = round;
        for (int i = 0; i <= round % 8; ++i)
            mix.setPlain (-2 - i, true);
        while (finished != round)
            continue;
        disagreements += mix.plain() != published();
    }

    started = stop;
    host.join();
    EXPECT_EQ (disagreements, 0);
}
} // namespace
} // namespace vorlan
