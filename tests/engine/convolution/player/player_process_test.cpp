// What a player's process calls compute while its kernels stand still, and what they never do.
#include "tests/engine/convolution/unit_cases.h"
#include "tests/support/allocation_watch.h"

#include <gtest/gtest.h>

#include <cstring>
#include <deque>
#include <xmmintrin.h>

using namespace test;
using namespace vorlan;

namespace
{
void addTo (Samples& sum, const Samples& more)
{
    std::ranges::transform (sum, more, sum.begin(), std::plus());
}

Samples raised (Samples samples, int power)
{
    for (auto& sample : samples)
        sample = std::pow (sample, power);
    return samples;
}
} // namespace

TEST (PlayerProcess, passesTheSignalBitForBitThroughAUnitImpulse)
{
    Stereo input { noise (3000, 1), noise (3000, 2) };
    input[0][5] = input[1][700] = -0.0;
    input[0][9] = std::numeric_limits<double>::infinity();

    forEachUnit (
        [&] (const UnitOptions& options)
        {
            for (const auto length : { 1, 10000 })
            {
                UnitRig rig (unmixedNode (length), options);
                rig.node->mix (both ({ 1.0 }));
                auto output = both (Samples (3000));
                rig.play (input, output, 0, 3000, RandomLengths());
                for (const auto side : { 0, 1 })
                    EXPECT_EQ (std::memcmp (output[side].data(), input[side].data(), 3000 * sizeof (double)),
                               0);
            }
        });
}

TEST (PlayerProcess, convolvesEachSideWithItsKernelInCallsOfAnyLength)
{
    const Stereo kernels { noise (1000, 1), noise (1000, 2) }, input { noise (4000, 3), noise (4000, 4) };
    const Stereo expected { convolved (input[0], kernels[0]), convolved (input[1], kernels[1]) };

    forEachUnit (
        [&] (UnitOptions options)
        {
            for (const auto callLength : { 1, 7, 128, 300 })
                for (const auto mono : { false, true })
                {
                    options.mono = mono;
                    const auto output = UnitRig (nodeWith (kernels), options).play (input, callLength);
                    EXPECT_LT (largestDifference (output[0], expected[0]), 1e-12) << callLength;
                    EXPECT_LT (largestDifference (output[1], expected[mono ? 0 : 1]), 1e-12) << callLength;
                }
        });
}

TEST (PlayerProcess, staysExactEnoughWhenTheEngineRoundsTowardZero)
{
    const auto kernel = noise (10000, 1), input = noise (16384, 2), expected = convolved (input, kernel);

    const auto saved = _mm_getcsr();
    _mm_setcsr (0xFFC0);
    const auto output = UnitRig (nodeWith (both (kernel))).play (both (input), 128);
    _mm_setcsr (saved);

    EXPECT_LT (largestDifference (output[0], expected), 1e-11);
}

TEST (PlayerProcess, sumsAPowerSeriesOfTheInputInEveryKindOfChain)
{
    enum class Kind
    {
        plain,
        hybrid,
        smooth
    };
    constexpr int length = 2000, units = 3;
    const Stereo input { noise (length, 1), noise (length, 2) };

    for (const auto kind : { Kind::plain, Kind::hybrid, Kind::smooth })
    {
        // The unit in the last slot shapes the input itself, where it plays at all.
        std::deque<UnitRig> rigs;
        auto expected = both (Samples (length));
        for (int unit = 0; unit <= units; ++unit)
        {
            const Stereo kernels { noise (900, 10 + unit), noise (900, 20 + unit) };
            rigs.emplace_back (nodeWith (kernels));
            if (unit < units || kind != Kind::plain)
                for (const auto side : { 0, 1 })
                    addTo (expected[side], convolved (raised (input[side], unit % units + 1), kernels[side]));
        }

        auto output = both (Samples (length, 99.0)), chainStore = output;
        const auto chain = outputAt (chainStore);
        RandomLengths lengths;
        for (int position = 0, count = 0; position < length; position += count)
        {
            count = std::min (lengths(), length - position);
            const auto call = [&] (int unit) { return rigs[unit].call (input, output, position, count); };

            if (kind == Kind::smooth)
            {
                rigs[0].player.processBlockPartitioned (OutputMode::write, call (0), {}, chain);
                rigs[units].player.processBlockPartitioned (OutputMode::add, call (units), {}, chain);
            }
            for (int unit = kind == Kind::smooth; unit < units; ++unit)
                rigs[unit].player.processChainStep (unit == 0, call (unit), chain);
            if (kind == Kind::hybrid)
                rigs[units].player.processBlock (call (units), OutputMode::add);
        }

        for (const auto side : { 0, 1 })
            EXPECT_LT (largestDifference (output[side], expected[side]), 1e-12) << int (kind);
    }
}

TEST (PlayerProcess, writesSilenceAndAddsNothingWithoutAnAlgorithm)
{
    UnitRig rig (nodeWith (both ({ 1.0 })), { .blockLength = 16 });
    rig.player.uninstall();
    rig.player.freeBuffers();

    const auto input = both (Samples (17, 1.0));
    auto output = both (Samples (17, 5.0)), expected = output;
    rig.player.processBlockCrossfade (OutputMode::add, rig.call (input, output, 0, -1), {});
    EXPECT_EQ (output, expected);

    rig.player.processBlockCrossfade (OutputMode::write, rig.call (input, output, 0, -1), {});
    for (auto& side : expected)
        std::fill_n (side.begin(), 16, 0.0);
    EXPECT_EQ (output, expected);
}

TEST (PlayerProcess, allocatesNothingWhileKernelsComeAndGo)
{
    constexpr int length = 40000;
    const std::array kernels { both (noise (14000, 1)), both (noise (9000, 2)), both (noise (30, 3)) };
    const auto input = both (noise (length, 4));
    const Samples falling { 1, 0 }, rising { 0, 1 };

    forEachUnit (
        [&] (const UnitOptions& options)
        {
            const auto node = unmixedNode (14000);
            auto secondOptions = options;
            secondOptions.set = 1;
            UnitRig chained (node, options), smooth (node, secondOptions);
            auto output = input, chain = input;
            RandomLengths lengths;
            const auto pooled = chained.pool->allocated() + smooth.pool->allocated();

            const auto play = [&]
            {
                for (int position = 0, count = 0; position < length; position += count)
                {
                    count = std::min (lengths(), length - position);
                    const auto tick = position / 2000;
                    node->mix (kernels[tick % 3], tick % 2);
                    chained.player.processChainStep (false, chained.call (input, output, position, count),
                                                     outputAt (chain));
                    smooth.player.processBlockCrossfade (
                        OutputMode::write, smooth.call (input, output, position, count),
                        { tick % 2 ? falling : rising, tick % 2 ? rising : falling, 2000 });
                }
            };
            EXPECT_EQ (allocationsDuring (play), 0);
            EXPECT_EQ (chained.pool->allocated() + smooth.pool->allocated(), pooled);
        });
}
