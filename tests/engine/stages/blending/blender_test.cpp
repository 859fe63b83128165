// The Blender and its stereo tools.
#include "engine/stages/blending/blender.h"

#include <gtest/gtest.h>

namespace vorlan
{
namespace
{
struct Frame
{
    double left, right;
};

void expectTurns (const Blender& blender, Frame in, Frame expected, double tolerance = 1e-10)
{
    blender.processFrame (in.left, in.right);
    EXPECT_NEAR (in.left, expected.left, tolerance) << blender.toolKey();
    EXPECT_NEAR (in.right, expected.right, tolerance) << blender.toolKey();
}

// The expected values were worked out from the formulas, apart from this code.
TEST (Blender, hasTheToolsInTheirOrder)
{
    struct Case
    {
        const char* key;
        Frame withLowA, withHighA;
    };
    const Case cases[] = {
        { "dynamiceq", { 0.25, 0.25 }, { 0.75, 0.75 } },
        { "stereo link", { 0.925, 0.325 }, { 0.7, 0.55 } },
        { "simple compressor", { 0, 0 }, { 0.66666667, 0.16666667 } },
        { "mute left", { 0, 0.25 }, { 0, 0.25 } },
        { "mute right", { 1, 0 }, { 1, 0 } },
        { "cross mute left", { 0, 1 }, { 0, 1 } },
        { "cross mute right", { 0.25, 0 }, { 0.25, 0 } },
        { "mono left", { 1, 1 }, { 1, 1 } },
        { "mono right", { 0.25, 0.25 }, { 0.25, 0.25 } },
        { "dynamiceq mute left", { 0, 0.25 }, { 0, 0.75 } },
        { "dynamiceq mute right", { 0.25, 0 }, { 0.75, 0 } },
        { "stereo phase flip", { 1, -0.25 }, { -1, 0.25 } },
        { "stereo gain", { 0.2, 0.175 }, { 0.8, 0.1 } },
        { "stereo gain pad", { 0.4, 0.35 }, { 1.6, 0.2 } },
        { "stereo pan", { 1.0645541, 0.53176863 }, { 0.51127124, 1.0980028 } },
        { "pan", { 1.344997, 0.10925401 }, { 0.43701602, 0.33624926 } },
        { "spread", { 1.3595206, -0.95435642 }, { 0.98164209, 0.16162054 } },
        { "gain+", { 5, 1.25 }, { 1.25, 0.3125 } },
        { "mono", { 1.25, 1.25 }, { 1.25, 1.25 } },
        { "pexora stereo pad", { 0.10035225, 0.3409583 }, { 2.0358093, 0.10035225 } },
        { "ms stereo pan", { 1.2919198, 0.23739369 }, { 1.3113468, -0.3183128 } },
        { "ms pan", { 1.0045041, 0.67674213 }, { 0.7775089, -0.23123887 } },
        { "hold gain pad", { 1, 0.25 }, { 0.4, 0.2 } },
        { "ms hold gain pad", { 1, 0.25 }, { 0.55, -0.05 } },
        { "ms encoding", { 1.25, 0.75 }, { 1.25, 0.75 } },
        { "ms decoding", { 0.625, 0.375 }, { 0.625, 0.375 } },
        { "ms swap encoding", { 0.75, 1.25 }, { 0.75, 1.25 } },
        { "ms swap decoding", { 0.625, -0.375 }, { 0.625, -0.375 } },
        { "ms hold gain pad trim", { 0.775, 0.475 }, { 0.85, 0.1 } },
        { "ms bx", { 0.775, 0.475 }, { 1.3375, -0.0875 } },
        { "swap", { 0.25, 1 }, { 0.25, 1 } },
        { "s bx", { 1.0321429, 0.21785714 }, { 1.45, -0.2 } },
        { "m gain", { 0.87959023, 0.12959023 }, { 1.4580388, 0.70803882 } },
        { "s gain", { 0.92775414, 0.32224586 }, { 1.2748233, -0.02482329 } },
        { "gain bipolar left", { 0.80734438, 0.25 }, { 1.7328621, 0.25 } },
        { "gain bipolar right", { 1, 0.20183609 }, { 1, 0.43321553 } },
        { "gain unipolar left", { 1.0739409, 0.25 }, { 2.081383, 0.25 } },
        { "gain unipolar right", { 1, 0.26848523 }, { 1, 0.52034575 } },
        { "-gain unipolar left", { 0.93114992, 0.25 }, { 0.48044977, 0.25 } },
        { "-gain unipolar right", { 1, 0.23278748 }, { 1, 0.12011244 } },
        { "gain bipolar", { 0.4, 0.25 }, { 1, 0.4 } },
        { "-gain bipolar", { 0.6, 0 }, { 0, -0.15 } },
        { "ms encoding compensated", { 0.625, 0.375 }, { 0.625, 0.375 } },
        { "ms decoding compensated", { 1.25, 0.75 }, { 1.25, 0.75 } },
        { "gain bipolar b", { 0.80734438, 0.20183609 }, { 1.7328621, 0.43321553 } },
        { "gain bipolar lo b", { 0.80734438, 0.20183609 }, { 1, 0.25 } },
        { "gain bipolar hi b", { 1, 0.25 }, { 1.7328621, 0.43321553 } },
        { "gain bipolar 0 b", { 1, 0.25 }, { 1, 0.25 } },
        { "gain bipolar lo log", { 0.4, 0.1 }, { 1, 0.25 } },
    };

    Blender blender (SignalTableRef::make());
    ASSERT_EQ (StereoToolTable::entries().size(), std::size (cases));
    for (auto tool = StereoToolTable::entries().begin(); const auto& c : cases)
    {
        EXPECT_EQ (tool++->key, c.key);
        blender.set ({ "-0.6", "0.4", c.key });
        expectTurns (blender, { 1, 0.25 }, c.withLowA, 1e-7);
        blender.set ({ "0.6", "-0.2", c.key });
        expectTurns (blender, { 1, 0.25 }, c.withHighA, 1e-7);
    }
}

TEST (Blender, toolsKeepTheirSpecialCases)
{
    struct Case
    {
        BlenderSettings settings;
        Frame in, expected;
    };
    Blender blender (SignalTableRef::make());
    for (auto& c : { Case { { "0", "0", "spread" }, { 1, 0 }, { 1.0606601718, -0.3535533906 } },
                     { { "0", "-1", "pexora stereo pad" }, { 1, 1 }, { 0.6272015761, 0 } },
                     { { "ON", "ON", "no such tool" }, { 1, 2 }, { 2, 2 } },
                     { { "-1", "1", "stereo pan" }, { 1, 2 }, { 1, 2 } },
                     { { "-1", "0", "gain+" }, { 1, 2 }, { 0, 0 } },
                     { { "-1", "0", "gain bipolar 0 b" }, { 1, 2 }, { 0, 0 } },
                     { { "1", "-1", "ms bx" }, { 1, 2 }, { 1, 2 } },
                     { { "1e300", "0", "gain unipolar left" }, { 1, 2 }, { 0, 2 } } })
    {
        blender.set (c.settings);
        expectTurns (blender, c.in, c.expected);
    }
}

TEST (Blender, followsItsSourcesAtEachUpdateWhileItIsEnabled)
{
    const auto signals = SignalTableRef::make();
    Blender blender (signals);
    expectTurns (blender, { 1, 2 }, { 1, 2 });

    blender.set ({ "ON", "LFO1", "stereo gain" });
    signals->publish (Signal::lfo1, -0.5);
    expectTurns (blender, { 1, 2 }, { 1, 1 });
    blender.update();

    std::array left { 1.0, 2.0, 3.0 }, right { 4.0, 8.0, 12.0 };
    blender.process (left, right);
    EXPECT_EQ (left, right);

    blender.set ({ "ON", "LFO1", "stereo gain pad" }); // the same values, in another tool
    expectTurns (blender, { 1, 2 }, { 2, 1 });

    blender.disable();
    expectTurns (blender, { 1, 2 }, { 1, 2 });
}
} // namespace
} // namespace vorlan
