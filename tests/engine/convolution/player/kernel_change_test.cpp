// How a player takes new kernels from its node.
#include "engine/runtime/numbers/curves.h"
#include "tests/engine/convolution/unit_cases.h"

#include <gtest/gtest.h>

using namespace test;
using namespace vorlan;

namespace
{
const Stereo kImpulse = both ({ 1.0 }), kHalf = both ({ 0.5 }), kZero = both ({ 0.0 });

// The unit's gain over the next samples.
Samples gains (UnitRig& rig, int count, int callLength = 128)
{
    return rig.play (both (Samples (count, 1.0)), callLength)[0];
}

// The default fade, for the old kernel.
double fallingWeight (int samplesIntoFade)
{
    return std::pow (1 - std::clamp (samplesIntoFade, 0, 440) / 440.0, 2);
}

// A fade's first sample is still the old kernel's alone.
int startOfFade (const Samples& output, const Samples& oldOutput)
{
    const auto isSame = [] (double a, double b) { return std::abs (a - b) < 1e-10; };
    return int (std::ranges::mismatch (output, oldOutput, isSame).in1 - output.begin()) - 1;
}

Samples faded (Samples from, const Samples& to, int start)
{
    for (int i = 0; i < std::ssize (from); ++i)
        from[i] = fallingWeight (i - start) * from[i] + (1 - fallingWeight (i - start)) * to[i];
    return from;
}

// The two units of a program with SMOOTH, and the flips of the block step.
struct SmoothRig
{
    SmoothRig (int kernelLength, int tableLength, int samplesPerTick)
        : node (unmixedNode (kernelLength)), first (node), second (node, { .set = 1 }), falling (tableLength),
          tickLength (samplesPerTick)
    {
        makeFadeCurve (falling, 1);
        rising = falling;
        invertCurve (rising);
    }

    // Flips, mixes the kernels into the new set, and plays a constant 1.
    Samples tick (const Stereo& kernels)
    {
        set = 1 - set;
        node->mix (kernels, set);
        const SmoothTables tables { set == 0 ? falling : rising, set == 0 ? rising : falling, tickLength };

        const auto input = both (Samples (tickLength, 1.0));
        auto output = input;
        for (int position = 0, count = 0; position < tickLength; position += count)
        {
            count = std::min (lengths(), tickLength - position);
            first.player.processBlockCrossfade (OutputMode::write,
                                                first.call (input, output, position, count), tables);
            second.player.processBlockCrossfade (OutputMode::add,
                                                 second.call (input, output, position, count), tables);
        }
        EXPECT_EQ (output[0], output[1]);
        return output[0];
    }

    Samples ramp (double from, double to) const
    {
        Samples line;
        for (int i = 0; i < tickLength; ++i)
            line.push_back (from + (to - from) * i / tickLength);
        return line;
    }

    CoreRef<NodeDouble> node;
    UnitRig first, second;
    Samples falling, rising;
    int tickLength, set = 0;
    RandomLengths lengths;
};
} // namespace

TEST (KernelChange, fadesBetweenTheTwoConvolutionsWhereverInThePatternItComes)
{
    constexpr int taps = 10000, firstChange = 12288, length = firstChange + 8192;
    const auto input = both (noise (length, 1));
    const Stereo before { noise (taps, 2), noise (taps, 3) }, after { noise (taps, 4), noise (100, 5) };
    Stereo oldOutput, newOutput;
    for (const auto side : { 0, 1 })
    {
        oldOutput[side] = convolved (input[side], before[side]);
        newOutput[side] = convolved (input[side], after[side]);
    }

    forEachUnit (
        [&] (const UnitOptions& options)
        {
            for (int block = 0; block < 32; ++block)
            {
                UnitRig rig (nodeWith (before), options);
                const auto change = firstChange + 128 * block;
                auto output = input;
                rig.play (input, output, 0, change, [] { return 128; });
                rig.node->mix (after);

                // Between them, the instruction sets try every block with both kinds of calls.
                if (block % 2 == int (options.instructionSet))
                    rig.play (input, output, change, length, [&] { return options.blockLength; });
                else
                    rig.play (input, output, change, length, RandomLengths (block));

                // Both sides fade together, though the right one is ready far sooner.
                const auto start = startOfFade (output[0], oldOutput[0]);
                ASSERT_TRUE (start >= change && start < length - 441) << block;
                for (const auto side : { 0, 1 })
                    ASSERT_LT (
                        largestDifference (output[side], faded (oldOutput[side], newOutput[side], start)),
                        1e-11)
                        << block;
            }
        });
}

