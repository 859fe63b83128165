// The loops of a FIR oversampler, held against a convolution at the raised rate.
#include "bridges/oversampling_routines.h"
#include "tests/bridges/signals.h"

#include <gtest/gtest.h>

using namespace test;
using namespace bridges;

TEST (OversamplingRoutines, equalAConvolutionAtTheRaisedRate)
{
    constexpr int taps = 24, count = 21; // no multiple of what is computed at once

    for (const auto set : instructionSets())
        for (const int factor : { 2, 3, 8 })
        {
            const auto kernel = noise (taps, 1);
            PhaseTaps phases { factor, taps / factor };
            Samples phaseTaps (PhaseTaps::sizeFor (factor, phases.length));
            phases.taps = phaseTaps.data();
            for (int i = 0; i < taps; ++i)
                phaseTaps[phases.indexOf (i % factor, i / factor)] = kernel[i];

            const auto past = phases.length - 1, total = past + count;
            auto input = noise (total + kOutputsAtOnce, 2);
            input[total] = std::numeric_limits<double>::quiet_NaN(); // is read, but changes nothing
            Samples raised (count * factor), spread (total * factor);
            raiseRate (phases, input.data(), count, raised.data(), set);
            for (int i = 0; i < total; ++i)
                spread[i * factor] = input[i];
            const auto expected = convolved (spread, kernel);
            EXPECT_LT (largestDifference (raised, std::span (expected).subspan (past * factor)), 1e-14)
                << factor;

            const Samples reversed (kernel.rbegin(), kernel.rend());
            const auto high = noise (taps + (count + kOutputsAtOnce) * factor, 3),
                       all = convolved (high, kernel);
            Samples lowered (count), kept;
            lowerRate (reversed, factor, high.data(), lowered, set);
            for (int i = 0; i < count; ++i)
                kept.push_back (all[taps - 1 + i * factor]);
            EXPECT_LT (largestDifference (lowered, kept), 1e-14) << factor;

            Samples raisedSingly (count * factor), loweredSingly (count);
            for (int i = 0; i < count; ++i)
            {
                raiseRate (phases, &input[i], 1, &raisedSingly[i * factor], set);
                lowerRate (reversed, factor, &high[i * factor], { &loweredSingly[i], 1 }, set);
            }
            EXPECT_EQ (raisedSingly, raised) << factor;
            EXPECT_EQ (loweredSingly, lowered) << factor;
            EXPECT_EQ (lowerPair (reversed, { &high[0], &high[factor] }, set),
                       (std::array { lowered[0], lowered[1] }))
                << factor;
        }
}
