// From construction through the engine's boot to destruction.
#include "tests/engine/instance/bridge/recording_engine.h"
#include "tests/plugin/support/processor_fixture.h"

#include <gtest/gtest.h>

#include <thread>

namespace orvanthelium
{
namespace
{
using namespace std::chrono_literals;
using Lines = test::RecordingEngine::Lines;

bool sounds (test::ProcessorFixture& host)
{
    return host.render (test::noise (4800)).getMagnitude (0, 4800) > 0;
}

TEST (Lifecycle, needsAConfigurationFileOf2000Bytes)
{
    struct Case
    {
        const char* name;
        std::function<void (const juce::File&)> make;
        bool works;
    };

    const auto ofSize = [] (int size)
    {
        return [size] (const juce::File& file)
        { file.replaceWithText (juce::String::repeatedString (" ", size)); };
    };

    for (const auto& c : { Case { "none", [] (auto&) {}, false }, Case { "1999 bytes", ofSize (1999), false },
                           Case { "a folder", [] (auto& file) { file.createDirectory(); }, false },
                           Case { "2000 bytes", ofSize (2000), true } })
    {
        SCOPED_TRACE (c.name);
        test::ProcessorFixture host (
            [&] (Surroundings& around)
            {
                const auto file = around.moduleFolder.getChildFile ("ORVANTHELIUM.XML");
                file.deleteFile();
                c.make (file);
            });
        EXPECT_EQ (host.processor.engineConfigured, c.works);
        EXPECT_EQ (host.processor.statusKnown, ! c.works);

        host.start();
        EXPECT_EQ (sounds (host), c.works);
    }
}

TEST (Lifecycle, theShippedConfigurationIsWellFormedAndHasNoValueThatReadsAsMissing)
{
    const test::ProductFolder folder;
    const auto master = juce::parseXMLIfTagMatches (folder.surroundings().configurationFile(), "MASTER");
    ASSERT_NE (master, nullptr);
    for (const auto* key : master->getChildIterator())
        EXPECT_NE (key->getAllSubText().trim(), "0") << key->getTagName();
}

// The VST3 validator rejects a program without a name.
TEST (Lifecycle, theOneProgramHasAName)
{
    EXPECT_EQ (test::ProcessorFixture().processor.getProgramName (0), "Default");
}

TEST (Lifecycle, aBlockBeforeTheFirstPreparationIsLeftAlone)
{
    test::ProcessorFixture host;
    host.processor.setPlayConfigDetails (2, 2, 48000, 512);
    auto block = test::constant (64, 0.25, 0.5);
    juce::MidiBuffer midi;
    host.processor.processBlock (block, midi);

    EXPECT_EQ (block.getSample (1, 63), 0.5f);
}

TEST (Lifecycle, aPreparationWithoutASampleRateIsIgnored)
{
    test::ProcessorFixture host;
    host.prepare ({ .offline = true });
    host.prepare ({ .sampleRate = 0 });
    EXPECT_NEAR (host.render (test::noise (4800)).getRMSLevel (0, 2400, 2400), 0.29, 0.05);
}

struct SlowBoot : testing::Test
{
    SlowBoot() { engine.bootsDuringCreation = false; }

    test::RecordingEngine engine;
    std::chrono::milliseconds longestWait = 10ms, longestOfflineWait = 60s;

