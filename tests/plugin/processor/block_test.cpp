// What a block does besides its sound: requests, corrections, meters, and no allocations.
#include "plugin/processor/parameters/parameter_handles.h"
#include "tests/engine/instance/bridge/recording_engine.h"
#include "tests/plugin/support/processor_fixture.h"
#include "tests/support/allocation_watch.h"

#include <gtest/gtest.h>

namespace orvanthelium
{
namespace
{
using Lines = test::RecordingEngine::Lines;

struct Block : testing::Test, juce::AudioProcessorListener
{
    Block() { processor.isWatched = true; }

    void audioProcessorChanged (juce::AudioProcessor*, const ChangeDetails&) override
    {
        told.push_back ("latency");
    }
    void audioProcessorParameterChangeGestureBegin (juce::AudioProcessor*, int) override
    {
        told.push_back ("begin");
    }
    void audioProcessorParameterChangeGestureEnd (juce::AudioProcessor*, int) override
    {
        told.push_back ("end");
    }

    void audioProcessorParameterChanged (juce::AudioProcessor*, int index, float) override
    {
        const auto* parameter = processor.getParameters()[index];
        told.push_back ((parameter->getName (100) + " " + parameter->getCurrentValueAsText()).toStdString());
    }

    // Runs one block, and returns what the host was told during it.
    Lines run()
    {
        told.clear();
        processor.addListener (this);
        host.render (test::constant (16, 0, 0));
        processor.removeListener (this);
        return told;
    }

    void setCrossovers (int bandCount, CrossoverFrequencies frequencies)
    {
        host.setBandCount (bandCount);
        for (std::size_t i = 0; i < frequencies.size(); ++i)
            host.set (parameterId (family::crossover[i]), frequencies[i]);
    }

