// One band, in both precisions.
#include "plugin/processor/dsp/bands/band_processor.h"

#include "tests/plugin/processor/dsp/bands/plain_band.h"
#include "tests/support/allocation_watch.h"

#include <gtest/gtest.h>

namespace orvanthelium
{
namespace
{
template <typename Sample>
struct Band : testing::Test
{
    Band() { band.prepare (48000, 512); }

    Signal<Sample> processed (Signal<Sample> signal, const BandSettings& settings)
    {
        signal.inBlocksOf (512,
                           [&] (auto block)
                           {
                               band.updateParameters (settings);
                               band.process (block);
                           });
        return signal;
    }

    std::mt19937 random;
    BandProcessor band;
};

using Precisions = testing::Types<float, double>;
TYPED_TEST_SUITE (Band, Precisions, );

// Changes a few settings at a time, often to an end of their range.
void wander (BandSettings& settings, std::mt19937& random)
{
    for (auto* flag : { &settings.truePhase, &settings.mode1, &settings.mode2, &settings.mode3,
                        &settings.gainOn, &settings.multiply, &settings.modeS, &settings.modeC })
        *flag ^= random() % 12 == 0;

    settings.powerOn = random() % 30 != 0;
    settings.bypass = random() % 20 == 0;

    const auto move = [&] (float& value, float lowest, float highest)
    {
        if (random() % 10 == 0)
            value =
                std::lerp (lowest, highest, std::clamp (float (random() % 1401) / 1000 - 0.2f, 0.0f, 1.0f));
    };
    move (settings.spreadMilliseconds, 0, 40);
    move (settings.dryWetSpreadPercent, 0, 100);
    move (settings.gainDb, -6, 6);
    move (settings.widthPercent, 0, 200);
    move (settings.depthPercent, 0, 100);
    move (settings.correlationTarget, 0, 100);
}
} // namespace

TYPED_TEST (Band, equalsThePlainFormThroughEveryChangeWithoutAllocating)
{
    struct Case
    {
        double sampleRate;
        std::size_t maximumBlockSize;
        bool withLimiter;
    };
    for (auto& c :
         { Case { 44100, 700, false }, { 192000, 700, false }, { 48000, 1500, true }, { 44100, 64, true } })
    {
        BandProcessor fresh;
        PlainBand<TypeParam> plain (c.sampleRate);
        BandSettings settings;
        fresh.prepare (c.sampleRate, int (c.maximumBlockSize));

        std::atomic<float> correlation;
        BandCorrelation correlationMeter (correlation);
        correlationMeter.prepare (c.sampleRate);

        for (int block = 0; block < 400; ++block)
        {
            SCOPED_TRACE (testing::Message() << c.sampleRate << " Hz, block " << block);
            wander (settings, this->random);
            settings.limit = c.withLimiter && block % 50 < 40;

            auto actual = Signal<TypeParam>::noise (someBlockSize (this->random, c.maximumBlockSize),
                                                    this->random, 0.125);
            auto expected = actual;
            plain.process (expected, settings);
            const auto process = [&]
            {
                fresh.updateParameters (settings);
                fresh.process (actual.block());
            };
            ASSERT_EQ (test::allocationsDuring (process), 0);

            // The fades and the limiter's logarithms round differently.
            ASSERT_LE (largestDifference (actual, expected), c.withLimiter ? 1e-5 : 1e-6);
            ASSERT_NEAR (fresh.sideLevelInDb, plain.sideLevelInDb, 1e-3);
            ASSERT_NEAR (fresh.sideLevelOutDb, plain.sideLevelOutDb, 1e-3);
            correlationMeter.measure (actual.block());
            ASSERT_EQ (fresh.correlation, correlation);
        }
    }
}

TYPED_TEST (Band, answersAnImpulseWithTheseEchoes)
{
    struct Echo
    {
        std::size_t at;
        TypeParam left, right;
    };
    struct Case
    {
        const char* name;
        BandSettings settings;
        TypeParam rightImpulse; // the left one is 1
        std::vector<Echo> echoes;
    };
    const Case cases[] {
        { "neutral", {}, 0, { { 240, 1, 0 } } },
        { "power off", { .powerOn = false, .widthPercent = 0 }, 0, { { 240, 1, 0 } } },
        { "power off in true phase", { .powerOn = false, .truePhase = true }, 0, { { 0, 1, 0 } } },
        { "bypass", { .bypass = true, .widthPercent = 0 }, 0, { { 240, 1, 0 } } },
        { "bypass in true phase", { .bypass = true, .truePhase = true }, 0, { { 0, 1, 0 } } },
        { "true phase", { .truePhase = true }, 0, { { 0, 0.5, 0.5 }, { 240, 0.5, -0.5 } } },
        { "mono", { .widthPercent = 0, .multiply = true }, 0, { { 240, 0.5, 0.5 } } },
        { "wide", { .widthPercent = 200 }, 0, { { 240, 1.5, -0.5 } } },
        { "multiplied", { .widthPercent = 200, .multiply = true }, 0, { { 240, 2.5, -1.5 } } },
        { "mode 1",
          { .spreadMilliseconds = 10, .mode1 = true, .mode2 = false },
          1,
          { { 240, 1.5, 0.5 }, { 720, -0.5, 0.5 } } },
        { "mode 2",
          { .spreadMilliseconds = 10, .dryWetSpreadPercent = 50 },
          1,
          { { 240, 1, 1 }, { 720, 0.5, -0.5 } } },
        { "mode 3",
          { .spreadMilliseconds = 10, .mode2 = false, .mode3 = true },
          1,
          { { 240, 1, 1 }, { 240 + 23, 0.5, -0.5 }, { 240 + 91, -0.5, 0.5 }, { 720, 1, -1 } } },
        { "depth", { .depthPercent = 100 }, 0, { { 240, 1.25, -0.25 }, { 240 + 1296, 0.25, -0.25 } } },
    };

    for (const auto& c : cases)
    {
        Signal<TypeParam> expected (2048);
        for (const auto& echo : c.echoes)
        {
            expected.left[echo.at] = echo.left;
            expected.right[echo.at] = echo.right;
        }

        this->processed (Signal<TypeParam> (2048, 1, 0.5),
                         { .spreadMilliseconds = 40, .mode3 = true, .depthPercent = 1 });
        this->band.prepare (48000, 512); // must leave nothing of that behind
        this->band.updateParameters (c.settings);
        this->band.finishFades();
        const auto response =
            this->processed (Signal<TypeParam>::impulse (2048, 1, c.rightImpulse), c.settings);
        EXPECT_EQ (largestDifference (response, expected), 0) << c.name;
    }
}

TYPED_TEST (Band, limitsASideThatExceedsTheMid)
{
    const auto output =
        this->processed (Signal<TypeParam> (96000, TypeParam (0.3), TypeParam (-0.1)), { .limit = true });

    EXPECT_NEAR (output.left.back(), 0.231878, 1e-6);
    EXPECT_NEAR (output.right.back(), -0.031878, 1e-6);
    EXPECT_NEAR (this->band.sideLevelInDb, -20, 1e-4); // half of the side's 0.2
    EXPECT_NEAR (this->band.sideLevelOutDb, 20 * std::log10 (0.131878 / 2), 1e-4);
    EXPECT_NEAR (this->band.correlation, -1, 1e-4);
}

TYPED_TEST (Band, showsOnlyReductionsThatItMakes)
{
    const auto shownDb = [this] { return this->band.sideLevelOutDb - this->band.sideLevelInDb; };

    // Hits over something quiet in the middle. Their side stays 20 dB below their mid.
    Signal<TypeParam> drums (24000, TypeParam (0.01), TypeParam (0.01));
    for (std::size_t i = 0; i < drums.size(); ++i)
        if (i % 7000 > 5000)
        {
            drums.left[i] += TypeParam (0.55);
            drums.right[i] += TypeParam (0.45);
        }
    for (const bool truePhase : { false, true })
        for (const float target : { 0.0f, 100.0f })
            drums.inBlocksOf (512,
                              [&] (auto block)
                              {
                                  this->processed (
                                      Signal (block),
                                      { .truePhase = truePhase, .limit = true, .correlationTarget = target });
                                  EXPECT_NEAR (shownDb(), 0, 1e-3) << target;
                              });

    for (const auto& leftAsItIs :
         { BandSettings { .powerOn = false, .limit = true }, { .bypass = true, .limit = true } })
    {
        this->processed (Signal<TypeParam> (48000, TypeParam (0.3), TypeParam (-0.1)), { .limit = true });
        EXPECT_LT (shownDb(), -3);
        this->processed (Signal<TypeParam> (512), leftAsItIs);
        EXPECT_EQ (shownDb(), 0);
    }
}

TYPED_TEST (Band, publishesOnlyWhatItHasMeasured)
{
    using Published = std::array<float, 3>;
    const auto publishedAfter = [this] (std::size_t length, TypeParam side, const BandSettings& settings)
    {
        this->processed (Signal<TypeParam> (length, side, -side), settings);
        return Published { this->band.sideLevelInDb, this->band.sideLevelOutDb, this->band.correlation };
    };

    EXPECT_EQ (publishedAfter (9600, 1, { .metered = false }), (Published { -60, -60, 1 }));
    EXPECT_EQ (publishedAfter (9600, 1, { .powerOn = false }), (Published { -60, -60, -1 }));
    EXPECT_EQ (publishedAfter (9600, 0, { .bypass = true }), (Published { -60, -60, 1 }));
    EXPECT_EQ (publishedAfter (9600, 0, {}), (Published { -100, -100, 1 }));

    // What was measured before a pause or a reset is forgotten.
    publishedAfter (9600, 1, {});
    EXPECT_EQ (publishedAfter (512, 0, { .metered = false }).back(), -1);
    EXPECT_EQ (publishedAfter (512, 0, {}).back(), 1);
    publishedAfter (9600, 1, {});
    this->band.clear();
    EXPECT_EQ (this->band.correlation, 1);
}

TYPED_TEST (Band, soonShowsANegativeCorrelationButNeverOneWhereItIsPositive)
{
    // Of a tone whose channels are out of step. At +0.7 they have opposite signs for a quarter of the time.
    const auto lowestShown = [this] (double correlation, const BandSettings& settings)
    {
        Signal<TypeParam> tone (9600);
        for (std::size_t i = 0; i < tone.size(); ++i)
        {
            const auto phase = juce::MathConstants<double>::twoPi * 50 * double (i) / 48000;
            tone.left[i] = TypeParam (std::sin (phase));
            tone.right[i] = TypeParam (std::sin (phase + std::acos (correlation)));
        }

        float lowest = 1;
        tone.inBlocksOf (64,
                         [&] (auto block)
                         {
                             this->processed (Signal (block), settings);
                             lowest = std::min (lowest, this->band.correlation.load());
                         });
        return lowest;
    };

    for (const bool powerOn : { true, false })
    {
        this->band.clear();
        EXPECT_NEAR (lowestShown (0.7, { .powerOn = powerOn }), 0.7, 0.05);
        EXPECT_NEAR (lowestShown (-0.7, { .powerOn = powerOn }), -0.7, 0.05);
    }
}

TYPED_TEST (Band, rampsItsGainFromUnityOverFiftyMillisecondsUnlessToldToFinish)
{
    const Signal<TypeParam> constant (3000, 1, 1);
    const auto ramped = this->processed (constant, { .truePhase = true, .gainOn = true, .gainDb = 6 });
    EXPECT_NEAR (ramped.left[0], 1, 1e-3);
    EXPECT_NEAR (ramped.left[1199], (1 + 1.995262) / 2, 1e-4);
    EXPECT_NEAR (ramped.left[2399], 1.995262, 1e-6);

    const BandSettings quieter { .truePhase = true, .gainOn = true, .gainDb = -6 };
    this->band.updateParameters (quieter);
    this->band.finishFades();
    EXPECT_NEAR (this->processed (constant, quieter).left[0], 0.501187, 1e-6);
}
} // namespace orvanthelium
