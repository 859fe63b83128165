// The stages in the processor's floating-point mode, which rounds toward zero, after a load that didn't.
#include "engine/processor/audio/float_mode.h"
#include "engine/stages/blending/blender.h"
#include "engine/stages/clipping/clipper.h"
#include "engine/stages/followers/evf_modulator.h"
#include "engine/stages/gainpad/gain_pad_holder.h"
#include "engine/stages/modulators/dnm_modulator.h"
#include "engine/stages/modulators/lfo_modulator.h"
#include "engine/stages/vectors/time_stretch_stage.h"
#include "tests/engine/stages/clipping/external_rig.h"
#include "tests/engine/stages/vectors/node_rig.h"

#include <gtest/gtest.h>

#include <functional>

namespace
{
using namespace vorlan;
using namespace test;

[[gnu::noipa]] void asInABlock (const std::function<void()>& work)
{
    const ProcessingFloatMode mode;
    work();
}

struct TowardZero : testing::Test, NodeRig
{
    static double follow (EvfModulator& follower, const Samples& input)
    {
        for (const auto sample : input)
            follower.pushSample (sample, sample, -sample);
        follower.tick();
        return follower.output();
    }
};

TEST_F (TowardZero, preampSoundsTheSameAndKeepsSilenceSilent)
{
    ExternalRig rig;
    rig.setKernel (noise (64, 1));
    const auto input = noise (300, 2);

    for (const auto* algorithm : { "basicclipper", "basicclipperfir", "basicclipperfirz" })
        for (const int factor : { 1, 8 })
        {
            auto settings = preamp (algorithm, 1, factor);
            settings.constants[10] = 8;
            rig.start (settings);
            const auto expected = rig.play (input);

            auto left = input, right = Samples (input.size());
            rig.start (settings);
            asInABlock ([&] { rig.stage.tick(), rig.play (left, right); });
            EXPECT_LT (largestDifference (left, expected), 1e-12) << algorithm << " x " << factor;
            EXPECT_EQ (right, Samples (input.size())) << algorithm << " x " << factor;
        }
}

TEST_F (TowardZero, clipperAtFullRangeHasASpanOfOneAtEveryThreshold)
{
    Clipper clipper (signals);
    clipper.configure (
        { .threshold = "MIX1", .range = "ON", .curve = "tanh", .mode = TransferMode::magnitude });
    for (int position = -19; position < 20; ++position)
    {
        double sample = 0.5;
        move (position / 20.0);
        asInABlock ([&] { clipper.refresh(), clipper.processSample (sample, 0); });
        ASSERT_NEAR (sample, std::tanh (0.5), 1e-12) << position;
    }
}

TEST_F (TowardZero, settledNodeStaysAtRestUntilASourceMoves)
{
    for (int position = -9; position < 10; ++position)
    {
        move (position / 10.0);
        const auto node = root ({ { 1 }, { 3 } }, { .source = "MIX1",
                                                    .liquidFactor = 0.7,
                                                    .liquidSource = "MIX1",
                                                    .gainPadFactor = 0.3,
                                                    .gainPadSource = "MIX1",
                                                    .panFactor = 0.6,
                                                    .panSource = "MIX1" });
        settled (*node);
        const auto writes = node->writeCount;
        asInABlock ([&] { step (*node); });
        ASSERT_EQ (node->writeCount, writes) << position;

        move (position / 10.0 + 1e-9);
        asInABlock ([&] { step (*node); });
        ASSERT_GT (node->writeCount, writes) << position;
    }
}

TEST_F (TowardZero, stretchedNodeStaysAtRestUntilItsSourceMoves)
{
    for (int position = -9; position < 10; ++position)
    {
        move (position / 10.0);
        const auto node = root ({ noise (100, 1) });
        CoreTfun stage (signals);
        stage.configure ({ .a = "MIX1", .low = 0.5, .high = 2 });
        stage.attach (node);
        settled (*node);

        const auto stretchOnce = [&] { stage.handOver(), stage.waitForJob(), step (*node); };
        const auto writes = node->writeCount;
        asInABlock (stretchOnce);
        ASSERT_EQ (node->writeCount, writes) << position;

        move (position / 10.0 + 0.05);
        asInABlock (stretchOnce);
        ASSERT_GT (node->writeCount, writes) << position;
    }
}

TEST_F (TowardZero, followersOfEveryTypeReadTheSame)
{
    constexpr int typeCount = 59, rate = 8000;
    const auto input = noise (11 * rate, 1);
    EvfModulator meter (pool);

    for (int type = 0; type < typeCount; ++type)
    {
        meter.configure ({ .detectorType = type, .minAttack = 40, .minRelease = 900, .order = 2 }, rate);
        const auto expected = follow (meter, input);
        meter.reconfigure();
        asInABlock ([&] { follow (meter, input); });
        EXPECT_NEAR (meter.output(), expected, 1e-3) << type;
    }
}

TEST_F (TowardZero, movingAverageKeepsNothingOfALoudPast)
{
    auto loud = noise (20'000, 1);
    for (auto& sample : loud)
        sample *= 1e4;

    EvfModulator meter (pool);
    meter.configure ({ .detectorType = 30, .minRelease = 50 }, 44100);
    asInABlock ([&] { follow (meter, loud), follow (meter, Samples (125, 0.001)); });
    EXPECT_NEAR (meter.output(), 0.001, 1e-12);
}

TEST_F (TowardZero, lfoKeepsARateThatFitsTheTempo)
{
    LfoModulator lfo (signals, 1);
    lfo.configure ({ .maxRate = 3, .rateQuantize = 1, .rateSource = "ON", .shape = "Rise S" });
    asInABlock ([&] { lfo.tick (0.1, 100); });
    EXPECT_NEAR (signals->value (Signal::lfo1), 0.6, 1e-12);
}

TEST_F (TowardZero, overflowsReachNeitherSignalsNorGains)
{
    DnmModulator dnm (signals, 1);
    dnm.configure ({ "0", "ON", "0.0001", false, false, 0, 24 });
    GainPadHolder pad (signals);
    pad.configure ({ .items = { { 1e300 }, { 1e300 } } });
    Blender blender (signals);
    blender.set ({ "MIX1", "OFF", "gain unipolar left" });

    double left = 1, right = 1;
    move (1000);
    asInABlock ([&] { dnm.tick(), pad.update(), blender.update(), blender.processFrame (left, right); });
    EXPECT_EQ (signals->value (Signal::dnm1), 0);
    EXPECT_EQ (pad.leftGain(), 0);
    EXPECT_EQ (left, 0);
}
} // namespace
