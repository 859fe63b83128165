// Levels and correlation.
#include "plugin/processor/dsp/meter_sums.h"

#include "tests/plugin/processor/dsp/crossovers/plain_splitter.h"

#include <gtest/gtest.h>

namespace orvanthelium
{
TEST (Correlation, ofABandAndOfTheOutputDifferOnlyInSilence)
{
    struct Case
    {
        double left, right;
        float ofBand, ofOutput;
    };
    for (auto& c : { Case { 0.5, 0.25, 1, 1 },
                     { 0.5, -0.5, -1, -1 },
                     { 0.5, 0, 1, 1 },
                     { 0, 0, 1, 0 },
                     { 0.00009, -0.00009, 1, 0 },
                     { 0.00009, -0.00011, -1, -1 } })
    {
        Signal<double> signal (4, c.left, c.right);
        std::atomic<float> ofBand;
        BandCorrelation meter (ofBand);
        meter.prepare (40); // 100 ms are 4 samples
        meter.measure (signal.block());
        EXPECT_EQ (ofBand, c.ofBand) << c.left << ", " << c.right;
        EXPECT_EQ (computeCorrelation (signal.block(), 2), c.ofOutput) << c.left << ", " << c.right;
        EXPECT_EQ (computeCorrelation (signal.block(), 3), 0);
    }
    EXPECT_EQ (computeCorrelation (StereoBlock<float> {}, 2), 0);
}

TEST (Correlation, hasSixDecimals)
{
    auto signal = Signal<float>::impulse (2, 1, 0.1234567f);
    signal.right[1] = std::sqrt (1 - 0.1234567f * 0.1234567f);
    EXPECT_EQ (computeCorrelation (signal.block(), 2), 0.123457f);
}

TEST (GainMatchMeter, readTheLastSecondAboveTwoHundredHertzInBlocksOfAnyLength)
{
    constexpr int rate = 44100;
    std::mt19937 random;
    GainMatchMeter meters;
    std::atomic<float> levelDb = 0, silenceDb = 0;
    meters.prepare (rate);

    const auto play = [&] (Signal<double> signal)
    {
        for (std::size_t start = 0, length = 0; start < signal.size(); start += length)
        {
            length = std::min<std::size_t> (random() % 5000, signal.size() - start);
            meters.measure (
                StereoBlock<double> { { &signal.left[start], length }, { &signal.right[start], length } },
                levelDb, Signal<double> (length).block(), silenceDb);
        }
    };

    play (Signal<double>::noise (2 * rate, random));
    auto signal = Signal<double>::noise (rate, random, 0.1);
    std::ranges::fill (signal.right, 0.1);
    play (signal);

    PlainLinkwitzRiley (PlainLinkwitzRiley::Type::highpass, rate).process (signal, 200);
    double energy = 0;
    for (const auto* channel : { &signal.left, &signal.right })
        for (const auto sample : *channel)
            energy += sample * sample;
    EXPECT_NEAR (levelDb, 10 * std::log10 (energy / (2 * rate)), 0.05);
    EXPECT_EQ (silenceDb, -100);

    meters.restart();
    play (Signal<double> (rate / 10));
    EXPECT_EQ (levelDb, -100);
}
} // namespace orvanthelium
