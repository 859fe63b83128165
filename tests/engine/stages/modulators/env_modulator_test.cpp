// The envelope generator.
#include "engine/stages/modulators/env_modulator.h"

#include <gtest/gtest.h>

namespace vorlan
{
namespace
{
// MIX1 triggers it and MIX2 releases it.
struct Env : testing::Test
{
    static EnvSettings timed (const std::array<SampledTime, 4>& lengths)
    {
        return { "MIX1", "MIX2", { 0, 1, 0.5, 0.25 }, lengths, { 1, 1, 1, 1 }, 1, "ON", 1, "ON" };
    }

    // After the tick that triggers it.
    double start (const EnvSettings& settings)
    {
        env.configure (settings);
        signals->publish (Signal::mix1, 0);
        signals->publish (Signal::mix2, -1);
        return levelAfter (1000);
    }

    double levelAfter (double samples)
    {
        env.tick (samples);
        return bipolarToUnipolar (signals->value (Signal::env2));
    }

    void expectLevels (double tickLength, std::initializer_list<double> levels)
    {
        for (const auto& level : levels)
            EXPECT_NEAR (levelAfter (tickLength), level, 1e-6) << "tick " << &level - levels.begin();
    }

    SignalTableRef signals = SignalTableRef::make();
    EnvModulator env { signals, 2 };
};

TEST_F (Env, runsThroughItsStagesAndSustainsUntilItIsReleased)
{
    auto settings = timed ({ 1000, 500, 500, 1024 });
    settings.curves = { 1, 3, 1, 2 };
    EXPECT_EQ (start (settings), 0);
    expectLevels (256, { 0.256, 0.512, 0.768, 0.931401, 0.542592, 0.482, 0.354, 0.25, 0.25, 0.25 });

    signals->publish (Signal::mix2, 0);
    expectLevels (256, { 0.140625, 0.0625, 0.015625, 0, 0, 0 });
}

TEST_F (Env, staysInRangeThroughAStageShorterThanATick)
{
    start (timed ({ 100, 1, 500, 0 }));
    expectLevels (132, { 0.5, 0.4185, 0.3525 });
}

TEST_F (Env, completesItsStagesBeforeAnEarlyRelease)
{
    start (timed ({ 100, 100, 100, 200 }));
    signals->publish (Signal::mix2, 1);
    expectLevels (100, { 1, 0.5, 0.25, 0.25, 0.125, 0 });
}

TEST_F (Env, retriggersOnlyOnARiseAndFromWhereItIs)
{
    start (timed ({ 400, 100, 100, 100 }));
    expectLevels (100, { 0.25 });
    signals->publish (Signal::mix1, -0.5);
    expectLevels (100, { 0.5 });

    // The trigger clears a release that comes in the same tick.
    signals->publish (Signal::mix1, 1);
    signals->publish (Signal::mix2, 1);
    expectLevels (0, { 0.5 });
    expectLevels (200, { 0.75, 1, 0.5, 0.25, 0.25, 0.25, 0.25 });
}

TEST_F (Env, scalesAllButItsStartLevel)
{
    auto settings = timed ({ 100, 100, 100, 100 });
    settings.levels[0] = 0.3;
    settings.levelSource = settings.timeSource = "0";
    settings.levelFactor = -1.8;
    settings.timeFactor = 8;
    EXPECT_NEAR (start (settings), 0.3, 1e-12);
    expectLevels (100, { 0, 0.3, 0.6, 0.9 }); // the magnitude, on the way to -0.9
}

TEST_F (Env, countsBeyond32Bits)
{
    auto settings = timed ({ 2'000'000'000, 0, 0, 0 });
    settings.timeFactor = 4;
    start (settings);
    expectLevels (2e9, { 0.25, 0.5, 0.75, 1 });
}

TEST_F (Env, needsASignalToBeEnabled)
{
    auto settings = timed ({ 100, 100, 100, 100 });
    start (settings);
    env.reset();

    settings.activationSource = "1";
    start (settings);
    expectLevels (50, { 0, 0 });
}

TEST_F (Env, editsWaitUntilTheyAreAppliedAndEndWithAReset)
{
    start (timed ({ 100, 100, 100, 100 }));
    env.edits().levels[2] = 0.8;
    expectLevels (100, { 1, 0.5 });
    EXPECT_EQ (env.settings().levels[2], 0.5);

    env.applyEdits();
    expectLevels (100, { 0, 1, 0.8 });

    env.reset();
    env.applyEdits();
    expectLevels (100, { 0, 0 });
}
} // namespace
} // namespace vorlan
