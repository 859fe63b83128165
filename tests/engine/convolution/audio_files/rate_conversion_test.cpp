// Rate conversion, held against sines that are computed at the new rate.
#include "engine/convolution/audio_files/rate_conversion.h"

#include "tests/bridges/tones.h"

#include <gtest/gtest.h>

using namespace vorlan;
using namespace test;

namespace
{
constexpr double kMinus140Db = 1e-7;

Samples converted (const Samples& input, RateChange change)
{
    Samples output (change.convertedFrames (int (input.size())));
    convertRate (input, output, change);
    return output;
}

// 400 samples of the lower rate, of which the filter reaches over the ends for 64.
Samples toneFor (RateChange change, double hertz)
{
    return sine (int (400 / std::min (change.ratio(), 1.0)), hertz, change.from, 1);
}

std::span<const double> middleOf (const Samples& samples)
{
    return std::span (samples).subspan (samples.size() / 5, samples.size() * 3 / 5);
}
} // namespace

// Ripple, delay and images would all show as a difference.
TEST (RateConversion, givesTheSameSineAtTheNewRateThroughoutThePassBand)
{
    for (const auto change : { RateChange { 48000, 44100 },
                               { 44100, 48000 },
                               { 48000, 96000 },
                               { 384000, 44100 },
                               { 44100, 192000 },
                               { 44101, 48000 } })
        for (int step = 0; step <= 13; ++step)
        {
            const auto hertz = 0.035 * step * std::min (change.from, change.to);
            const auto output = converted (toneFor (change, hertz), change);
            const auto expected = sine (int (output.size()), hertz, change.to, 1);
            EXPECT_LT (largestDifference (middleOf (output), middleOf (expected)), kMinus140Db)
                << change.from << " to " << change.to << " at " << hertz;
        }
}

TEST (RateConversion, removesWhatWouldFoldBack)
{
    for (const auto change : { RateChange { 96000, 44100 }, { 96000, 48000 }, { 192001, 48000 } })
        for (auto hertz = 0.545 * change.to; hertz < change.from / 2; hertz *= 1.04)
            EXPECT_LT (peakOf (middleOf (converted (toneFor (change, hertz), change))), kMinus140Db)
                << change.from << " to " << change.to << " at " << hertz;
}

TEST (RateConversion, takesSilenceForWhatLiesOutsideTheInput)
{
    const RateChange change { 48000, 32000 };
    for (const int length : { 2, 30, 300 })
    {
        const auto input = noise (length, 1);
        auto padded = input;
        padded.resize (length + 600);

        const auto output = converted (input, change), expected = converted (delayed (padded, 300), change);
        EXPECT_LT (largestDifference (output, std::span (expected).subspan (200, length * 2 / 3)), 1e-14)
            << length;
    }
}

TEST (RateConversionTable, holdsTheTenRatesAsDecimalTexts)
{
    for (const int rate : { 32000, 44100, 48000, 64000, 88200, 96000, 176400, 192000, 352800, 384000 })
        EXPECT_TRUE (RateConversionTable::holds (std::to_string (rate))) << rate;
    for (const auto* text : { "", "22050", "4410", "441000", "044100" })
        EXPECT_FALSE (RateConversionTable::holds (text)) << text;
}
