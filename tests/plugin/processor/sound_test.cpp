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

TYPED_TEST (Sound, thePowerGoesOffWithoutAJumpInTime)
{
    auto& host = this->startWith (1, { { "WidthLow", 0 } });
    const auto input = test::noise<TypeParam> (1024);
    host.render (input);
    host.set ("Power_On", 0);

    const auto output = host.render (input);
    for (int i = 0; i < 1024; ++i)
        ASSERT_EQ (output.getSample (1, i), input.getSample (1, (i + 1024 - 240) % 1024)) << i;
}

TYPED_TEST (Sound, anOfflineRenderKeepsNothingOfThePlaybackBeforeIt)
{
    const Changes busy { { "PreAmp_On", 1 },  { "LinearPhase", 1 }, { "SpreadMid", 9 }, { "Mode3_Mid", 1 },
                         { "DepthHigh", 50 }, { "LimitHigh", 1 },   { "Gain_Out", 3 } };
    this->engine.latency = 100;

    const auto renderOffline = [] (test::ProcessorFixture& host)
    {
        host.prepare ({ .offline = true });
        return host.render (test::noise<TypeParam> (4096));
    };
    const auto fresh = renderOffline (this->makeWith (4, busy));

    auto& host = this->startWith (4, busy);
    host.render (test::noise<TypeParam> (4096));
    EXPECT_EQ (this->largestDifference (renderOffline (host), fresh), 0);
}

TYPED_TEST (Sound, aBandThatIsNotInUseStillFollowsItsControls)
{
    // With neither of its modes on, a limiter keeps the strength that it was last given.
    const auto renderAfterStartWith = [this] (int bandCount)
    {
        auto& host = this->startWith (bandCount, { { "LimitMid", 1 }, { "CorrelationTarget_Mid", 90 } });
        host.set ("ModeS_Mid", 0);
        host.setBandCount (2);
        host.prepare();
        return host.render (test::noise<TypeParam> (4096));
    };
    const auto inUseAllAlong = renderAfterStartWith (2);
    EXPECT_EQ (this->largestDifference (renderAfterStartWith (1), inUseAllAlong), 0);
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
        { 2, { { "Solo_High", 1 } }, { 0, 0, 0, 0 } },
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

    // Nor is anything left of what played before the stage went off.
    host.set ("PreAmp_On", 0);
    host.render (test::constant<TypeParam> (700, 0, 0));
    host.set ("PreAmp_On", 1);
    this->expectResponse (0, 0, {});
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

    // Without what depends on the blocks by design: the limiter's ramps, and spread modes sharing a delay.
    const Changes busy { { "SpreadLow", 7 },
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

TYPED_TEST (Sound, theHostsBypassPassesTheAudioAndReportsNoLatency)
{
    auto& host = this->startWith (3, { { "LinearPhase", 1 } });
    const auto input = test::noise<TypeParam> (512);
    auto block = input;
    juce::MidiBuffer midi (juce::MidiMessage::noteOn (1, 60, 1.0f));

    host.processor.processBlockBypassed (block, midi);
    EXPECT_EQ (this->largestDifference (block, input), 0);
    EXPECT_EQ (host.processor.getLatencySamples(), 0);
    EXPECT_TRUE (midi.isEmpty());

    host.process (block);
    EXPECT_EQ (host.processor.getLatencySamples(), 1088);
}

TYPED_TEST (Sound, anOfflinePreparationReportsNoLatencyWhileTheHostBypasses)
{
    auto& host = this->startWith (1);
    auto block = test::noise<TypeParam> (512);
    juce::MidiBuffer midi;

    host.processor.processBlockBypassed (block, midi);
    host.prepare ({ .offline = true });
    EXPECT_EQ (host.processor.getLatencySamples(), 0);

    host.process (block);
    host.set ("LinearPhase", 1);
    host.setBandCount (2);
    host.prepare ({ .offline = true });
    EXPECT_EQ (host.processor.getLatencySamples(), 960);
}

TYPED_TEST (Sound, aHostThatNamesNoBlockSizeGetsTheSoundOfOrdinaryBlocks)
{
    // Spread modes that share a delay make the sound depend on where the blocks end.
    const auto renderPreparedFor = [this] (int blockSize)
    {
        auto& host = this->makeWith (1, { { "SpreadLow", 10 }, { "Mode1_Low", 1 } });
        host.prepare ({ .blockSize = blockSize, .offline = true });
        return host.render (test::noise<TypeParam> (2048), 512);
    };
    const auto ordinary = renderPreparedFor (512);
    EXPECT_EQ (this->largestDifference (renderPreparedFor (0), ordinary), 0);
}
} // namespace
} // namespace orvanthelium
