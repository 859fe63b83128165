// The finished module as a host sees it.
#include "tests/tools/host/host_runs.h"
#include "tools/host/hosting/hosted_module.h"

namespace test
{
namespace
{
juce::File builtModule()
{
    return inRepository (PRODUCT_FOLDER "/ORVANTHELIUM.vst3");
}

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
} // namespace
} // namespace test
