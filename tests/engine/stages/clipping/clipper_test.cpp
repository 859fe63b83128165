// The saturation curves, and the clipper around them.
#include "engine/stages/clipping/clipper.h"
#include "tests/engine/stages/vectors/node_rig.h"

#include <gtest/gtest.h>

namespace
{
using namespace vorlan;
using namespace test;
using enum TransferMode;

struct Clipping : testing::Test, NodeRig
{
    double shaped (double x, int channel = 0)
    {
        clipper.processSample (x, channel);
        return x;
    }

    Clipper clipper { signals };
};

TEST_F (Clipping, curvesHaveTheirShapes)
{
    // At a = 0.2 and b = 0.5, for inputs of -0.5, 0.1, 0.3 and 1.2.
    struct Case
    {
        const char* key;
        Samples expected;
    };
    const Case cases[] {
        { "basicdesoras", { -0.5, 0.1, 0.3, 1.0212382175 } },
        { "fastdesoras", { -0.5, 0.1, 0.3, 0.88584926774 } },
        { "ceilingdesoras", { -0.5, 0.1, 0.3, 0.88584926774 } },
        { "sampled", { -0.5, 0.1, 0.3, 1.2 } },
        { "tanh", { -0.5, 0.1, 0.29393729223, 0.83627928679 } },
        { "tanhtayl1", { -0.5, 0.1, 0.29366666667, 0.62666666667 } },
        { "tanhtayl2", { -0.5, 0.1, 0.293948, 0.9584 } },
        { "tanhtayl3", { -0.5, 0.1, 0.293948, 0.9584 } },
        { "tanhtayl4", { -0.5, 0.1, 0.29393688794, 0.76502267937 } },
        { "tanhmys", { -0.5, 0.1, 0.29123175043, 0.77210514446 } },
        { "tanhmus", { -0.5, 0.1, 0.29926095917, 0.90005532993 } },
        { "tanhmys2", { -0.5, 0.1, 0.29393725659, 0.83615703579 } },
        { "tanhmys3", { -0.5, 0.1, 0.29534915035, 0.87424778152 } },
        { "tanhjuh", { -0.5, 0.1, 0.29393729223, 0.83627928679 } },
        { "waveshaper1", { -1.2178150077, 0.1, 0.28615, 0.288615 } },
        { "waveshaper2", { -1.2283966287, 0.1, 0.29875, 0.30544518008 } },
    };
    for (const auto& c : cases)
    {
        clipper.configure (
            { .a = "-0.6", .b = "0", .curve = c.key, .inputAdjustDb = 12, .ceilingDb = -20, .mode = direct });
        Samples samples { -0.5, 0.1, 0.3, 1.2 };
        clipper.process (samples, 1);
        EXPECT_LT (largestDifference (samples, c.expected), 1e-10) << c.key;
    }
}

TEST_F (Clipping, settingsShapeSingleSamples)
{
    const ClipperSettings knee { .threshold = "0", .range = "0.5", .a = "-1", .curve = "basicdesoras" };
    const auto with = [&] (auto member, auto value)
    {
        auto settings = knee;
        settings.*member = value;
        return settings;
    };
    auto folding = with (&ClipperSettings::ceilingDb, gainToDb (0.6));
    folding.unfolding = true;

    struct Case
    {
        ClipperSettings settings;
        double in, out;
    };
    const Case cases[] {
        { knee, 0.8, 0.6772829704 },
        { knee, -0.9, -0.6960008678 },
        { knee, 0.49, 0.49 },
        { with (&ClipperSettings::curve, "TANH"), 0.8, 0.6772829704 },
        { with (&ClipperSettings::threshold, "1"), 5, 5 },
        { with (&ClipperSettings::inputAdjustDb, gainToDb (2)), 0.4, 0.6772829704 / 2 },
        { with (&ClipperSettings::inputAdjustDb, 1e9), 0.8, 0.6772829704 },
        { with (&ClipperSettings::ceilingDb, gainToDb (0.25)), -0.9, -0.25 },
        { with (&ClipperSettings::ceilingDb, gainToDb (0.25)), 0.49, 0.49 },
        { folding, 0.8, 1.2 - 0.6772829704 },
        { folding, -0.9, 0.6960008678 - 1.2 },
        { with (&ClipperSettings::asymmetry, Asymmetry::positivePasses), 0.8, 0.8 },
        { with (&ClipperSettings::asymmetry, Asymmetry::positivePasses), -0.9, -0.6960008678 },
        { with (&ClipperSettings::asymmetry, Asymmetry::negativePasses), -0.9, -0.9 },
        { with (&ClipperSettings::mode, TransferMode (7)), 0.8, 0.8 },
        { with (&ClipperSettings::mode, TransferMode (-1)), 0.8, 0.8 },
        { with (&ClipperSettings::mode, magnitude), -1.0 / 6, -std::atan (1) / 6 },
        { { .threshold = "1", .range = "1", .curve = "tanh", .mode = magnitude }, -2, -std::tanh (2) },
        { { .curve = "tanh", .ceilingDb = gainToDb (0.5), .mode = magnitude }, -2, -0.5 },
        { { .curve = "tanh", .mode = signedValue }, -3, -3 },
        { { .curve = "tanh", .ceilingDb = 6, .mode = signedValue }, -3, -dbToGain (6) },
        { { .curve = "tanh", .ceilingDb = 6.1, .mode = signedValue }, -3, -3 },
        { { .curve = "fastdesoras", .mode = direct }, 1, 0.78125 },
        { { .a = "0", .b = "0", .curve = "tanhmus", .mode = direct }, 1, 0.8417890547 },
        { { .a = "-0.6", .curve = "waveshaper1", .mode = direct }, -0.5, -1.2178150077 },
    };
    for (const auto& c : cases)
    {
        clipper.configure (c.settings);
        EXPECT_NEAR (shaped (c.in), c.out, 1e-10) << &c - cases;
    }
}

TEST_F (Clipping, leavesTheOtherChannelAloneAndEverythingOnceCleared)
{
    for (const int channel : { 0, 1 })
    {
        clipper.configure ({ .mode = direct, .channels = ClippedChannels (channel + 1) });
        EXPECT_DOUBLE_EQ (shaped (1, channel), std::atan (1));
        EXPECT_EQ (shaped (1, 1 - channel), 1);
    }
    clipper.clear();
    EXPECT_EQ (shaped (1, 1), 1);
}

TEST_F (Clipping, followsItsSourcesAtARefresh)
{
    move (1);
    clipper.configure ({ .threshold = "MIX1", .range = "0.5", .a = "MIX2" });
    move (0);
    signals->publish (Signal::mix2, -1);
    EXPECT_EQ (shaped (0.8), 0.8);
    clipper.refresh();
    EXPECT_NEAR (shaped (0.8), 0.6772829704, 1e-10);
}

TEST_F (Clipping, sampledCurveRunsThroughThePointsOfARawNode)
{
    // (1, 0.6), (0.25, 0.25), and twice the level 0.5.
    const Settings levels { .inputs = {
                                { 0 }, { gainToDb (0.25) }, { gainToDb (0.5) }, { gainToDb (0.5) } } };
    clipper.configure ({ .threshold = "1", .curve = "sampled" },
                       raw ({ { 0.6 }, { 1 }, { 0.9 }, { 0.8 } }, 1, levels));
    EXPECT_EQ (shaped (0.75), 0.75);

    clipper.applySampledSource();
    for (const auto& [in, out] :
         { std::pair { 0.75, 0.5 }, { 0.1, 0.1 }, { -2.5, -0.6 }, { 0.375, 0.35 }, { 0, 0 }, { 1, 0.6 } })
        EXPECT_NEAR (shaped (in), out, 1e-12) << in;

    const Settings equalLevels { .inputs = { { gainToDb (0.5) }, { gainToDb (0.5) } } };
    clipper.configure ({ .curve = "sampled" }, raw ({ { 1 }, { 0.8 } }, 1, equalLevels));
    clipper.applySampledSource();
    EXPECT_NEAR (shaped (0.9), 0.4, 1e-12);

    clipper.configure ({ .curve = "sampled", .mode = direct });
    clipper.applySampledSource();
    EXPECT_EQ (shaped (2.5), 2.5);
    EXPECT_EQ (pool->allocated(), 0);
}
} // namespace
