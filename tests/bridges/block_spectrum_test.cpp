// The spectrum of a block, against the sum that defines it.
#include "bridges/block_spectrum.h"

#include "tests/bridges/tones.h"

#include <gtest/gtest.h>

TEST (BlockSpectrum, givesTheBinsOfTheBlockCutOrPaddedToItsPoints)
{
    for (const int order : { 1, 6 })
    {
        const auto points = 1 << order;
        bridges::BlockSpectrum spectrum (order);

        for (const int length : { points + 5, points, points / 2 })
        {
            const auto block = test::noise (length, length);
            const auto bins = spectrum.of (block);
            ASSERT_EQ (std::ssize (bins), points / 2 + 1);

            for (int bin = 0; bin <= points / 2; ++bin)
            {
                std::complex<double> expected;
                for (int i = 0; i < std::min (length, points); ++i)
                    expected += block[i] * std::polar (1.0, -2 * std::numbers::pi * bin * i / points);
                EXPECT_LT (std::abs (bins[bin] - expected), 1e-12) << points << " " << length << " " << bin;
            }
        }
    }
}