    std::unique_ptr<test::ProcessorFixture> makeHost()
    {
        return std::make_unique<test::ProcessorFixture> (
            [this] (Surroundings& around)
            {
                around.engine.factory = engine.factory();
                around.engine.longestWait = longestWait;
                around.engine.longestOfflineWait = longestOfflineWait;
            });
    }
};

TEST_F (SlowBoot, theEngineStartsOnceAndIsShutDownThoughItNeverBooted)
{
    auto host = makeHost();
    const auto opening =
        "open " + host->folder.surroundings().configurationFile().getFullPathName().toStdString();
    EXPECT_EQ (engine.calls(), Lines {});

    host->prepare ({ .sampleRate = 44100 });
    host->prepare ({ .sampleRate = 96000 });
    host.reset();

    EXPECT_EQ (engine.calls(),
               (Lines { opening, "rate 0", "block size 1024", "attach", "abandon waits", "close" }));
}

TEST_F (SlowBoot, thePreparationGivesUpAndSoundBeginsWhenTheBootHasReachedTheMessageThread)
{
    const auto host = makeHost();
    host->prepare();
    juce::MessageManager::getInstance()->runDispatchLoopUntil (20);
    EXPECT_FALSE (sounds (*host));

    engine.report (vorlan::EngineOpcode::booted);
    EXPECT_FALSE (sounds (*host));
    EXPECT_FALSE (host->processor.statusKnown);

    ASSERT_TRUE (test::runMessagesUntil ([&] { return host->processor.statusKnown.load(); }));
    EXPECT_TRUE (sounds (*host));
    EXPECT_EQ (engine.programs (2), (Lines { "Pre X1", "Pre Off" }));
}

TEST_F (SlowBoot, aPreparationWaitsForItsEndAndSoundsEvenIfItHasFailed)
{
    longestWait = 60s;
    engine.gain = 0;
    engine.latency = 100;

    for (const bool fails : { false, true })
    {
        const auto host = makeHost();
        host->set ("PreAmp_On", 1);
        const auto callsBefore = engine.calls().size();
        const std::jthread booting (
            [&]
            {
                while (engine.calls().size() == callsBefore)
                    std::this_thread::sleep_for (30ms);
                fails ? engine.reportFailure() : engine.report (vorlan::EngineOpcode::booted);
            });

        host->prepare();
        EXPECT_TRUE (sounds (*host));
        EXPECT_EQ (host->processor.getLatencySamples(), fails ? 240 : 340);
        EXPECT_EQ (host->processor.engineConfigured, ! fails);
        EXPECT_TRUE (host->processor.statusKnown);
    }
}

// Ardour exports after a preparation in real time. The mode then comes with the first block.
TEST_F (SlowBoot, anOfflineRenderWaitsLongerForItAndForItsProgram)
{
    struct Case
    {
        bool isPreparedOffline, bootsLate;
    };

    longestWait = 0ms;
    engine.loads = test::RecordingEngine::Loads::endWhenTold;
    for (const auto& c : { Case { true, true }, { false, true }, { false, false } })
    {
        engine.bootsDuringCreation = ! c.bootsLate;
        const auto host = makeHost();
        host->set ("PreAmpHQ_On", 1);
        const auto callsBefore = engine.calls().size(), programsBefore = engine.programs (0).size();
        const std::jthread slowDisk (
            [&]
            {
                while (engine.calls().size() == callsBefore)
                    std::this_thread::sleep_for (30ms);
                if (c.bootsLate)
                    engine.report (vorlan::EngineOpcode::booted);
                for (const auto program : { 1, 2, 3 })
                {
                    engine.programs (programsBefore + program);
                    std::this_thread::sleep_for (30ms);
                    engine.report (vorlan::EngineOpcode::batchExecuted);
                }
            });

        host->prepare ({ .offline = c.isPreparedOffline });
        host->processor.setNonRealtime (true);
        EXPECT_TRUE (sounds (*host));
        EXPECT_EQ (engine.programs (0).size(), programsBefore + 3) << c.isPreparedOffline << c.bootsLate;
    }
}

TEST_F (SlowBoot, anOfflineRenderSoundsThoughTheBootHasOnlyJustEnded)
{
    longestWait = 0ms;
    const auto host = makeHost();
    host->prepare();
    engine.report (vorlan::EngineOpcode::booted); // the message thread doesn't know yet
    host->processor.setNonRealtime (true);
    EXPECT_TRUE (sounds (*host));
}

TEST_F (SlowBoot, anOfflineRenderSoundsWithoutAnEngineThatComesTooLate)
{
    longestOfflineWait = 10ms;
    engine.latency = 100;
    for (const bool isPreparedOffline : { true, false })
    {
        const auto host = makeHost();
        host->set ("PreAmp_On", 1);
        host->prepare ({ .offline = isPreparedOffline });
        host->processor.setNonRealtime (true);
        EXPECT_TRUE (sounds (*host));

        engine.report (vorlan::EngineOpcode::booted);
        EXPECT_TRUE (sounds (*host));
        EXPECT_EQ (host->processor.getLatencySamples(), 240);
    }
}

// With --gtest_repeat this becomes a stress test.
TEST (Lifecycle, instancesCanBeDestroyedAtAnyTimeAfterTheirPreparation)
{
    const juce::ScopedJuceInitialiser_GUI messageLoop;
    for (const int milliseconds : { 0, 10, 50, 200 })
    {
        // The first of them don't wait for their boot.
        std::vector<std::unique_ptr<test::ProcessorFixture>> hosts;
        for (const auto longestWait : { 0ms, 0ms, 60'000ms, 60'000ms })
        {
            hosts.push_back (std::make_unique<test::ProcessorFixture> (
                [&] (Surroundings& around) { around.engine.longestWait = longestWait; }));
            hosts.back()->prepare();

            // After the boot, this leaves program loads under way.
            hosts.back()->set ("PreAmpHQ_On", 1);
            hosts.back()->render (test::noise (16));
        }

        if (milliseconds > 0)
            juce::MessageManager::getInstance()->runDispatchLoopUntil (milliseconds);
        while (! hosts.empty())
            hosts.pop_back();

        // A change message that was still on its way must not reach a processor.
        juce::MessageManager::getInstance()->runDispatchLoopUntil (1);
    }
}

TEST (Lifecycle, theMessageThreadReadsMetersAndRestoresStatesWhileAudioRuns)
{
    test::ProcessorFixture host;
    auto& processor = host.processor;
    juce::MemoryBlock states[2];
    processor.getStateInformation (states[0]);
    for (const auto& [id, value] : { std::pair { "LowMid_CrossoverFreq", 2000 },
                                     { "MidHigh_CrossoverFreq", 6000 },
                                     { "PreAmpHQ_On", 1 },
                                     { "LimitLow", 1 } })
        host.set (id, float (value));
    processor.getStateInformation (states[1]);
    processor.isWatched = true;
    host.prepare ({ .blockSize = 32 });

    // From the first block on, only the audio thread sets the latency. The framework keeps it in a plain int.
    host.render (test::noise (32));

    std::atomic<bool> playing { true };
    std::thread audio (
        [&]
        {
            for (const auto input = test::noise (32); playing; std::this_thread::yield())
                host.render (input);
        });

    juce::AudioBuffer<float> block;
    for (int round = 0; round < 100; ++round)
    {
        const auto& state = states[round % 2];
        processor.setStateInformation (state.getData(), int (state.getSize()));
        processor.reset();
        while (processor.midFeed.getNumReadyBlocks() > 0)
            processor.midFeed.pullBlock (block);

        EXPECT_TRUE (test::runMessagesUntil ([&] { return processor.midFeed.pullBlock (block); }));
        EXPECT_EQ (host.get ("LowMid_CrossoverFreq"), round % 2 == 0 ? 200 : 2000);
        EXPECT_LE (std::abs (processor.outputCorrelationSmoothed), 1.001f);
    }
    playing = false;
    audio.join();
}

TEST (Lifecycle, withoutAnEditorFactoryTheWindowIsEmptyButOfTheRightSize)
{
    test::ProcessorFixture host;
    const std::unique_ptr<juce::AudioProcessorEditor> editor (host.processor.createEditorIfNeeded());
    EXPECT_EQ (editor->getBounds(), juce::Rectangle<int> (985, 826));
    host.processor.editorBeingDeleted (editor.get());
}
} // namespace
} // namespace orvanthelium