TEST (KernelChange, fallsAlongTheSquareCurveOver441Samples)
{
    forEachUnit (
        [] (const UnitOptions& options)
        {
            for (const auto callLength : { 1, 7, 128, 300 })
            {
                UnitRig rig (nodeWith (kImpulse), options);
                gains (rig, 50);
                rig.node->mix (kZero);
                EXPECT_LT (largestDifference (gains (rig, 600, callLength),
                                              faded (Samples (600, 1.0), Samples (600), 0)),
                           1e-13);
            }
        });
}

TEST (KernelChange, followsTheUnitsRateTimeAndCurveWithoutBeingSetUpAgain)
{
    UnitRig rig (nodeWith (kImpulse));
    rig.settings->setCrossfade (50, 1);
    rig.settings->setSampleRate (100000);
    rig.node->mix (kZero);
    EXPECT_EQ (gains (rig, 6), (Samples { 1, 0.75, 0.5, 0.25, 0, 0 }));

    rig.settings->setCrossfade (-1, 1);
    rig.node->mix (kHalf);
    EXPECT_EQ (gains (rig, 2), (Samples { 0.5, 0.5 }));
}

TEST (KernelChange, holdsItsFadeRatherThanWaitForTheUnitsLock)
{
    UnitRig rig (nodeWith (kImpulse));
    rig.node->mix (kZero);
    const auto reached = gains (rig, 100).back();
    {
        const CoreLock::Hold hold (rig.settings->lock);
        EXPECT_EQ (gains (rig, 500), Samples (500, reached));
    }
    EXPECT_LT (largestDifference (gains (rig, 500), faded (Samples (500, 1.0), Samples (500), -100)), 1e-13);
}

TEST (KernelChange, needsBothTheMarkAndANewWriteAndLeavesTheMarkDuringAFade)
{
    UnitRig rig (nodeWith (kImpulse));
    auto& set = rig.node->sets[0];
    gains (rig, 10);

    set.kernels[0][0] = 0.25; // unseen, since no write is counted
    set.dirty = true;
    EXPECT_EQ (gains (rig, 500), Samples (500, 1.0));
    EXPECT_FALSE (set.dirty);

    rig.node->mix (kHalf);
    set.dirty = false; // as the kernel timer does
    EXPECT_EQ (gains (rig, 500), Samples (500, 1.0));

    set.dirty = true;
    gains (rig, 128);
    rig.node->mix (kZero);
    EXPECT_NEAR (gains (rig, 313).back(), 0.5, 1e-13);
    EXPECT_TRUE (set.dirty);
    EXPECT_LT (largestDifference (gains (rig, 500), faded (Samples (500, 0.5), Samples (500), 0)), 1e-13);
}

TEST (KernelChange, isNotHeldUpByAMixThatGaveTheSameKernelsButSeesEitherSideAndTheLength)
{
    UnitRig rig (nodeWith (both ({ 1, 1 })));
    const auto ones = both (Samples (441, 1.0));
    rig.node->mix (both ({ 1, 1 }));
    gains (rig, 10);

    rig.node->mix ({ Samples { 1, 1 }, Samples { 1, 2 } });
    EXPECT_NEAR (rig.play (ones, 128)[1].back(), 3, 1e-13);

    rig.node->currentLength = 1;
    rig.node->mix ({ Samples { 1, 1 }, Samples { 1, 2 } });
    EXPECT_NEAR (rig.play (ones, 128)[1].back(), 1, 1e-13);
}

TEST (KernelChange, startsFromTheLatestMixAfterAReinitialisationAndThenLooksAtItsOwnSetAgain)
{
    UnitRig rig (nodeWith (kImpulse));
    rig.node->mix (kHalf, 1);
    gains (rig, 10);

    ASSERT_TRUE (rig.player.reinitAlgorithm());
    EXPECT_EQ (gains (rig, 2), (Samples { 0.5, 0.5 }));
    rig.node->sets[0].dirty = true;
    EXPECT_EQ (gains (rig, 500).back(), 1);
}

