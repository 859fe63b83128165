// The built module, driven block by block and without a message loop, as a workstation drives it.
#pragma once

#include "tests/tools/host/host_runs.h"
#include "tools/host/hosting/hosted_module.h"

namespace test
{
inline juce::File builtModule()
{
    return inRepository (PRODUCT_FOLDER "/ORVANTHELIUM.vst3");
}

class PlayedModule
{
    const juce::ScopedJuceInitialiser_GUI messageThread;

public:
    using Settings = std::vector<std::pair<juce::String, juce::String>>;

    explicit PlayedModule (const juce::File& file = builtModule()) : module (file) {}

    // A state with one neutral band and these settings.
    static juce::MemoryBlock stateWith (const Settings& settings)
    {
        PlayedModule source;
        source.prepare();
        source.module.set ("Bands", "1");
        for (const auto& [id, value] : settings)
            source.module.set (id, value);
        source.render (noise (16)); // settings reach the module with a block
        return source.state();
    }

    juce::MemoryBlock state()
    {
        juce::MemoryBlock bytes;
        plugin.getStateInformation (bytes);
        return bytes;
    }

    void restore (const juce::MemoryBlock& bytes)
    {
        plugin.setStateInformation (bytes.getData(), int (bytes.getSize()));
    }

    void prepare (double sampleRate = 48000, int blockSize = 512, bool offline = false)
    {
        plugin.releaseResources();
        plugin.setNonRealtime (offline);
        plugin.prepareToPlay (sampleRate, blockSize);
    }

    void process (Sound& block) { module.process (block); }

    Sound render (Sound sound)
    {
        const int size = plugin.getBlockSize(), length = sound.getNumSamples();
        for (int start = 0; start < length; start += size)
        {
            Sound block (sound.getArrayOfWritePointers(), 2, start, std::min (size, length - start));
            process (block);
        }
        return sound;
    }

    host::HostedModule module;
    juce::AudioPluginInstance& plugin = module.plugin();
};
} // namespace test
