// What comes out of the whole processor, in both precisions.
#include "tests/engine/instance/bridge/recording_engine.h"
#include "tests/plugin/support/processor_fixture.h"

#include <gtest/gtest.h>

#include <complex>
#include <numbers>

namespace orvanthelium
{
namespace
{
using Changes = std::vector<std::pair<juce::String, float>>;

struct Pulse
{
    int position;
    double left, right;
};

template <typename Sample>
struct Sound : testing::Test
{
    using Audio = juce::AudioBuffer<Sample>;

    // A fresh instance, after its first block.
    test::ProcessorFixture& startWith (int bandCount, const Changes& changes = {},
                                       const test::HostSetup& setup = {})
    {
        makeWith (bandCount, changes).start (setup);
        return *host;
    }

    test::ProcessorFixture& makeWith (int bandCount, const Changes& changes = {})
    {
        host.emplace ([this] (Surroundings& around) { around.engine.factory = engine.factory(); });
        host->setBandCount (bandCount);
        for (const auto& [id, value] : changes)
            host->set (id, value);
        return *host;
    }

    // The impulse response is these pulses and nothing else.
    void expectResponse (double left, double right, const std::vector<Pulse>& pulses)
    {
        auto expected = test::constant<Sample> (2048, 0, 0);
        for (const auto& pulse : pulses)
        {
            expected.setSample (0, pulse.position, Sample (pulse.left));
            expected.setSample (1, pulse.position, Sample (pulse.right));
        }
        EXPECT_LT (largestDifference (host->render (test::impulse<Sample> (2048, left, right)), expected),
                   1e-6);
    }

    static double largestDifference (const Audio& output, const Audio& input, int delay = 0)
    {
        double largest = 0;
        for (const int channel : { 0, 1 })
        {
            for (int i = 0; i < output.getNumSamples(); ++i)
            {
                const double expected = i < delay ? 0 : input.getSample (channel, i - delay);
                const double difference = std::abs (output.getSample (channel, i) - expected);
                largest = std::max (largest, std::isnan (difference) ? HUGE_VAL : difference);
            }
        }
        return largest;
    }

    // How sharp a corner a 60 Hz tone at -12 dBFS gets while `change (seconds)` runs before each block, in
    // dB. It is the second difference, which such a tone hardly has and any step does.
    double sharpestCornerWhile (double seconds, std::function<void (double)> change)
    {
        const auto sampleRate = host->processor.getSampleRate();
        const auto toneFor = [=] (double length)
        {
            Audio tone (2, int (sampleRate * length));
            for (int i = 0; i < tone.getNumSamples(); ++i)
            {
                const auto sample = 0.25 * std::sin (2 * std::numbers::pi * 60 * i / sampleRate);
                tone.setSample (0, i, Sample (sample));
                tone.setSample (1, i, Sample (sample / 2));
            }
            return tone;
        };

        host->render (toneFor (0.2)); // whole periods
        auto tone = toneFor (seconds);
        const int blockSize = host->processor.getBlockSize();
        for (int start = 0; start < tone.getNumSamples(); start += blockSize)
        {
            change (start / sampleRate);
            Audio block (tone.getArrayOfWritePointers(), 2, start,
                         std::min (blockSize, tone.getNumSamples() - start));
            host->process (block);
        }

        double sharpest = 0;
        for (const int channel : { 0, 1 })
        {
            const auto* samples = tone.getReadPointer (channel);
            for (int i = 2; i < tone.getNumSamples(); ++i)
                sharpest = std::max (sharpest, std::abs (double (samples[i]) - 2 * double (samples[i - 1])
                                                         + double (samples[i - 2])));
        }
        return 20 * std::log10 (sharpest);
    }

    static double gainAt (double hertz, const Audio& response)
    {
        std::complex<double> sum;
        for (int i = 0; i < response.getNumSamples(); ++i)
            sum += double (response.getSample (0, i))
                   * std::polar (1.0, -2 * std::numbers::pi * hertz * i / 48000);
        return std::abs (sum);
    }

