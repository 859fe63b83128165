// A processor in a temporary product folder, driven as a host would drive it.
#pragma once

#include "plugin/processor/audio_processor.h"
#include "tests/support/temporary_folder.h"

namespace test
{
// Runs the message loop until the condition holds. False if it never does. Under Wine it needs a
// display: JUCE's messages go through a hidden window.
bool runMessagesUntil (const std::function<bool()>& condition);

// Holds all that ships beside the module, and keeps JUCE's message loop available.
class ProductFolder : public TemporaryFolder
{
public:
    // Relative to the folder.
    static constexpr const char* kUserPresets = "user/";
    static constexpr const char* kFactoryPresets = "Studio QRV/ORVANTHELIUM/";

    ProductFolder();
    void removeFactoryPresets() const;

    // For tests that delete presets, which would else fill the developer's trash.
    void becomeHome() const;

    // With the shipped engine, more patience for a busy machine, and no pause after the shutdown.
    orvanthelium::Surroundings surroundings() const;

private:
    juce::ScopedJuceInitialiser_GUI messageLoop;
};

struct HostSetup
{
    double sampleRate = 48000;
    int blockSize = 512;
    int numInputs = 2, numOutputs = 2;
    bool offline = false;
};

class ProcessorFixture
{
public:
    using Adjustment = std::function<void (orvanthelium::Surroundings&)>;

    // Only constructs the processor. `adjust` may give it another engine or an editor, or change the folder.
    explicit ProcessorFixture (const Adjustment& adjust = {});

    void prepare (const HostSetup& = {});

    // Prepares, and plays a block of silence.
    void start (const HostSetup& = {});

    // In the parameter's own unit: 0 or 1 for a switch, and for "Bands" the count less one.
    void set (const juce::String& id, float value);
    float get (const juce::String& id) const;
    void setBandCount (int count) { set ("Bands", float (count - 1)); }

    // One block, in place: silence while processing is suspended.
    template <typename Sample>
    void process (juce::AudioBuffer<Sample>& block);

    // The audio in blocks of the prepared size, or of the given one.
    template <typename Sample>
    juce::AudioBuffer<Sample> render (juce::AudioBuffer<Sample> audio, int blockSize = 0);

    ProductFolder folder;
    orvanthelium::OrvantheliumAudioProcessor processor;
    bool bypassed = false; // the host's own switch

private:
    juce::RangedAudioParameter& parameter (const juce::String& id) const;
};

// Two channels.
template <typename Sample = float>
juce::AudioBuffer<Sample> constant (int length, double left, double right)
{
    juce::AudioBuffer<Sample> audio (2, length);
    std::fill_n (audio.getWritePointer (0), length, Sample (left));
    std::fill_n (audio.getWritePointer (1), length, Sample (right));
    return audio;
}

template <typename Sample = float>
juce::AudioBuffer<Sample> impulse (int length, double left, double right)
{
    auto audio = constant<Sample> (length, 0, 0);
    audio.setSample (0, 0, Sample (left));
    audio.setSample (1, 0, Sample (right));
    return audio;
}

// Within -0.5 and 0.5, different in the two channels, and the same on every call.
template <typename Sample = float>
juce::AudioBuffer<Sample> noise (int length)
{
    juce::Random random (1);
    juce::AudioBuffer<Sample> audio (2, length);
    for (int i = 0; i < length; ++i)
        for (const int channel : { 0, 1 })
            audio.setSample (channel, i, Sample (random.nextFloat() - 0.5f));
    return audio;
}
} // namespace test