TEST (KernelChange, bringsTheFirstKernelAtOnceWhenItIsShortAndFromSilenceWhenItIsLong)
{
    const auto input = noise (6000, 1);
    for (const auto taps : { 1000, 20000 })
    {
        const auto kernel = noise (taps, 2), expected = convolved (input, kernel);
        UnitRig rig (unmixedNode (taps));
        const auto stereo = both (input);
        auto output = stereo;
        rig.play (stereo, output, 0, 1500, RandomLengths());
        rig.node->mix (both (kernel));
        rig.play (stereo, output, 1500, 6000, [] { return 7; });

        const Samples silence (6000);
        const auto start = taps == 1000 ? 1500 - 441 : startOfFade (output[0], silence);
        auto heard = faded (silence, expected, start);
        std::fill_n (heard.begin(), 1500, 0.0);
        EXPECT_LT (largestDifference (output[0], heard), 1e-11) << taps;
        EXPECT_TRUE (taps == 1000 || (start > 1500 && start < 5000)) << start;
    }
}

TEST (KernelChange, takesAboutTheSameTimeWhateverTheCallsAndLongerForLongerKernels)
{
    struct Case
    {
        int taps, rate, callLength;
    };
    for (const auto& c :
         { Case { 44100, 44100, 128 }, { 44100, 44100, 1 }, { 176400, 44100, 128 }, { 44100, 192000, 128 } })
    {
        UnitRig rig (unmixedNode (c.taps));
        rig.settings->setSampleRate (c.rate);
        rig.node->mix (kImpulse);
        gains (rig, 8192);
        rig.node->mix (both (noise (c.taps, 1)));

        // The share is 1 %. Transforming takes some 5 ns a tap, and catching up at most as much again.
        const auto seconds =
            double (startOfFade (gains (rig, 12000, c.callLength), Samples (12000, 1.0))) / c.rate;
        EXPECT_GT (seconds * 0.01, c.taps * 5e-9) << c.taps;
        EXPECT_LT (seconds * 0.01, c.taps * 10e-9) << c.taps;
    }
}

TEST (SmoothChange, raisesEachNewKernelTwoTicksAfterItsMixWithNoFadeOfItsOwn)
{
    // The tables are made for the slow tick; a faster one must run through them all the same.
    for (const auto tickLength : { 512, 128 })
    {
        SmoothRig rig (1, 513, tickLength);
        const Samples mixed { 1, 1, 1, 0, 0, 0, 3, 4, 5, 5, 5, 5 },
            heard { 1, 1, 1, 1, 1, 0, 0, 0, 3, 4, 5, 5 };
        for (std::size_t tick = 0; tick < mixed.size(); ++tick)
            EXPECT_LT (largestDifference (rig.tick (both ({ mixed[tick] })),
                                          rig.ramp (tick == 0 ? 0 : heard[tick - 1], heard[tick])),
                       1e-13)
                << tickLength << " " << tick;
    }
}

TEST (SmoothChange, keepsTheOldKernelForMoreRoundsUntilTheNewSpectraAreReady)
{
    constexpr int taps = 44100;
    auto longKernel = both (Samples (taps, 2.0 / taps));
    SmoothRig rig (taps, 257, 256);
    for (int played = 0; played < taps; played += 256)
        rig.tick (kImpulse);

    int ticksWithOldKernel = 0;
    auto output = rig.tick (longKernel);
    for (; largestDifference (output, rig.ramp (1, 1)) < 1e-12 && ticksWithOldKernel < 20;
         ++ticksWithOldKernel)
        output = rig.tick (longKernel);

    EXPECT_GT (ticksWithOldKernel, 2);
    EXPECT_LT (largestDifference (output, rig.ramp (1, 2)), 1e-12);
    EXPECT_LT (largestDifference (rig.tick (longKernel), rig.ramp (2, 2)), 1e-12);
}

// The processor restarts its players when SMOOTH is switched, but they don't depend on that.
TEST (SmoothChange, fadesToAKernelThatWasWaitingForItsFlipWhenSmoothIsSwitchedOff)
{
    SmoothRig rig (1, 129, 128);
    for (const auto& kernels : { kImpulse, kImpulse, kImpulse, kHalf })
        rig.tick (kernels);

    EXPECT_LT (largestDifference (gains (rig.first, 600), faded (Samples (600, 1.0), Samples (600, 0.5), 0)),
               1e-13);
    rig.node->mix (kZero);
    EXPECT_EQ (gains (rig.first, 600).back(), 0);
}