    test::RecordingEngine engine;
    std::optional<test::ProcessorFixture> host;
};

using Precisions = testing::Types<float, double>;
TYPED_TEST_SUITE (Sound, Precisions);

const double plus6Db = std::pow (10.0, 6.0 / 20);

// Something in every line and filter of four bands.
const Changes busy { { "PreAmp_On", 1 },  { "SpreadMid", 9 }, { "Mode3_Mid", 1 },
                     { "DepthHigh", 50 }, { "LimitHigh", 1 }, { "Gain_Out", 3 } };

TYPED_TEST (Sound, neutralLinearPhaseBandsOnlyDelayByTheReportedLatency)
{
    for (const auto& [bandCount, latency] : { std::pair { 1, 240 }, { 2, 960 }, { 3, 1088 }, { 4, 1152 } })
    {
        auto& host = this->startWith (bandCount, { { "LinearPhase", 1 } });
        const auto input = test::noise<TypeParam> (4000);
        EXPECT_LT (this->largestDifference (host.render (input), input, latency), 0.5e-5) << bandCount;
        EXPECT_EQ (host.processor.getLatencySamples(), latency);
    }
}

TYPED_TEST (Sound, neutralLinkwitzRileyBandsAreFlat)
{
    for (const int bandCount : { 2, 3, 4 })
    {
        const auto response = this->startWith (bandCount).render (test::impulse<TypeParam> (8192, 1, 0));
        for (double hertz = 20; hertz < 22000; hertz *= 1.3)
            EXPECT_NEAR (20 * std::log10 (this->gainAt (hertz, response)), 0, 0.05)
                << bandCount << ", " << hertz;
    }
}

TYPED_TEST (Sound, aBandDoesNotDropOutWhenItsGainIsFirstSwitchedOn)
{
    this->startWith (1).set ("GainOnLow", 1);
    this->expectResponse (1, 0.5, { { 240, 1, 0.5 } });
}

TYPED_TEST (Sound, theFirstSampleComesOutWholeWithoutAMessageLoop)
{
    const std::pair<Changes, double> cases[] {
        { {}, 1 },
        { { { "Gain_In", 6 }, { "Gain_Out", -12 }, { "GainOnLow", 1 }, { "GainLow", -6 } },
          1 / (plus6Db * plus6Db) },
    };
    for (const auto& [changes, gain] : cases)
    {
        this->makeWith (1, changes).prepare();
        this->expectResponse (1, 0.5, { { 240, gain, gain / 2 } });

        // Some hosts prepare first and restore the project afterwards.
        juce::MemoryBlock project;
        this->host->processor.getStateInformation (project);
        this->makeWith (4, { { "Gain_Out", 12 } }).prepare();
        this->host->processor.setStateInformation (project.getData(), int (project.getSize()));
        this->expectResponse (1, 0.5, { { 240, gain, gain / 2 } });
    }
}

// A host sends automation only with its blocks, so a preparation sees what the last play has left.
TYPED_TEST (Sound, everyBounceStartsAtTheSettingsThatItsFirstBlockBrings)
{
    const Changes gainsOn { { "GainOnLow", 1 },
                            { "GainOnMid", 1 },
                            { "GainOnMidHigh", 1 },
                            { "GainOnHigh", 1 },
                            { "LinearPhase", 1 } };
    const auto setAll = [] (test::ProcessorFixture& host, float decibels)
    {
        for (const auto* id : { "Gain_In", "Gain_Out", "GainLow", "GainMid", "GainMidHigh", "GainHigh" })
            host.set (id, decibels);
        for (const auto* id : { "WidthLow", "DepthLow", "DryWetSpread_Low", "LowMid_CrossoverFreq" })
            host.set (id, 50 + 5 * decibels);
        host.set ("SpreadLow", 10 + decibels);
        for (const auto* id : { "Mute_High", "Mid_Solo", "Bypass_Mid" })
            host.set (id, decibels > 0);
    };

    auto& fresh = this->makeWith (4, gainsOn);
    setAll (fresh, 3);
    fresh.prepare ({ .offline = true });
    const auto expected = fresh.render (test::noise<TypeParam> (4096));

    auto& host = this->makeWith (4, gainsOn);
    for (int bounce = 0; bounce < 2; ++bounce)
    {
        host.prepare ({ .offline = true });
        auto empty = test::constant<TypeParam> (0, 0, 0);
        host.process (empty);
        host.bypassed = true;
        host.render (test::constant<TypeParam> (512, 0, 0));
        host.bypassed = false;

        setAll (host, 3);
        EXPECT_EQ (this->largestDifference (host.render (test::noise<TypeParam> (4096)), expected), 0);
        setAll (host, -6);
        host.render (test::noise<TypeParam> (4096));
    }
}

TYPED_TEST (Sound, thePowerGoesOffWithoutAJumpInTime)
{
    auto& host = this->startWith (1);
    const auto input = test::noise<TypeParam> (1024);
    host.render (input);
    host.set ("Power_On", 0);

    const auto output = host.render (input);
    for (int i = 0; i < 1024; ++i)
        ASSERT_NEAR (output.getSample (1, i), input.getSample (1, (i + 1024 - 240) % 1024), 1e-6) << i;
}

TYPED_TEST (Sound, whatIsOnTheLeftStaysThereAtEverySampleRate)
{
    this->engine.latency = 100;
    for (const double sampleRate : { 44100, 48000, 88200, 96000, 192000 })
    {
        for (const auto& [bandCount, changes] :
             { std::pair { 1, Changes { { "WidthLow", 100 } } },
               { 1, Changes { { "LimitLow", 1 }, { "CorrelationTarget_Low", 0 } } },
               { 1, Changes { { "GainOnLow", 1 }, { "GainLow", 6 }, { "Gain_In", -6 }, { "Gain_Out", 3 } } },
               { 1, Changes { { "PreAmp_On", 1 } } },
               { 1, Changes { { "PreAmpHQ_On", 1 }, { "Power_On", 0 } } },
               { 1, Changes { { "Bypass_Low", 1 } } },
               { 4, Changes { { "Solo_Mid", 1 }, { "LimitMid", 1 }, { "CorrelationTarget_Mid", 0 } } },
               { 4, Changes { { "LinearPhase", 1 }, { "Mute_Low", 1 } } } })
        {
            auto leftAlone = test::noise<TypeParam> (4096);
            leftAlone.clear (1, 0, 4096);
            const auto output =
                this->startWith (bandCount, changes, { .sampleRate = sampleRate }).render (leftAlone);
            EXPECT_LT (output.getMagnitude (1, 0, 4096), 0.001 * output.getMagnitude (0, 0, 4096))
                << sampleRate << " " << changes[0].first;
        }
    }
}

TYPED_TEST (Sound, noControlButALinkwitzRileyCrossoverIsHeardMoving)
{
    struct Case
    {
        const char* id;
        float from, to;
        Changes changes = {};
        int bandCount = 1;
    };

    const Changes mode1 { { "Mode1_Low", 1 }, { "Mode2_Low", 0 } },
        mode3 { { "Mode3_Low", 1 }, { "Mode2_Low", 0 } };
    const Case cases[] {
        { "Gain_In", -12, 6 },
        { "Gain_Out", -12, 6 },
        { "CorrelationTarget_Low", 0, 100, { { "LimitLow", 1 }, { "WidthLow", 200 }, { "MultiplyLow", 1 } } },
        { "GainLow", -6, 6, { { "GainOnLow", 1 } } },
        { "WidthLow", 0, 200 },
        { "DepthLow", 0, 100 },
        { "SpreadLow", 0, 40 },
        { "SpreadLow", 40, 0, mode1 },
        { "SpreadLow", 0, 40, mode3 },
        { "DryWetSpread_Low", 0, 100, { { "SpreadLow", 10 } } },
        { "LowMid_CrossoverFreq", 30, 1000, { { "LinearPhase", 1 }, { "WidthLow", 0 } }, 2 },
    };
    for (const auto& [sampleRate, blockSize] : { std::pair { 44100.0, 441 }, { 96000.0, 64 } })
    {
        for (const auto& c : cases)
        {
            auto& host = this->makeWith (c.bandCount, c.changes);
            host.set (c.id, c.from);
            host.prepare ({ .sampleRate = sampleRate, .blockSize = blockSize, .offline = true });
            const auto move = [&] (double seconds)
            { host.set (c.id, std::lerp (c.from, c.to, float (std::min (1.0, seconds / 2)))); };
            EXPECT_LT (this->sharpestCornerWhile (2.2, move), -85) << c.id << " at " << sampleRate;
        }
    }
}

TYPED_TEST (Sound, noSwitchClicksUnlessItChangesLatencyOrBands)
{
    const std::tuple<int, const char*, Changes> cases[] {
        { 1, "Mute_Low", {} },
        { 3, "Mute_Low", {} },
        { 3, "Solo_Mid", {} },
        { 1, "Mid_Solo", {} },
        { 1, "Side_Solo", {} },
        { 1, "Bypass_Low", { { "WidthLow", 0 } } },
        { 1, "Bypass_Low", { { "WidthLow", 0 }, { "True_Phase", 1 } } },
        { 1, "Power_On", { { "WidthLow", 0 } } },
        { 1, "Power_On", { { "Gain_Out", -6 } } },
        { 1, "GainOnLow", { { "GainLow", -6 } } },
        { 1, "Power_On", { { "PreAmp_On", 1 } } },
        { 1, "Mode1_Low", { { "SpreadLow", 10 } } },
        { 1, "Mode2_Low", { { "SpreadLow", 10 } } },
        { 1, "Mode3_Low", { { "SpreadLow", 10 } } },
        { 1, "MultiplyLow", { { "WidthLow", 200 } } },
        { 1, "LimitLow", { { "WidthLow", 200 }, { "MultiplyLow", 1 } } },
        { 1, "ModeS_Low", { { "LimitLow", 1 }, { "WidthLow", 200 }, { "MultiplyLow", 1 } } },
        { 1, "ModeC_Low", { { "LimitLow", 1 }, { "WidthLow", 200 }, { "MultiplyLow", 1 } } },
    };
    this->engine.gain = 3;
    this->engine.latency = 100;
    for (const auto& [bandCount, id, changes] : cases)
    {
        auto& host = this->startWith (bandCount, changes);
        int presses = 0;
        const auto press = [&] (double seconds)
        {
            if (seconds > 0.087 * (presses + 1))
            {
                host.set (id, 1 - host.get (id));
                ++presses;
            }
        };
        EXPECT_LT (this->sharpestCornerWhile (0.5, press), -80)
            << id << " with " << bandCount << " bands and " << (changes.empty() ? "" : changes.back().first);
    }
}

TYPED_TEST (Sound, echoesAndLinearPhaseFiltersEndWithinTheTailThatTheHostIsTold)
{
    const Changes longestEchoes { { "SpreadLow", 40 }, { "Mode1_Low", 1 },   { "Mode3_Low", 1 },
                                  { "DepthLow", 100 }, { "LinearPhase", 1 }, { "PreAmp_On", 1 } };
    this->engine.latency = 128; // the end of the shipped preamp's filters
    for (const int bandCount : { 1, 4 })
    {
        auto& host = this->startWith (bandCount, longestEchoes, { .sampleRate = 44100 });
        const auto tail = int (host.processor.getTailLengthSeconds() * 44100);
        const auto response = host.render (test::impulse<TypeParam> (8192, 1, 0.5));
        EXPECT_EQ (response.getMagnitude (tail, 8192 - tail), 0) << bandCount;
    }
}

TYPED_TEST (Sound, aBandOnXStaysInTimeWithTheOthersMid)
{
    for (const float truePhase : { 0, 1 })
    {
        const auto response = this->startWith (3, { { "True_Phase", truePhase }, { "Bypass_Mid", 1 } })
                                  .render (test::impulse<TypeParam> (8192, 1, 1));
        for (double hertz = 20; hertz < 22000; hertz *= 1.3)
            EXPECT_NEAR (20 * std::log10 (this->gainAt (hertz, response)), 0, 0.05) << truePhase << hertz;
    }
}

TYPED_TEST (Sound, aLinearPhaseBandThatIsMonoHasNoSideWithAnyNumberOfBands)
{
    for (const int bandCount : { 2, 3, 4 })
    {
        const Changes monoBelow1kHz { { "LinearPhase", 1 },
                                      { "WidthLow", 0 },
                                      { "LowMid_CrossoverFreq", 1000 },
                                      { "MidHigh_CrossoverFreq", 3000 } };
        const auto response =
            this->startWith (bandCount, monoBelow1kHz).render (test::impulse<TypeParam> (8192, 1, -1));
        EXPECT_LT (20 * std::log10 (this->gainAt (500, response)), -60) << bandCount;
    }
}

TYPED_TEST (Sound, aPreparationOrAResetLeavesNothingOfThePlaybackBeforeIt)
{
    this->engine.latency = 100;
    for (const float linearPhase : { 0, 1 })
    {
        auto changes = busy;
        changes.emplace_back ("LinearPhase", linearPhase);
        auto& fresh = this->makeWith (4, changes);
        fresh.prepare ({ .offline = true });
        const auto expected = fresh.render (test::noise<TypeParam> (4096));

        auto& host = this->startWith (4, changes);
        for (const bool prepares : { true, false })
        {
            host.set ("Gain_Out", -6);
            host.render (test::noise<TypeParam> (4096));
            host.set ("Gain_Out", 3);

            prepares ? host.prepare ({ .offline = true }) : host.processor.reset();
            EXPECT_EQ (this->largestDifference (host.render (test::noise<TypeParam> (4096)), expected), 0)
                << linearPhase << prepares;
        }
    }
}

TYPED_TEST (Sound, aLimiterWithoutModesForgetsTheStrengthThatItHad)
{
    const auto renderAfterPlayingWith = [this] (float modeS)
    {
        auto& host = this->startWith (
            1, { { "LimitLow", 1 }, { "CorrelationTarget_Low", 90 }, { "ModeS_Low", modeS } });
        host.set ("ModeS_Low", 0);
        host.prepare();
        return host.render (test::noise<TypeParam> (4096));
    };
    const auto neverHadOne = renderAfterPlayingWith (0);
    EXPECT_EQ (this->largestDifference (renderAfterPlayingWith (1), neverHadOne), 0);
}

TYPED_TEST (Sound, oneBandAnswersAnImpulseAsItsControlsSay)
{
    struct Case
    {
        const char* name;
        Changes changes;
        double right; // the left is 1
        std::vector<Pulse> pulses;
    };

    const Case cases[] {
        { "width", { { "WidthLow", 200 }, { "MultiplyLow", 1 } }, 0, { { 240, 2.5, -1.5 } } },
        { "spread",
          { { "SpreadLow", 10 }, { "Mode1_Low", 1 }, { "Mode2_Low", 0 } },
          1,
          { { 240, 1.5, 0.5 }, { 720, -0.5, 0.5 } } },
        { "gains", { { "Gain_In", 12 }, { "Gain_Out", -6 } }, 0, { { 240, plus6Db, 0 } } },
        { "power off",
          { { "Power_On", 0 }, { "Gain_In", 6 }, { "Gain_Out", 6 }, { "WidthLow", 0 } },
          0,
          { { 240, 1, 0 } } },
        { "true phase", { { "True_Phase", 1 } }, 0, { { 0, 0.5, 0.5 }, { 240, 0.5, -0.5 } } },
        { "mute", { { "Mute_Low", 1 }, { "Solo_Low", 1 } }, 0, {} },
        { "another band's solo", { { "Solo_High", 1 } }, 0, { { 240, 1, 0 } } },
        { "idle controls",
          { { "Balance_Low", 6 }, { "OffMultiplyLow", 0 }, { "Lookahead", 1 } },
          0,
          { { 240, 1, 0 } } },
        { "mid solo", { { "Mid_Solo", 1 } }, 0.5, { { 240, 0.75, 0.75 } } },
        { "side solo", { { "Side_Solo", 1 } }, 0.5, { { 240, 0.25, 0.25 } } },
        { "both solos", { { "Mid_Solo", 1 }, { "Side_Solo", 1 } }, 0.5, {} },
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE (c.name);
        this->startWith (1, c.changes);
        this->expectResponse (1, c.right, c.pulses);
    }
}

TYPED_TEST (Sound, theLimiterSettlesOnAConstantSignal)
{
    const auto output =
        this->startWith (1, { { "LimitLow", 1 } }).render (test::constant<TypeParam> (96000, 0.3, -0.1));
    EXPECT_NEAR (output.getSample (0, 95999), 0.231878, 2e-6);
    EXPECT_NEAR (output.getSample (1, 95999), -0.031878, 2e-6);
}

TYPED_TEST (Sound, soloAndMuteChooseTheBandsThatAreSummed)
{
    struct Case
    {
        int bandCount;
        Changes changes;
        std::array<double, 4> gains; // in the middle of each of four bands
    };

    const Case cases[] {
        { 4, { { "Mute_MidHigh", 1 } }, { 1, 1, 0, 1 } },
        { 4, { { "Mute_Low", 1 }, { "Mute_High", 1 } }, { 0, 1, 1, 0 } },
        { 4, { { "Solo_High", 1 }, { "Solo_Mid", 1 }, { "Mute_Mid", 1 } }, { 0, 1, 0, 1 } },
        { 3, { { "Solo_MidHigh", 1 } }, { 0, 0, 1, 1 } },
        { 2, { { "Solo_High", 1 } }, { 1, 1, 1, 1 } }, // a band that is not in use
    };
    for (const auto& c : cases)
    {
        const auto response =
            this->startWith (c.bandCount, c.changes).render (test::impulse<TypeParam> (8192, 1, 0));
        for (std::size_t band = 0; const double hertz : { 40, 450, 3200, 20000 })
            EXPECT_NEAR (this->gainAt (hertz, response), c.gains[band++], 0.1)
                << c.changes[0].first << ", " << hertz;
    }
}

TYPED_TEST (Sound, thePreampSendsTheSideThroughTheEngineAndTheMidWaits)
{
    struct Case
    {
        Changes changes;
        int latency;
        std::vector<Pulse> pulses;
    };

    const Case cases[] {
        { {}, 240, { { 240, 1, 0 } } },
        { { { "PreAmp_On", 1 } }, 340, { { 340, 2, -1 } } },
        { { { "PreAmpHQ_On", 1 } }, 340, { { 340, 2, -1 } } },
        { { { "PreAmp_On", 1 }, { "Power_On", 0 } }, 340, { { 340, 1, 0 } } },
        { { { "PreAmp_On", 1 }, { "PreAmpHQ_On", 1 } }, 340, { { 340, 2, -1 } } },
    };
    this->engine.gain = 3;
    this->engine.latency = 100;
    for (const auto& c : cases)
    {
        EXPECT_EQ (this->startWith (1, c.changes).processor.getLatencySamples(), c.latency);
        this->expectResponse (1, 0, c.pulses);
    }
    EXPECT_EQ (this->engine.channelHadSound, (std::array { true, false, false, false }));
}

TYPED_TEST (Sound, midAndSideStayTogetherWhenThePreampOrThePowerComesBack)
{
    this->engine.latency = 100;
    auto& host = this->startWith (1, { { "PreAmp_On", 1 } });
    auto leftAlone = test::noise<TypeParam> (700);
    leftAlone.clear (1, 0, 700);

    for (const auto* id : { "Power_On", "PreAmp_On" })
    {
        for (const float value : { 1.0f, 0.0f, 1.0f })
        {
            host.set (id, value);
            leftAlone.applyGain (TypeParam (-0.9));
            EXPECT_LT (host.render (leftAlone).getMagnitude (1, 0, 700), 1e-6) << id << " " << value;
        }
    }
}

TYPED_TEST (Sound, noSwitchBringsBackWhatPlayedBeforeIt)
{
    struct Case
    {
        int bandCount;
        const char* id;
    };

    this->engine.latency = 100;
    for (const auto& [bandCount, id] : { Case { 1, "PreAmp_On" },
                                         { 1, "Power_On" },
                                         { 1, "True_Phase" },
                                         { 1, "Bypass_Low" },
                                         { 1, "LimitLow" },
                                         { 1, "DepthLow" },
                                         { 1, "SpreadLow" },
                                         { 1, "Mode1_Low" },
                                         { 1, "Mode2_Low" },
                                         { 1, "Mode3_Low" },
                                         { 1, "Bands" },
                                         { 4, "LinearPhase" } })
    {
        auto& host = this->startWith (bandCount, { { "SpreadLow", 20 }, { "Mode2_Low", 0 } });
        for (const float value : { 1, 0, 0, 1 })
        {
            host.render (test::noise<TypeParam> (4096));
            const bool isKnob = host.processor.parameters.getParameterRange (id).end > 1;
            host.set (id, isKnob ? 20 * value : value);
            host.render (test::constant<TypeParam> (4096, 0, 0));
            host.set (id, isKnob ? 20 * (1 - value) : 1 - value);
            EXPECT_EQ (host.render (test::constant<TypeParam> (4096, 0, 0)).getMagnitude (0, 4096), 0)
                << id << " " << value;
        }
    }
}

TYPED_TEST (Sound, thePreampIsSwitchedWithoutAGap)
{
    this->engine.latency = 100;
    auto& host = this->startWith (1);
    const auto input = test::noise<TypeParam> (1024);
    host.render (input);

    // The jump in time, which the latency brings, passes through the band first.
    int before = 240;
    for (const auto& [value, after] : { std::pair { 1.0f, 340 }, { 0.0f, 240 }, { 1.0f, 340 } })
    {
        host.set ("PreAmp_On", value);
        const auto output = host.render (input);
        for (int i = 0; i < 1024; ++i)
            for (const int channel : { 0, 1 })
                ASSERT_NEAR (output.getSample (channel, i),
                             input.getSample (channel, (i + 1024 - (i < 240 ? before : after)) % 1024), 1e-6)
                    << value << " " << i;
        before = after;
    }
}

TYPED_TEST (Sound, theMidWaitsForTheLatencyThatTheEngineHasAfterItsPass)
{
    this->startWith (1, { { "PreAmp_On", 1 } });
    this->engine.nextLatency = 100;
    this->expectResponse (1, 0, { { 340, 1, 0 } });
}

TYPED_TEST (Sound, isTheSameAtEveryBlockSizeAlsoBeyondThePreparedOne)
{
    struct Case
    {
        double sampleRate;
        int prepared, given;
    };

    // Without what depends on the blocks by design: the limiter's ramps.
    const Changes busy { { "SpreadLow", 7 },
                         { "Mode1_Low", 1 },
                         { "Mode3_Low", 1 },
                         { "WidthdMid", 170 },
                         { "DepthMidHigh", 60 },
                         { "PreAmp_On", 1 },
                         { "High_CrossoverFreq", 12000 } };
    this->engine.latency = 100;
    const auto input = test::noise<TypeParam> (9000);

    for (const auto& c : { Case { 44100, 1, 1 }, Case { 48000, 64, 4096 }, Case { 96000, 4096, 333 },
                           Case { 192000, 4096, 4096 } })
    {
        for (const float linearPhase : { 0.0f, 1.0f })
        {
            const auto render = [&] (int prepared, int given)
            {
                auto& host = this->makeWith (4, busy);
                host.set ("LinearPhase", linearPhase);
                host.prepare ({ .sampleRate = c.sampleRate, .blockSize = prepared, .offline = true });
                return host.render (input, given);
            };

            const auto reference = render (512, 512);
            EXPECT_GT (reference.getMagnitude (8000, 1000), 0.1);
            EXPECT_LT (this->largestDifference (render (c.prepared, c.given), reference), 1e-4)
                << c.sampleRate;
        }
    }
}

TYPED_TEST (Sound, aMonoInputFeedsBothChannels)
{
    this->startWith (1, {}, { .numInputs = 1 });
    this->expectResponse (1, 0, { { 240, 1, 1 } });
    EXPECT_FALSE (this->host->processor.monoOutput);
}

TYPED_TEST (Sound, aMonoOutputIsLeftAloneAndFlagged)
{
    auto& host = this->makeWith (3, { { "Gain_In", 6 } });
    host.prepare ({ .numInputs = 1, .numOutputs = 1, .offline = true });
    auto block = test::constant<TypeParam> (64, 0.25, 0);
    block.setSize (1, 64, true);
    host.process (block);

    EXPECT_EQ (block.findMinMax (0, 0, 64), juce::Range<TypeParam> (0.25, 0.25));
    EXPECT_TRUE (host.processor.monoOutput);
}

TYPED_TEST (Sound, theHostsBypassPassesTheAudioAndFollowsTheSettingsLatency)
{
    auto& host = this->startWith (3);
    host.set ("LinearPhase", 1);
    const auto input = test::noise<TypeParam> (512);
    auto block = input;
    juce::MidiBuffer midi (juce::MidiMessage::noteOn (1, 60, 1.0f));

    host.processor.processBlockBypassed (block, midi);
    EXPECT_EQ (this->largestDifference (block, input), 0);
    EXPECT_EQ (host.processor.getLatencySamples(), 1088);
    EXPECT_TRUE (midi.isEmpty());
}

TYPED_TEST (Sound, afterTheHostsBypassItGoesOnAsIfItHadBeenHeardAllAlong)
{
    this->engine.gain = 3;
    this->engine.latency = 100;
    const auto renderAfter = [this] (bool bypassed, const Changes& changes, int numInputs)
    {
        auto& host = this->startWith (4, busy, { .numInputs = numInputs });
        host.render (test::noise<TypeParam> (4000));

        host.bypassed = bypassed;
        for (const auto& [id, value] : changes)
            host.set (id, value);
        host.render (test::noise<TypeParam> (5000), 700); // longer blocks than the prepared ones too
        host.bypassed = false;
        return host.render (test::noise<TypeParam> (4000));
    };

    for (const auto& changes :
         { Changes { { "LinearPhase", 1 } }, Changes { { "Gain_In", 6 }, { "Gain_Out", -6 } },
           Changes { { "PreAmp_On", 0 } }, Changes { { "PreAmpHQ_On", 1 } } })
    {
        for (const int numInputs : { 1, 2 })
        {
            const auto heardAllAlong = renderAfter (false, changes, numInputs);
            EXPECT_EQ (this->largestDifference (renderAfter (true, changes, numInputs), heardAllAlong), 0)
                << changes[0].first << ", " << numInputs;
        }
    }
}

TYPED_TEST (Sound, anOfflinePreparationReportsTheNewLatencyAlsoAfterABypass)
{
    auto& host = this->startWith (1);
    host.bypassed = true;
    host.render (test::noise<TypeParam> (512));

    host.set ("LinearPhase", 1);
    host.setBandCount (2);
    host.prepare ({ .offline = true });
    EXPECT_EQ (host.processor.getLatencySamples(), 960);
}

TYPED_TEST (Sound, aHostThatNamesNoBlockSizeGetsTheSoundOfOrdinaryBlocks)
{
    // The limiter's ramps make the sound depend on where the blocks end.
    const auto renderPreparedFor = [this] (int blockSize)
    {
        auto& host = this->makeWith (1, { { "LimitLow", 1 } });
        host.prepare ({ .blockSize = blockSize, .offline = true });
        return host.render (test::noise<TypeParam> (2048), 512);
    };
    const auto ordinary = renderPreparedFor (512);
    EXPECT_EQ (this->largestDifference (renderPreparedFor (0), ordinary), 0);
}
} // namespace
} // namespace orvanthelium
