// The effect as a host sees it: parameters, state, the engine's start and the audio blocks.
#pragma once

#include "plugin/processor/dsp/bands/band_processor.h"
#include "plugin/processor/meters/meter_values.h"
#include "plugin/processor/parameters/parameter_ids.h"
#include "plugin/processor/parameters/parameter_state.h"
#include "plugin/processor/presets/preset_manager.h"
#include "plugin/processor/surroundings.h"

#include <array>
#include <atomic>
#include <memory>

namespace orvanthelium
{
class SignalPath;

// Processing is suspended until the engine's boot has ended, and for good without the engine's configuration
// file. The public members are there for the editor, which may read all their atomics at any time.
class OrvantheliumAudioProcessor : public juce::AudioProcessor,
                                   public MeterValues,
                                   private juce::ChangeListener
{
public:
    static constexpr int kEditorWidth = 985, kEditorHeight = 826;

    explicit OrvantheliumAudioProcessor (Surroundings = {});
    ~OrvantheliumAudioProcessor() override;

    void prepareToPlay (double sampleRate, int maximumBlockSize) override;
    void releaseResources() override {}
    void reset() override;
    void setNonRealtime (bool offline) noexcept override;

    void processBlock (juce::AudioBuffer<float>&, juce::MidiBuffer&) override;
    void processBlock (juce::AudioBuffer<double>&, juce::MidiBuffer&) override;
    void processBlockBypassed (juce::AudioBuffer<float>&, juce::MidiBuffer&) override;
    void processBlockBypassed (juce::AudioBuffer<double>&, juce::MidiBuffer&) override;

    void getStateInformation (juce::MemoryBlock& destination) override;
    void setStateInformation (const void* data, int sizeInBytes) override;

    juce::AudioProcessorEditor* createEditor() override;
    bool hasEditor() const override { return true; }

    const juce::String getName() const override { return "ORVANTHELIUM"; }
    bool supportsDoublePrecisionProcessing() const override { return true; }
    double getTailLengthSeconds() const override;
    bool acceptsMidi() const override { return false; }
    bool producesMidi() const override { return false; }

    int getNumPrograms() override { return 1; }
    int getCurrentProgram() override { return 0; }
    void setCurrentProgram (int) override {}
    const juce::String getProgramName (int) override { return "Default"; }
    void changeProgramName (int, const juce::String&) override {}

    ParameterState parameters { *this };
    std::array<BandProcessor, 4> bandProcessors; // Low, Mid, MidHigh, High
    Services::PresetManager presetManager;

    std::atomic<bool> monoOutput { false };       // a block came with fewer than two outputs
    std::atomic<bool> engineConfigured { false }; // the engine's files were there, and none has failed
    std::atomic<bool> statusKnown { false };      // the engine has reported, or there will be none

private:
    template <typename Sample>
    void process (juce::AudioBuffer<Sample>& buffer);
    template <typename Sample>
    void bypass (juce::AudioBuffer<Sample>& buffer);

    template <typename Action>
    bool runBeforeFirstBlock (Action action);
    void startAtParameters();
    void takeEngineStatus();
    void changeListenerCallback (juce::ChangeBroadcaster*) override { takeEngineStatus(); }

    const Surroundings surroundings;
    juce::ChangeBroadcaster engineChanges; // carries the bridge's news to the message thread
    std::atomic<bool> resumedAfterBoot { false };
    std::atomic<bool> awaitsFirstBlock { false }; // prepared, and no block has come since

    // Both are null without the configuration file.
    std::unique_ptr<vorlan::VorlanAPIstatic> bridge;
    std::unique_ptr<SignalPath> signalPath;
};
} // namespace orvanthelium
