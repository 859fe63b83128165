// Levels and correlation.
#include "plugin/processor/dsp/meters.h"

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
        EXPECT_EQ (measureCorrelation (signal.block()), c.ofBand) << c.left << ", " << c.right;
        EXPECT_EQ (computeCorrelation (signal.block(), 2), c.ofOutput) << c.left << ", " << c.right;
        EXPECT_EQ (computeCorrelation (signal.block(), 3), 0);
    }
    EXPECT_EQ (measureCorrelation (StereoBlock<float> {}), 1);
}

TEST (Correlation, hasSixDecimals)
{
    auto signal = Signal<float>::impulse (2, 1, 0.1234567f);
    signal.right[1] = std::sqrt (1 - 0.1234567f * 0.1234567f);
    EXPECT_EQ (measureCorrelation (signal.block()), 0.123457f);
}

TEST (LevelMeters, moveHalfwayToTheLevelsAboveTwoHundredHertz)
{
    std::mt19937 random;
    LevelMeters meters;
    PlainLinkwitzRiley highpass (PlainLinkwitzRiley::Type::highpass, 44100);
    std::atomic<float> levelDb = 0, silenceDb = 0;
    meters.prepare (44100);

    meters.measure (Signal<float> (64).block(), levelDb, Signal<float> (64).block(), silenceDb);
    EXPECT_EQ (levelDb, -50);

    for (int block = 0; block < 4; ++block)
    {
        const auto previousDb = levelDb.load();
        auto signal = Signal<double>::noise (300, random);
        std::ranges::fill (signal.right, 0.5);
        meters.measure (signal.block(), levelDb, Signal<double> (300).block(), silenceDb);

        highpass.process (signal, 200);
        double* channels[] { signal.left.data(), signal.right.data() };
        const juce::AudioBuffer<double> filtered (channels, 2, 300);
        const auto level = (filtered.getRMSLevel (0, 0, 300) + filtered.getRMSLevel (1, 0, 300)) / 2;
        EXPECT_NEAR (levelDb, (previousDb + 20 * std::log10 (level)) / 2, 1e-4);
    }
    EXPECT_EQ (silenceDb, -96.875f);

    meters.restart();
    meters.measure (Signal<float> (64).block(), levelDb, Signal<float> (64).block(), silenceDb);
    EXPECT_EQ (levelDb, -100);
}
} // namespace orvanthelium
