// One instance of a VST3 module, driven the way a host drives it for an offline render.
#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

namespace host
{
struct Playback
{
    double sampleRate = 48000;
    int blockSize = 512;
    bool doublePrecision = false;
};

// Everything is called on the message thread, and what goes wrong is a Failure.
class HostedModule
{
public:
    explicit HostedModule (const juce::File& module);

    void loadState (const juce::File& file);
    void saveState (const juce::File& file);
    void set (const juce::String& id, const juce::String& value);

    // Afterwards the module has taken every setting, and its filters and delays are empty.
    void prepare (const Playback& playback);

    // In place, at most the prepared number of samples, in the prepared precision.
    void process (juce::AudioBuffer<float>& block);

    // As of the last block. It runs the message loop for a moment, since that is how a change arrives.
    int latency();

    juce::AudioPluginInstance& plugin() { return *instance; }

private:
    void activate (const Playback& playback);

    std::unique_ptr<juce::AudioPluginInstance> instance;
    juce::AudioBuffer<double> doubleBlock;
};
} // namespace host
