// The convolution scheme, held against plain convolution.
#include "engine/convolution/scheme/convolver.h"
#include "tests/engine/convolution/unit_cases.h"

#include <gtest/gtest.h>

using namespace test;
using namespace vorlan;

namespace
{
template <typename Check>
void forEachSetup (Check check)
{
    forEachUnit (
        [&] (const UnitOptions& options) {
            check (ConvolverSetup { CoreRef<CorePool>::make(), options.blockLength, options.instructionSet });
        });
}

// In place, in a random mix of single samples, whole blocks and everything around them.
Samples inRandomCalls (Convolver& convolver, Samples samples)
{
    std::mt19937 random (1);
    for (int position = 0, count = 0; position < std::ssize (samples); position += count)
    {
        const int choices[] { 1, convolver.samplesLeftInBlock(), int (random() % 20), int (random() % 400) };
        count = std::min (choices[random() % 4], int (samples.size()) - position);
        if (count == 1)
            samples[position] = convolver.processSample (samples[position]);
        else
            convolver.process (&samples[position], &samples[position], count);
    }
    return samples;
}
} // namespace

TEST (Convolver, isExactForKernelsThatEndAtEverySeamOfTheScheme)
{
    for (const auto length : { 1,   17,  64,  65,  96,   97,   128,  129,  192,  193,  672,  673,
                               768, 769, 960, 961, 5280, 5281, 5376, 5377, 5568, 5569, 14000 })
    {
        const auto kernel = noise (length, 1), input = noise (2 * length + 700, 2);
        const auto expected = convolved (input, kernel);
        forEachSetup (
            [&] (const ConvolverSetup& setup)
            {
                Convolver convolver (setup, length);
                convolver.setKernel (kernel);
                EXPECT_LT (largestDifference (inRandomCalls (convolver, input), expected), 1e-11) << length;
            });
    }
}

TEST (Convolver, isExactAroundPartitionsOfZerosAndPlaysNothingBeyondItsCapacity)
{
    constexpr int capacity = 30000;
    const auto input = noise (40000, 1);

    for (const auto& taps :
         { std::vector { 0, 700, 4000, 22000 }, { 130, 131, 9471 }, { capacity - 1 }, { 3, capacity }, {} })
    {
        Samples kernel (capacity + 1);
        for (const auto tap : taps)
            kernel[tap] = 1.0 + tap % 3;
        const auto expected = convolved (input, { kernel.begin(), kernel.begin() + capacity });

        forEachSetup (
            [&] (const ConvolverSetup& setup)
            {
                Convolver convolver (setup, capacity);
                convolver.setKernel (kernel);
                EXPECT_LT (largestDifference (inRandomCalls (convolver, input), expected), 1e-13)
                    << taps.size();
            });
    }
}

// Slow changes let results run out while they are being caught up on; fast ones find the most still under
// way.
TEST (Convolver, playsANewKernelAsIfItHadAlwaysBeenThereAtAnyPaceOfChange)
{
    const auto input = noise (120000, 1);
    std::vector<Samples> kernels, expected;
    for (const auto length : { 14000, 40, 9000, 3000, 500 })
    {
        auto& kernel = kernels.emplace_back (noise (length, length));
        for (int tap = 0; tap < length; ++tap)
            kernel[tap] *= tap < 40 || tap % 37 == 0; // thinned out, for the sake of the plain convolution
        expected.push_back (convolved (input, kernel));
    }

    forEachSetup (
        [&] (const ConvolverSetup& setup)
        {
            Convolver convolver (setup, 14000);
            convolver.setKernel (kernels[0]);
            std::mt19937 random (2);
            Samples output (input.size()), newOutput (input.size());
            std::size_t position = 0, playing = 0;

            const auto play = [&] (std::size_t count, bool both)
            {
                for (const auto end = std::min (position + count, input.size()); position < end;
                     position += count)
                {
                    count = std::min<std::size_t> (end - position, convolver.samplesLeftInBlock());
                    if (both)
                        convolver.processBoth (&input[position], &output[position], &newOutput[position],
                                               int (count));
                    else
                        convolver.process (&input[position], &output[position], int (count));

                    const auto errorOf = [&] (const Samples& got, std::size_t kernel)
                    {
                        return largestDifference ({ &got[position], count },
                                                  { &expected[kernel % kernels.size()][position], count });
                    };
                    ASSERT_LT (errorOf (output, playing), 1e-12) << position;
                    ASSERT_LT (both ? errorOf (newOutput, playing + 1) : 0, 1e-12) << position;
                }
            };

            while (position < input.size() && ! HasFailure())
            {
                convolver.beginChange (kernels[(playing + 1) % kernels.size()]);
                for (const auto pace = std::array { 1, 30, 900 }[playing % 3]; ! convolver.isChangeReady();)
                {
                    convolver.continueChange();
                    play (random() % pace, false);
                }
                play (random() % 1000, true);
                convolver.finishChange();
                ++playing;
                play (random() % 500, false);
            }
        });
}

TEST (Convolver, forgetsItsSignalAtAnyMomentOfAChangeAndKeepsTheKernels)
{
    const auto kernel = noise (10000, 1), input = noise (6000, 2), expected = convolved (input, kernel);

    for (int steps = 0; steps < 30; ++steps)
    {
        Convolver convolver ({ CoreRef<CorePool>::make() }, 10000);
        convolver.setKernel (noise (10000, 3));
        inRandomCalls (convolver, noise (8192 + 37 * steps, 4));

        convolver.beginChange (kernel);
        for (int step = 0; step < steps && ! convolver.isChangeReady(); ++step)
            convolver.continueChange();
        convolver.zeroSignal();

        const Samples silence (steps % 2 * 7000);
        EXPECT_EQ (inRandomCalls (convolver, silence), silence) << steps;
        convolver.rushChange();
        EXPECT_LT (largestDifference (inRandomCalls (convolver, input), expected), 1e-11) << steps;
    }
}
