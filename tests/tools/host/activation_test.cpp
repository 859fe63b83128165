// The module in a host that keeps to no order of calls.
#include "tests/tools/host/bare_module.h"

#include <thread>

namespace test
{
namespace
{
using namespace Steinberg;

struct DirectModule : PlayedModule, juce::ExtensionsVisitor
{
    DirectModule()
    {
        plugin.getExtensions (*this);
        component->queryInterface (Vst::IAudioProcessor::iid, reinterpret_cast<void**> (&processor));
    }

    ~DirectModule() override { processor->release(); }

    void visitVST3Client (const VST3Client& client) override { component = client.getIComponentPtr(); }

    Vst::IComponent* component = nullptr;
    Vst::IAudioProcessor* processor = nullptr;
};

TEST (Module, fillsEveryBlockThatAHostPlaysWhileItActivatesIt)
{
    constexpr int longBlock = 4096;
    DirectModule module;
    module.prepare(); // switches the buses on
    std::atomic<int> unfilledBlocks = 0;
    const std::jthread audio (
        [&] (const std::stop_token& end)
        {
            Block block (longBlock);
            constexpr float unfilled = 1000;
            while (! end.stop_requested())
            {
                juce::FloatVectorOperations::fill (block.output.getWritePointer (1), unfilled, longBlock);
                module.processor->process (block);
                unfilledBlocks += block.output.getSample (1, longBlock - 1) == unfilled;
            }
        });

    for (int round = 0; round < 1000; ++round)
    {
        Vst::ProcessSetup setup { Vst::kRealtime, Vst::kSample32, round % 2 == 0 ? 512 : longBlock, 48000 };
        module.component->setActive (false);
        module.processor->setupProcessing (setup);
        module.component->setActive (true);
    }
    EXPECT_EQ (unfilledBlocks, 0);
}

TEST (Module, isActivatedWithTheRightLatencyAfterTheBypassWasSwitchedWhileNothingPlayed)
{
    // Hosts send new values with the blocks, and the module must not wait for one after the last.
    struct : juce::AudioPlayHead
    {
        juce::Optional<PositionInfo> getPosition() const override
        {
            PositionInfo position;
            position.setIsPlaying (true);
            return position;
        }
    } transport;

    DirectModule module;
    module.plugin.setPlayHead (&transport);
    for (const bool bypassed : { true, false })
    {
        module.prepare();
        module.render (noise (512));
        module.component->setActive (false); // alone, since not every host ends the processing first
        module.plugin.getBypassParameter()->setValue (bypassed);
        module.component->setActive (true);
        EXPECT_EQ (module.processor->getLatencySamples(), bypassed ? 0 : 240);
    }
}

TEST (Module, takesTheLatencyOfARestoredBypassBeforeTheFirstBlock)
{
    DirectModule module;
    module.prepare();
    const auto heard = module.state();
    module.plugin.getBypassParameter()->setValue (1);
    const auto bypassed = module.state();

    module.restore (heard);
    EXPECT_EQ (module.processor->getLatencySamples(), 240);
    module.restore (bypassed);
    EXPECT_EQ (module.processor->getLatencySamples(), 0);
}

// A host may answer a new latency by activating the module anew. If that told it again, it would never end.
TEST (Module, tellsTheHostOnceWhenTheBypassChangesTheLatency)
{
#if JUCE_WINDOWS
    GTEST_SKIP() << "Wine delivers no messages without a display";
#endif

    struct Requests : juce::AudioProcessorListener
    {
        void audioProcessorParameterChanged (juce::AudioProcessor*, int, float) override {}
        void audioProcessorChanged (juce::AudioProcessor*, const ChangeDetails& details) override
        {
            number += details.programChanged; // part of JUCE's answer to every request
        }
        int number = 0;
    };

    PlayedModule played;
    const auto awaitLatency = [&] (int samples)
    {
        for (int tries = 0; tries < 100 && played.plugin.getLatencySamples() != samples; ++tries)
            juce::MessageManager::getInstance()->runDispatchLoopUntil (50);
        EXPECT_EQ (played.plugin.getLatencySamples(), samples);
    };
    played.prepare();
    awaitLatency (240);

    Requests requests;
    played.plugin.addListener (&requests);
    for (const bool bypassed : { true, false })
    {
        requests.number = 0;
        played.plugin.getBypassParameter()->setValue (bypassed);
        awaitLatency (bypassed ? 0 : 240);

        played.prepare();
        played.render (noise (1024));
        juce::MessageManager::getInstance()->runDispatchLoopUntil (200);
        EXPECT_EQ (requests.number, 1) << bypassed;
    }
    played.plugin.removeListener (&requests);
}

// Some hosts render right after the activation, before they take any message. Others answer by activating the
// module anew and writing its state back.
TEST (Module, tellsOfANewLatencyOnceAndWithinTheActivationThatChangesIt)
{
    BareModule module;
    std::atomic<int> toldOnThisThread = 0, toldElsewhere = 0;
    module.listener.onRestart = [&, thisThread = std::this_thread::get_id()] (int32 flags)
    {
        if ((flags & Vst::kLatencyChanged) == 0)
            return;
        ++(std::this_thread::get_id() == thisThread ? toldOnThisThread : toldElsewhere);
        const auto state = module.state();
        module.component->setActive (false);
        module.component->setActive (true);
        module.restore (state);
    };

    for (const int sampleRate : { 48000, 96000, 44100 })
    {
        toldOnThisThread = 0;
        module.activate (sampleRate);
        EXPECT_EQ (toldOnThisThread, 1) << sampleRate;
        EXPECT_EQ (module.processor->getLatencySamples(), sampleRate / 200);
    }
    juce::Thread::sleep (200);
    EXPECT_EQ (toldElsewhere, 0);
}

// Qtractor answers any news by restoring the state, also before it is ready, and cuts lists to whole numbers.
TEST (Module, tellsQtractorNothingAndNoStepsOfLists)
{
    for (const bool isQtractor : { false, true })
    {
        BareModule module (isQtractor ? "qtractorVst3PluginHost" : "host");
        module.activate (48000);
        EXPECT_EQ (module.listener.numRestarts, isQtractor ? 0 : 1);
        EXPECT_EQ (module.parameter ("Bands").stepCount, isQtractor ? 0 : 3);
        EXPECT_EQ (module.parameter ("LinearPhase").stepCount, 1);
    }
}

// ossia score reads a list that only the calling thread may touch. Ardour may not be told, and reads all
// values itself after this answer.
TEST (Module, tellsOfARestoreOnlyWithinTheCall)
{
    const struct
    {
        const char* host;
        int numNews;
        tresult answer;
    } cases[] { { "ossia score", 1, kNotImplemented },
                { "Ardour", 0, kResultOk },
                { "Mixbus32C", 0, kResultOk },
                { "qtractorVst3PluginHost", 0, kNotImplemented } };

    for (const auto& c : cases)
    {
        BareModule module (c.host);
        module.activate (48000);
        auto state = module.state();
        MemoryStream stream (state.getData(), TSize (state.getSize()));

        module.listener.numRestarts = 0;
        EXPECT_EQ (module.controller->setComponentState (&stream), c.answer) << c.host;
        EXPECT_EQ (module.listener.numRestarts, c.numNews) << c.host;
        juce::Thread::sleep (100);
        EXPECT_EQ (module.listener.numRestarts, c.numNews) << c.host;
    }
}

TEST (Module, followsItsBypassAfterTheHostHasLetGoOfTheControls)
{
    BareModule module;
    module.activate (48000);
    Automation automation (module.bypass(), 1);
    module.dropController();

    Block block (512);
    block.inputParameterChanges = &automation;
    module.processor->process (block);
    EXPECT_EQ (block.output.getSample (0, 0), block.input.getSample (0, 0)); // no latency
}

TEST (Module, refusesASecondInput)
{
    const DirectModule module;
    Vst::SpeakerArrangement stereo[] { Vst::SpeakerArr::kStereo, Vst::SpeakerArr::kStereo };
    module.component->setActive (false);
    EXPECT_EQ (module.processor->setBusArrangements (stereo, 2, stereo, 1), kResultFalse);
    EXPECT_EQ (module.processor->setBusArrangements (stereo, 1, stereo, 1), kResultTrue);
}
} // namespace
} // namespace test
