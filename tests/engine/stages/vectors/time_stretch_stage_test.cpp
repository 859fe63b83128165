// Stretching a tree's inputs, and the worker that does it.
#include "engine/stages/vectors/time_stretch_stage.h"
#include "tests/engine/stages/vectors/node_rig.h"
#include "tests/support/allocation_watch.h"

#include <gtest/gtest.h>

#include <thread>

namespace
{
using namespace vorlan;
using namespace test;

// Stretches the input kernels of a small tree and measures the result by the samples left before
// the trailing zeros. Tests without a worker call the node directly: prepareStretch comes before
// stretch, and a tick then mixes the new inputs. The others go through CoreTfun, where move
// changes the source, handOver gives the worker a job, and a tick of the tree after that job shows
// the new length.
int soundingLength (const Samples& kernel)
{
    return int (kernel.rend()
                - std::find_if (kernel.rbegin(), kernel.rend(), [] (double x) { return x != 0; }));
}

struct TimeStretch : testing::Test, NodeRig
{
    TimeStretch() { context.rate = 8000; }

    Node tree (int length = 1000) const
    {
        const Settings direct { .liquidSource = "OFF" };
        return root (
            inner (direct, leaf ({ noise (length, 1) }, direct), leaf ({ noise (length, 2) }, direct)),
            length);
    }

    static Samples stretched (VectorNode& node, double ratio)
    {
        node.prepareStretch();
        node.stretch (ratio);
        step (node);
        return kernelOf (node);
    }
};

TEST_F (TimeStretch, ratioRunsThroughThreePoints)
{
    // Linear between neighbouring points: -0.5 lies midway between low and mid, (0.5 + 1) / 2 =
    // 0.75.
    for (const auto& [source, ratio] :
         { std::pair { -1.0, 0.5 }, { -0.5, 0.75 }, { 0, 1 }, { 0.5, 1.5 }, { 1, 2 } })
        EXPECT_EQ (stretchRatioAt ({ .low = 0.5, .mid = 1, .high = 2 }, source), ratio);
}

TEST_F (TimeStretch, commitsWhatTheRatioAndTheTailLeave)
{
    struct Case
    {
        double ratio;
        int tailMicroseconds, length;
    };
    // At 8000 samples a second, 6000 microseconds are 48 samples, so ratio 0.5 leaves 1000 * 0.5 -
    // 48 = 452. At 0.03125 just 31 samples remain, fewer than the tail, and nothing is cut. Ratio
    // 2 stays within the tree's 1000, and a ratio of zero, below zero or NAN gives silence.
    for (const auto& c : { Case { 0.5, 0, 500 },
                           { 2, 0, 1000 },
                           { 0.5, 6000, 452 },
                           { 0.03125, 6000, 31 },
                           { 1, 6000, 952 },
                           { 0.5, -6000, 500 },
                           { 0, 0, 0 },
                           { -2, 6000, 0 },
                           { NAN, 0, 0 } })
    {
        context.stretch.tailMicroseconds = c.tailMicroseconds;
        const auto node = tree();
        settled (*node);
        EXPECT_EQ (soundingLength (stretched (*node, c.ratio)), c.length) << c.ratio;
    }
}

TEST_F (TimeStretch, fadeEndsWithTheKernelAlsoWhenItIsLonger)
{
    // Five samples from 1 to 0, laid on before the stretch and again after it.
    context.stretch.fadeMicroseconds = 625;
    const Settings direct { .liquidSource = "OFF" };
    // The ramp 1, 0.75, 0.5, 0.25, 0 laid on twice is its square, so 16 becomes 16, 9, 4, 1, 0. A
    // kernel of three samples gets the last three of these values, not a steeper ramp.
    EXPECT_EQ (stretched (*root ({ Samples (6, 16.0) }, direct), 1), (Samples { 16, 16, 9, 4, 1, 0 }));
    EXPECT_EQ (stretched (*root ({ Samples (3, 16.0) }, direct), 1), (Samples { 4, 1, 0 }));
}

TEST_F (TimeStretch, ratiosDoNotCompoundOverAResize)
{
    const auto used = tree(), fresh = tree();
    const auto longer = stretched (*used, 2);
    used->resize (1200);
    fresh->resize (1200);

    const auto expected = stretched (*fresh, 1);
    // Shows that the doubling did change the kernel, without which the equality below would prove
    // nothing.
    EXPECT_GT (largestDifference (longer, std::span (expected).first (1000)), 0.1);
    EXPECT_EQ (stretched (*used, 1), expected);
}

TEST_F (TimeStretch, workerFollowsTheSourceOnlyWhileItIsAttached)
{
    CoreTfun stage (signals);
    const auto node = tree();
    const auto lengthAt = [&] (double source)
    {
        move (source);
        EXPECT_EQ (allocationsDuring ([&] { stage.handOver(); }), 0);
        stage.waitForJob();
        step (*node);
        return soundingLength (kernelOf (*node));
    };

    // Its worker has never been started.
    stage.attach (node);
    EXPECT_EQ (lengthAt (-1), 1000);

    stage.configure ({ .a = "MIX1", .low = 0.25, .mid = 0.5 });
    EXPECT_EQ (lengthAt (-1), 1000);
    // The attach before configure had no effect, so the tree is attached again: 1000 * 0.25 = 250.
    stage.attach (node);
    EXPECT_EQ (lengthAt (-1), 250);
    EXPECT_EQ (lengthAt (0), 500);

    const auto writes = node->writeCount;
    lengthAt (0);
    EXPECT_EQ (node->writeCount, writes);

    // Also behind a job for another source.
    for (const auto& [source, length] : { std::pair { -1, 250 }, { 0, 500 } })
    {
        // This job alone would leave 375 samples, which differs from both expected lengths and so
        // betrays a stale result.
        move (-0.5);
        stage.handOver();
        move (source);
        stage.follow();
        step (*node);
        EXPECT_EQ (soundingLength (kernelOf (*node)), length);
    }

    stage.detach();
    EXPECT_EQ (lengthAt (-1), 500);
}

TEST_F (TimeStretch, treeTicksWhileItIsStretchedDetachedAndDestroyed)
{
    for (int round = 0; round < 6; ++round)
    {
        CoreTfun stage (signals);
        auto node = tree (400);
        stage.configure ({ .a = "MIX1", .low = 0.25, .mid = 0.5 });
        stage.attach (node);

        // A change that meets a running job is not lost.
        for (int tick = 0; tick < 200 || soundingLength (kernelOf (*node)) != 100; ++tick)
        {
            // From tick 200 on the source stays at -1, and the loop ends at 400 * 0.25 = 100
            // samples. A lost change would keep it running forever.
            move (tick < 200 ? std::sin (tick) : -1);
            stage.handOver();
            step (*node);
            std::this_thread::yield();
        }

        move (1);
        stage.handOver();
        node->resize (440);
        node->settle();
        move (0.5);
        stage.handOver();
        node.reset();
        // In odd rounds the stage is destroyed without a detach.
        if (round % 2 == 0)
            stage.detach();
    }
    EXPECT_EQ (pool->allocated(), 0);
}
} // namespace
