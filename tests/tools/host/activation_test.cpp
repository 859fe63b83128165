// The module in a host that keeps to no order of calls.
#include "tests/tools/host/played_module.h"

#include <pluginterfaces/vst/ivstaudioprocessor.h>
#include <pluginterfaces/vst/ivstcomponent.h>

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

Vst::AudioBusBuffers busOf (Sound& sound)
{
    Vst::AudioBusBuffers bus;
    bus.numChannels = sound.getNumChannels();
    bus.channelBuffers32 = const_cast<float**> (sound.getArrayOfWritePointers());
    return bus;
}

TEST (Module, fillsEveryBlockThatAHostPlaysWhileItActivatesIt)
{
    constexpr int longBlock = 4096;
    DirectModule module;
    module.prepare(); // switches the buses on
    std::atomic<int> unfilledBlocks = 0;
    const std::jthread audio (
        [&] (const std::stop_token& end)
        {
            auto input = noise (longBlock);
            Sound output (2, longBlock);
            auto inputBus = busOf (input), outputBus = busOf (output);
            Vst::ProcessData block;
            block.numSamples = longBlock;
            block.numInputs = block.numOutputs = 1;
            block.inputs = &inputBus;
            block.outputs = &outputBus;

            constexpr float unfilled = 1000;
            while (! end.stop_requested())
            {
                juce::FloatVectorOperations::fill (output.getWritePointer (1), unfilled, longBlock);
                module.processor->process (block);
                unfilledBlocks += output.getSample (1, longBlock - 1) == unfilled;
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
