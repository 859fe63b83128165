// The crossovers, in both modes and both precisions.
#include "plugin/processor/dsp/crossovers/band_splitter.h"

#include "tests/plugin/processor/dsp/crossovers/plain_splitter.h"
#include "tests/support/allocation_watch.h"

#include <gtest/gtest.h>

#include <complex>
#include <set>

namespace orvanthelium
{
namespace
{
using bridges::InstructionSet;

template <typename Sample>
struct Crossovers : testing::Test
{
    // Replaces the signal by the sum of its bands.
    void splitAndSum (Signal<Sample>& signal, const SplitSettings& settings, double sampleRate = 48000)
    {
        splitter.prepare (sampleRate, 512);
        signal.inBlocksOf (512,
                           [&] (auto block)
                           {
                               const auto bands = splitter.splitIntoBands (block, settings);
                               if (settings.bandCount == 1)
                                   return;
                               clear (block);
                               for (int band = 0; band < settings.bandCount; ++band)
                                   combine (block, bands[std::size_t (band)], std::plus());
                           });
    }

    std::mt19937 random;
    BandSplitter splitter;
};

using Precisions = testing::Types<float, double>;
TYPED_TEST_SUITE (Crossovers, Precisions, );

std::set<InstructionSet> runnableInstructionSets()
{
    return { InstructionSet::sse2, bridges::bestInstructionSet() };
}

// Changes one thing now and then, so that every filter's history lives through every kind of change.
void wander (SplitSettings& settings, std::mt19937& random)
{
    switch (random() % 8)
    {
        case 0:
        case 1:
            settings.bandCount = 1 + int (random() % 4);
            break;
        case 2:
            settings.linearPhase = ! settings.linearPhase;
            break;
        case 3:
            settings.frequencies[random() % 3] = float (30 << random() % 10);
            break;
    }
}

template <typename Sample>
double magnitudeDb (const std::vector<Sample>& impulseResponse, double cyclesPerSample)
{
    const auto turn = std::polar (1.0, -juce::MathConstants<double>::twoPi * cyclesPerSample);
    std::complex<double> sum, phase = 1;
    for (const double sample : impulseResponse)
        sum += sample * std::exchange (phase, phase * turn);
    return 20 * std::log10 (std::abs (sum));
}
} // namespace

TYPED_TEST (Crossovers, equalTheFrameworksFiltersThroughEveryChangeWithoutAllocating)
{
    for (const auto instructions : runnableInstructionSets())
    {
        const auto sampleRate = instructions == InstructionSet::sse2 ? 44100.0 : 96000.0;
        PlainSplitter<TypeParam> plain (sampleRate);
        SplitSettings settings;
        this->splitter.prepare (sampleRate, 700, instructions);

        for (int block = 0; block < 300; ++block)
        {
            wander (settings, this->random);
            auto input = Signal<TypeParam>::noise (someBlockSize (this->random, 700), this->random, 1);
            const auto expected = plain.split (input, settings);

            SplitBands<TypeParam> split;
            ASSERT_EQ (test::allocationsDuring (
                           [&] { split = this->splitter.splitIntoBands (input.block(), settings); }),
                       0);

            // Only a fused multiply-add and the fades of linear phase round differently.
            const auto tolerance = instructions == InstructionSet::sse2 && ! settings.linearPhase ? 0 : 1e-6;
            for (std::size_t band = 0; band < expected.size(); ++band)
                ASSERT_LE (largestDifference (Signal (split[band]), expected[band]), tolerance)
                    << "block " << block << ", band " << band << " of " << settings.bandCount;
        }
    }
}

TYPED_TEST (Crossovers, withLinearPhaseSumToTheInputDelayedByTheirLatency)
{
    for (const auto& [bandCount, latency] : { std::pair { 1, 0 }, { 2, 720 }, { 3, 848 }, { 4, 912 } })
    {
        auto signal = Signal<TypeParam>::noise (3000, this->random, 1);
        const auto expected = signal.delayedBy (std::size_t (latency));

        this->splitAndSum (signal, { .bandCount = bandCount, .linearPhase = true });
        EXPECT_LT (largestDifference (signal, expected), 1e-6) << bandCount;
        EXPECT_EQ (splitLatency (bandCount, true), latency);
        EXPECT_EQ (splitLatency (bandCount, false), 0);
    }
}

TYPED_TEST (Crossovers, withoutLinearPhaseSumToAFlatMagnitude)
{
    for (const auto bandCount : { 2, 3, 4 })
    {
        auto response = Signal<TypeParam>::impulse (8192, 1, -1);
        this->splitAndSum (response, { .bandCount = bandCount });

        for (auto hz = 20.0; hz < 24000; hz *= 1.3)
            for (const auto* channel : { &response.left, &response.right })
                EXPECT_NEAR (magnitudeDb (*channel, hz / 48000), 0, 0.05)
                    << bandCount << " bands, " << hz << " Hz";
    }
}

TYPED_TEST (Crossovers, keepCutoffsBelowHalfTheSampleRate)
{
    for (const auto linearPhase : { false, true })
    {
        auto input = Signal<TypeParam>::noise (2000, this->random);
        const auto expected =
            PlainSplitter<TypeParam> (32000).split (input, { 4, { 200, 15680, 15680 }, linearPhase });

        this->splitter.prepare (32000, 2000);
        const auto split =
            this->splitter.splitIntoBands (input.block(), { 4, { 200, 16000, 20000 }, linearPhase });

        for (std::size_t band = 0; band < expected.size(); ++band)
            EXPECT_LT (largestDifference (Signal (split[band]), expected[band]), 1e-4) << band;
    }
}

TYPED_TEST (Crossovers, handOutASingleBandInPlace)
{
    Signal<TypeParam> input (4, 1, 2);
    this->splitter.prepare (48000, 4);
    const auto split = this->splitter.splitIntoBands (input.block(), { .bandCount = 1 });

    split[0].left[0] = 5;
    EXPECT_EQ (input.left[0], 5);
}

TYPED_TEST (Crossovers, recoverFromASampleThatIsNotANumber)
{
    for (const auto linearPhase : { false, true })
    {
        auto signal = Signal<TypeParam>::impulse (4096, NAN, INFINITY);
        this->splitAndSum (signal, { .bandCount = 4, .linearPhase = linearPhase });
        EXPECT_EQ (signal.left.back(), 0);
        EXPECT_EQ (signal.right.back(), 0);
    }
}

// An impulse on the left shows the taps; a full-scale low tone on the right makes the sums round coarsely.
TYPED_TEST (Crossovers, haveTheFrameworksTapsAndSums)
{
    using Sample = TypeParam;

    for (const auto order : { 1440, 256, 128 })
    {
        const auto taps = juce::dsp::FilterDesign<Sample>::designFIRLowpassWindowMethod (
            200, 48000, std::size_t (order), juce::dsp::WindowingFunction<Sample>::hamming, 2);
        juce::dsp::FIR::Filter<Sample> plain (taps);

        auto input = Signal<Sample>::impulse (4000, 1, 0), expected = input;
        for (std::size_t i = 0; i < input.size(); ++i)
        {
            input.right[i] = Sample (std::sin (0.01 * double (i)));
            expected.left[i] = taps->coefficients[int (i)]; // 0 beyond the last
            expected.right[i] = plain.processSample (input.right[i]);
        }

        for (const auto instructions : runnableInstructionSets())
        {
            FirLowpass<Sample> lowpass;
            auto output = input;
            lowpass.prepare (48000, order, instructions);
            lowpass.setCutoff (200);
            lowpass.process (output.block(), output.block());

            EXPECT_EQ (output.left, expected.left) << order;
            EXPECT_LT (largestDifference (output, expected), 1e-6) << order;
        }
    }
}
} // namespace orvanthelium