    test::RecordingEngine engine;
    test::ProcessorFixture host { [this] (Surroundings& around)
                                  {
                                      around.engine.factory = engine.factory();
                                      around.engine.longestWait = std::chrono::hours (1);
                                  } };
    OrvantheliumAudioProcessor& processor = host.processor;
    Lines told;
};

TEST_F (Block, requestsAProgramOnlyWhenTheSwitchesAskForAnother)
{
    host.start();
    ASSERT_EQ (engine.programs (2), (Lines { "Pre X1", "Pre Off" }));

    struct Step
    {
        float power, normal, highQuality;
        std::size_t requestsSoFar;
    };

    for (const auto& step :
         { Step { 0, 0, 1, 2 }, Step { 1, 1, 0, 3 }, Step { 1, 1, 0, 3 }, Step { 1, 0, 0, 3 },
           Step { 1, 1, 0, 3 }, Step { 1, 0, 1, 4 }, Step { 1, 1, 1, 4 }, Step { 1, 1, 0, 5 } })
    {
        host.set ("Power_On", step.power);
        host.set ("PreAmp_On", step.normal);
        host.set ("PreAmpHQ_On", step.highQuality);
        run();
        engine.programs (step.requestsSoFar);
    }
    EXPECT_EQ (engine.programs (5), (Lines { "Pre X1", "Pre Off", "Pre X1", "Pre X8", "Pre X1" }));
}

// A load begins with a fade, which ends only if the engine gets audio.
TEST_F (Block, theEngineGetsAudioWhileARenderWaitsForItsPrograms)
{
    engine.loads = test::RecordingEngine::Loads::endWithTheNextAudio;
    host.set ("PreAmp_On", 1);
    host.prepare ({ .offline = true });
    EXPECT_EQ (engine.programs (0).back(), "Pre X1");

    host.set ("PreAmpHQ_On", 1);
    run();
    EXPECT_EQ (engine.programs (0).back(), "Pre X8");
}

TEST_F (Block, tellsTheHostOnceOfEachChangeOfLatency)
{
    engine.latency = 1000;
    host.start ({ .sampleRate = 44100 });
    EXPECT_EQ (processor.getLatencySamples(), 220);

    for (const auto& [id, latency] :
         { std::pair { "PreAmpHQ_On", 1220 }, { "LinearPhase", 2068 }, { "True_Phase", 1848 } })
    {
        host.set (id, 1);
        EXPECT_EQ (run(), Lines { "latency" });
        EXPECT_EQ (processor.getLatencySamples(), latency);
        EXPECT_EQ (run(), Lines {});
    }
}

TEST_F (Block, theLatencyIsKnownBeforeTheFirstBlockAndLeftToTheBlocksAfterIt)
{
    juce::MemoryBlock plain, linearPhase;
    processor.getStateInformation (plain);
    host.set ("LinearPhase", 1);
    processor.getStateInformation (linearPhase);
    const auto latencyAfter = [this] (const juce::MemoryBlock& state)
    {
        processor.setStateInformation (state.getData(), int (state.getSize()));
        return processor.getLatencySamples();
    };

    host.prepare();
    EXPECT_EQ (processor.getLatencySamples(), 1088);
    EXPECT_EQ (latencyAfter (plain), 240);
    run();
    EXPECT_EQ (latencyAfter (linearPhase), 240);
    EXPECT_EQ (run(), Lines { "latency" });
}

TEST_F (Block, flushesTinyNumbersToZero)
{
    host.setBandCount (1);
    host.start();
    EXPECT_EQ (host.render (test::constant (1024, 1e-40, 0)).getMagnitude (0, 1024), 0);
}

TEST_F (Block, playsCrossoversThatAreOutOfOrderAsThoughCorrectedAndLeavesTheirParametersAlone)
{
    struct Case
    {
        int bandCount;
        CrossoverFrequencies stored, heard;
    };
    for (const auto& c : { Case { 3, { 200, 150, 10000 }, { 97, 150, 10000 } },
                           Case { 3, { 20000, 20000, 20 }, { 8521, 13145, 20 } },
                           Case { 4, { 6000, 7000, 9000 }, { 4097, 6321, 9752 } } })
    {
        const auto play = [&] (const CrossoverFrequencies& frequencies)
        {
            setCrossovers (c.bandCount, frequencies);
            host.prepare ({ .offline = true });
            EXPECT_EQ (run(), Lines {}) << "the host is told of a change";
            return host.render (test::noise (4096));
        };

        const auto expected = play (c.heard);
        auto output = play (c.stored);
        for (const int channel : { 0, 1 })
            output.addFrom (channel, 0, expected, channel, 0, 4096, -1);
        EXPECT_EQ (output.getMagnitude (0, 4096), 0) << testing::PrintToString (c.stored);
    }
}

// Every band control once, under the name that projects store.
TEST_F (Block, eachBandTakesItsOwnControls)
{
    struct Control
    {
        const char* prefix;
        float value;
        std::function<float (const BandSettings&)> read;
    };

    using S = BandSettings;
    const Control controls[] {
        { "Bypass_", 1, &S::bypass },
        { "Spread", 20, &S::spreadMilliseconds },
        { "DryWetSpread_", 50, &S::dryWetSpreadPercent },
        { "Mode1_", 1, &S::mode1 },
        { "Mode2_", 0, &S::mode2 },
        { "Mode3_", 1, &S::mode3 },
        { "GainOn", 1, &S::gainOn },
        { "Gain", 6, &S::gainDb },
        { "Width", 30, &S::widthPercent },
        { "Multiply", 1, &S::multiply },
        { "Depth", 100, &S::depthPercent },
        { "Limit", 1, &S::limit },
        { "CorrelationTarget_", 0, &S::correlationTarget },
        { "ModeS_", 0, &S::modeS },
        { "ModeC_", 1, &S::modeC },
    };

    const ParameterHandles handles (processor.parameters);
    for (std::size_t band = 0; const auto* bandName : { "Low", "Mid", "MidHigh", "High" })
    {
        for (const auto& control : controls)
        {
            const auto id = juce::String (control.prefix) + bandName;
            EXPECT_NE (control.read (handles.bandSettings (band)), control.value) << id;
            host.set (id == "WidthMid" ? "WidthdMid" : id, control.value);
            EXPECT_NEAR (control.read (handles.bandSettings (band)), control.value, 1e-4) << id;
        }
        ++band;
    }
}

TEST_F (Block, measuresTheLevelBeforeTheBandsAndBeforeTheOutputGain)
{
    host.setBandCount (1);
    for (const auto& [id, value] :
         { std::pair { "Gain_In", 3 }, { "GainOnLow", 1 }, { "GainLow", -6 }, { "Gain_Out", 12 } })
        host.set (id, float (value));
    host.start();
    host.render (test::constant (20 * 512, 0, 0));
    EXPECT_NEAR (processor.outputLevelDb, -100, 0.01);

    auto tone = test::constant (120 * 512, 0, 0);
    for (int i = 0; i < tone.getNumSamples(); ++i)
        for (const int channel : { 0, 1 })
            tone.setSample (channel, i, i % 4 < 2 ? 0.1f : -0.1f);
    host.render (tone);

    EXPECT_NEAR (processor.splitLevelDb, -17, 0.01);
    EXPECT_NEAR (processor.outputLevelDb, -23, 0.01);
}

// Short hits with long gaps, as of a drum.
juce::AudioBuffer<float> hits (int length)
{
    auto audio = test::noise (length);
    for (int i = 0; i < length; ++i)
        for (const int channel : { 0, 1 })
            audio.setSample (channel, i, audio.getSample (channel, i) * std::exp (float (i % 19000) / -500));
    return audio;
}

TEST_F (Block, neutralBandsLeaveBothLevelsEqualAtAnyMoment)
{
    for (const auto& [sampleRate, blockSize] :
         { std::pair { 48000.0, 32 }, { 96000.0, 512 }, { 44100.0, 4096 } })
        for (const float truePhase : { 0.0f, 1.0f })
        {
            host.set ("True_Phase", truePhase);
            host.prepare ({ .sampleRate = sampleRate, .blockSize = blockSize });

            auto audio = hits (3 * int (sampleRate));
            audio.copyFrom (1, 0, audio, 0, 0, audio.getNumSamples());
            for (int start = 0; start + blockSize < audio.getNumSamples(); start += blockSize)
            {
                juce::AudioBuffer<float> block (audio.getArrayOfWritePointers(), 2, start, blockSize);
                host.process (block);
                if (start > sampleRate)
                {
                    ASSERT_NEAR (processor.splitLevelDb, processor.outputLevelDb, 0.1)
                        << sampleRate << ", " << truePhase << ", " << start;
                }
            }
        }
}

TEST_F (Block, theLevelsRestWhileABandIsSoloedOrThePowerIsOff)
{
    const auto levels = [this]
    { return std::pair<float, float> (processor.splitLevelDb, processor.outputLevelDb); };
    host.set ("GainOnMidHigh", 1);
    host.set ("GainMidHigh", -6);
    host.start();
    host.render (test::noise (60000));
    EXPECT_GT (levels().first, levels().second + 5);

    for (const auto& [id, value] : { std::pair { "Solo_Low", 1.0f }, { "Power_On", 0.0f } })
    {
        const auto before = levels();
        host.set (id, value);
        host.render (test::noise (60000));
        EXPECT_EQ (levels(), before) << id;

        host.set (id, 1 - value);
        host.render (test::constant (60000, 0, 0));
        EXPECT_EQ (levels(), std::pair (-100.0f, -100.0f)) << id;
        host.render (test::noise (60000));
        EXPECT_NEAR (levels().second, before.second, 0.1) << id;
    }
}

TEST_F (Block, rampsTheCorrelationFromBeforeTheMonitoringOver80Milliseconds)
{
    host.setBandCount (1);
    host.set ("Power_On", 0);
    host.set ("True_Phase", 1);
    host.set ("Side_Solo", 1);
    host.start ({ .blockSize = 960 });

    for (const float expected : { 0.0f, -0.25f, -0.5f, -0.75f, -1.0f, -1.0f })
    {
        host.render (test::constant (960, 0.5, -0.5));
        EXPECT_NEAR (processor.outputCorrelationSmoothed, expected, 1e-5);
    }

    host.prepare();
    EXPECT_EQ (processor.outputCorrelationSmoothed, 0);
}

TEST_F (Block, measuresNothingUntilAWindowOpensAndIsRightAtOnceThen)
{
    test::ProcessorFixture unwatched;
    unwatched.setBandCount (4);
    host.setBandCount (4);
    unwatched.start();
    host.start();

    auto tone = test::constant (512, 0, 0);
    for (int i = 0; i < 512; ++i)
        for (const int channel : { 0, 1 })
            tone.setSample (channel, i,
                            float (std::sin (juce::MathConstants<double>::twoPi * i / 32 + channel)));

    const auto readings = [] (const MeterValues& values)
    {
        return std::array<float, 3> { values.splitLevelDb, values.outputLevelDb,
                                      10 * values.outputCorrelationSmoothed };
    };
    const auto play = [&] (int blocks)
    {
        for (int i = 0; i < blocks; ++i)
        {
            host.render (tone);
            unwatched.render (tone);
        }
    };

    const auto untouched = readings (unwatched.processor);
    play (100);
    EXPECT_EQ (readings (unwatched.processor), untouched);
    EXPECT_EQ (unwatched.processor.bandProcessors[0].sideLevelInDb, -60);
    EXPECT_EQ (unwatched.processor.midFeed.getNumReadyBlocks(), 0);

    unwatched.processor.isWatched = true;
    play (50);
    for (std::size_t i = 0; i < 3; ++i)
        EXPECT_NEAR (readings (unwatched.processor)[i], readings (processor)[i], 0.1) << i;
}

TEST_F (Block, feedsTheAnalyserWithWhatIsMonitored)
{
    struct Case
    {
        float midSolo, sideSolo, mid, side;
    };

    host.setBandCount (1);
    host.set ("Power_On", 0);
    host.set ("True_Phase", 1);
    for (const auto& c : { Case { 0, 0, 0.75f, 0.25f }, Case { 1, 0, 0.75f, 0 }, Case { 0, 1, 0, 0.25f },
                           Case { 1, 1, 0, 0 } })
    {
        host.set ("Mid_Solo", c.midSolo);
        host.set ("Side_Solo", c.sideSolo);
        host.prepare ({ .blockSize = 64, .offline = true });
        host.render (test::constant<double> (20 * 64, 1, 0.5));

        for (const auto& [feed, value] :
             { std::pair { &processor.midFeed, c.mid }, { &processor.sideFeed, c.side } })
        {
            EXPECT_EQ (feed->getNumReadyBlocks(), 2);
            for (juce::AudioBuffer<float> block; feed->pullBlock (block);)
                EXPECT_EQ (block.findMinMax (0, 0, 533), juce::Range<float> (value, value));
        }
    }
}

TEST_F (Block, theMetersStandStillWhileTheHostBypasses)
{
    const auto shown = [this]
    {
        std::vector<float> values { processor.splitLevelDb, processor.outputLevelDb,
                                    processor.outputCorrelationSmoothed,
                                    float (processor.midFeed.getNumReadyBlocks()) };
        for (const auto& band : processor.bandProcessors)
            values.insert (values.end(), { band.sideLevelInDb, band.sideLevelOutDb, band.correlation });
        return values;
    };

    host.start();
    host.render (test::noise (4800));
    const auto before = shown();
    host.bypassed = true;
    host.render (test::constant (4800, 0.5, -0.25), 300);
    EXPECT_EQ (shown(), before);
}

TEST_F (Block, soundAndMetersRecoverFromSamplesOfAnySize)
{
    const auto readingsTwoSecondsAfter = [this] (double sample)
    {
        host.prepare ({ .offline = true });
        host.render (test::impulse (512, sample, sample / 2));
        const auto output = host.render (test::noise (96000));
        return std::array<float, 4> { output.getSample (0, 95999), processor.splitLevelDb,
                                      processor.outputLevelDb, processor.outputCorrelationSmoothed };
    };

    host.set ("LimitLow", 1);
    for (const int bandCount : { 1, 4 })
    {
        host.setBandCount (bandCount);
        const auto expected = readingsTwoSecondsAfter (0);
        for (const double wild : { 1e30, HUGE_VAL, std::nan ("") })
        {
            const auto readings = readingsTwoSecondsAfter (wild);
            for (std::size_t i = 0; i < readings.size(); ++i)
                EXPECT_NEAR (readings[i], expected[i], 1e-3) << bandCount << " bands, " << wild << ", " << i;
        }
    }
}

// Processes a block of any length up to 512, now and then an empty one.
template <typename Sample>
void expectCleanBlock (test::ProcessorFixture& host, juce::Random& random)
{
    auto block = test::noise<Sample> (random.nextInt (10) == 0 ? 0 : random.nextInt (513));
    host.bypassed = random.nextInt (5) == 0;
    if (random.nextInt (5) == 0)
        host.processor.reset();
    ASSERT_EQ (test::allocationsDuring ([&] { host.process (block); }), 0);

    for (int i = 0; i < block.getNumSamples(); ++i)
        ASSERT_TRUE (std::isfinite (block.getSample (0, i) + block.getSample (1, i)));
    ASSERT_TRUE (std::isfinite (host.processor.splitLevelDb + host.processor.outputLevelDb
                                + host.processor.outputCorrelationSmoothed));
}

TEST_F (Block, neverAllocatesAndStaysFiniteWhileAllParametersAreSwept)
{
    engine.loads = test::RecordingEngine::Loads::refusedAsPlaying;
    engine.latency = 100;
    juce::Random random (7);

    for (const auto& [sampleRate, blockSize] :
         { std::pair { 22050.0, 256 }, { 44100.0, 7 }, { 192000.0, 4096 } })
    {
        host.prepare ({ .sampleRate = sampleRate, .blockSize = blockSize, .offline = true });
        for (int round = 0; round < 200; ++round)
        {
            for (auto* parameter : processor.getParameters())
                if (random.nextInt (4) == 0)
                    parameter->setValueNotifyingHost (
                        std::clamp (random.nextFloat() * 1.4f - 0.2f, 0.0f, 1.0f));

            ASSERT_NO_FATAL_FAILURE (expectCleanBlock<float> (host, random)) << round;
            ASSERT_NO_FATAL_FAILURE (expectCleanBlock<double> (host, random)) << round;
        }
    }
}
} // namespace
} // namespace orvanthelium
