// The finished module as a host sees it.
#include "tests/support/real_time_watch.h"
#include "tests/tools/host/played_module.h"

#include <thread>

#if JUCE_LINUX
#include <sys/resource.h>
#endif

namespace test
{
namespace
{
TEST (Module, introducesItself)
{
    const juce::ScopedJuceInitialiser_GUI messageThread;
    host::HostedModule module (builtModule());
    const auto description = module.plugin().getPluginDescription();

    EXPECT_EQ (description.name, "ORVANTHELIUM");
    EXPECT_EQ (description.manufacturerName, "Studio QRV");
    EXPECT_EQ (description.category, "Fx|Mastering|Stereo|Tools");
    EXPECT_EQ (description.version, "1.0.0");
    EXPECT_EQ (module.plugin().getTotalNumInputChannels(), 2);
    EXPECT_EQ (module.plugin().getTotalNumOutputChannels(), 2);
    EXPECT_TRUE (module.plugin().supportsDoublePrecisionProcessing());
}

TEST (Module, soundsAgainAfterItWasUnloaded)
{
    for (int round = 0; round < 3; ++round)
    {
        const juce::ScopedJuceInitialiser_GUI messageThread; // its end unloads the module
        host::HostedModule module (builtModule());
        module.prepare ({});

        auto block = noise (512);
        module.process (block);
        EXPECT_EQ (module.plugin().getLatencySamples(), 240) << round;
        EXPECT_GT (block.getMagnitude (240, 272), 0.1f) << round;
    }
}

TEST (Module, aRestoreLeavesEverySwitchAtExactly0Or1)
{
    PlayedModule played;
    played.prepare();
    const auto saved = played.state();

    std::vector<std::pair<juce::AudioProcessorParameter*, float>> switches;
    for (auto* parameter : played.plugin.getParameters())
        if (parameter->getNumSteps() == 2 && parameter != played.plugin.getBypassParameter())
            switches.emplace_back (parameter, parameter->getValue());
    ASSERT_GT (switches.size(), 50u);

    for (const auto& [parameter, value] : switches)
        parameter->setValue (value == 0 ? 0.3f : 0.7f);
    played.render (noise (16));
    played.restore (saved);

    for (const auto& [parameter, value] : switches)
        EXPECT_EQ (parameter->getValue(), value) << parameter->getName (99);
}

TEST (Module, everyBounceOfAnAutomatedGainIsTheSame)
{
    PlayedModule played;
    const auto bounce = [&]
    {
        played.prepare (48000, 512, true);
        played.module.set ("Gain_Out", "-12");
        const auto start = played.render (noise (4096));
        played.module.set ("Gain_Out", "6");
        played.render (noise (4096));
        return start;
    };

    const auto first = bounce();
    EXPECT_GT (first.getMagnitude (240, 16), 0);
    EXPECT_EQ (largestDifference (bounce(), first), 0);
}

#if JUCE_LINUX
TEST (Module, sleepsWhileNothingPlaysAndNoWindowIsOpen)
{
    const auto numTimesAsleep = []
    {
        rusage usage;
        getrusage (RUSAGE_SELF, &usage);
        return usage.ru_nvcsw;
    };

    PlayedModule played;
    played.prepare();
    const auto before = numTimesAsleep();
    std::this_thread::sleep_for (std::chrono::seconds (1));
    EXPECT_LT (numTimesAsleep() - before, 300);
}
#endif

TEST (RealTimeWatch, seesASleepAndAnAllocation)
{
    if (! canWatchRealTime())
        GTEST_SKIP() << "Only Linux can watch";

    EXPECT_EQ (realTimeOffenceDuring ([] { std::chrono::steady_clock::now(); }), "");
    EXPECT_EQ (realTimeOffenceDuring ([] { juce::Thread::sleep (1); }).find ("system call"), 0u);
    EXPECT_EQ (realTimeOffenceDuring ([] { juce::String (12345).length(); }), "malloc");
}

// Changes of these tell the host of a new latency, which takes the framework's locks.
bool mayCallTheHost (const juce::String& id)
{
    return juce::StringArray { "Bands", "LinearPhase", "True_Phase", "PreAmp_On", "Bypass" }.contains (id);
}

TEST (Module, neitherAllocatesNorWaitsInRealTimeWhileItsParametersAreSwept)
{
    if (! canWatchRealTime())
        GTEST_SKIP() << "Only Linux can watch";

    PlayedModule played;
    played.restore (PlayedModule::stateWith ({ { "PreAmp_On", "1" } }));
    played.prepare (48000, 480);

    juce::Random random (3);
    const auto sweep = [&] (bool all)
    {
        for (auto* parameter : played.plugin.getParameters())
        {
            const auto id = parameter->getName (99);
            if (id != "PreAmp_On" && id != "Bypass"
                && (all || (! mayCallTheHost (id) && random.nextInt (8) == 0)))
                parameter->setValue (random.nextFloat());
        }
    };

    for (int round = 0; round < 10; ++round)
    {
        sweep (true);
        played.render (noise (100 * 480));

        for (int block = 0; block < 100; ++block)
        {
            sweep (false);
            auto sound = noise (1 + random.nextInt (480));
            ASSERT_EQ (realTimeOffenceDuring ([&] { played.process (sound); }), "") << round << ", " << block;
            std::this_thread::sleep_for (std::chrono::milliseconds (1)); // lets programs load meanwhile
        }
    }
}
} // namespace
} // namespace test
