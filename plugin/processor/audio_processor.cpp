// The effect as a host sees it: parameters, state, the engine's start and the audio blocks.
#include "plugin/processor/audio_processor.h"

#include "plugin/processor/parameters/stored_trees.h"
#include "plugin/processor/signal_path.h"

namespace orvanthelium
{
namespace
{
// Anything shorter is taken for a damaged installation.
constexpr juce::int64 kLeastConfigurationBytes = 2000;

// For a host that names none. Longer blocks are then processed in slices of this size.
constexpr int kAssumedBlockSize = 1024;

bool isConfiguration (const juce::File& file)
{
    return file.existsAsFile() && file.getSize() >= kLeastConfigurationBytes;
}

struct EmptyEditor final : juce::AudioProcessorEditor
{
    explicit EmptyEditor (OrvantheliumAudioProcessor& owner) : AudioProcessorEditor (owner)
    {
        setSize (OrvantheliumAudioProcessor::kEditorWidth, OrvantheliumAudioProcessor::kEditorHeight);
    }

    void paint (juce::Graphics& graphics) override { graphics.fillAll (juce::Colours::black); }
};
} // namespace

OrvantheliumAudioProcessor::OrvantheliumAudioProcessor (Surroundings around)
    : presetManager (parameters, around.userPresetFolder, around.factoryPresetFolder()),
      surroundings (std::move (around))
{
    suspendProcessing (true);

    if (! isConfiguration (surroundings.configurationFile()))
    {
        statusKnown = true;
        return;
    }

    engineConfigured = true;
    setProcessingPrecision (doublePrecision);

    // The rate is still 0 here, and the engine is never told another: it runs at its own.
    const auto engineFolder = juce::File::addTrailingSeparator (surroundings.moduleFolder.getFullPathName());
    bridge = vorlan::VorlanAPIstatic::create (
        int (getSampleRate()), engineFolder.toStdString(), [this] { engineChanges.sendChangeMessage(); },
        surroundings.engine);
    signalPath = std::make_unique<SignalPath> (parameters, bandProcessors, *this, *bridge);
    engineChanges.addChangeListener (this);
}

OrvantheliumAudioProcessor::~OrvantheliumAudioProcessor()
{
    if (bridge == nullptr)
        return;

    engineChanges.removeChangeListener (this);
    suspendProcessing (true);
    bridge->shutdownEngine();
}

void OrvantheliumAudioProcessor::prepareToPlay (double sampleRate, int maximumBlockSize)
{
    if (bridge == nullptr || sampleRate <= 0)
        return;

    {
        const juce::ScopedLock held (getCallbackLock()); // against a restore on another thread
        signalPath->prepare (sampleRate, maximumBlockSize > 0 ? maximumBlockSize : kAssumedBlockSize);
        bridge->startEngine();
        awaitsFirstBlock = true;
    }

    // A host may render from the very next block, at full speed, without saying so and without running a
    // message loop. Silence, a fade or the wrong program would then be part of the master.
    const bool bootEnded = bridge->waitForBoot();
    startAtParameters();

    if (bootEnded)
    {
        takeEngineStatus();
        suspendProcessing (false); // the message thread may have taken the status, and not have resumed yet
    }
}

// Once blocks have come the host may be playing: then all but the preamp's program is left to the next one.
void OrvantheliumAudioProcessor::startAtParameters()
{
    signalPath->awaitPreampProgram();
    if (! awaitsFirstBlock)
        return;

    int latency = 0;
    {
        const juce::ScopedLock held (getCallbackLock());
        if (! awaitsFirstBlock)
            return;

        signalPath->startAtParameters();
        latency = lastBlockWasBypassed ? 0 : signalPath->latency();
    }
    setLatencySamples (latency); // without the lock: the host may call back
}

void OrvantheliumAudioProcessor::takeEngineStatus()
{
    // Only once: every program load comes by here, and resuming takes the lock that the audio thread needs.
    if (bridge->hasBootEnded() && ! resumedAfterBoot.exchange (true))
        suspendProcessing (false);

    if (bridge->isDamaged())
        engineConfigured = false;
    statusKnown = true;
}

template <typename Sample>
void OrvantheliumAudioProcessor::process (juce::AudioBuffer<Sample>& buffer)
{
    const juce::ScopedNoDenormals noDenormals;
    const int numSamples = buffer.getNumSamples();
    lastBlockSize = numSamples;
    lastBlockWasBypassed = false;
    awaitsFirstBlock = false;

    if (signalPath == nullptr || ! signalPath->isPrepared())
        return;

    signalPath->beginBlock (numSamples, isNonRealtime());

    const int numOutputs = getTotalNumOutputChannels();
    if (numOutputs < 2)
        monoOutput = true;
    if (numOutputs < 2 || buffer.getNumChannels() < 2)
        return;

    if (getTotalNumInputChannels() == 1)
        buffer.copyFrom (1, 0, buffer, 0, 0, numSamples);

    signalPath->pullParameters<Sample>();
    setLatencySamples (signalPath->latency());

    const auto channel = [&] (int index)
    { return std::span (buffer.getWritePointer (index), std::size_t (numSamples)); };
    signalPath->process<Sample> ({ channel (0), channel (1) }, numOutputs);
}

// The audio passes undelayed.
void OrvantheliumAudioProcessor::bypass()
{
    lastBlockWasBypassed = true;
    awaitsFirstBlock = false;
    setLatencySamples (0);
}

void OrvantheliumAudioProcessor::processBlock (juce::AudioBuffer<float>& buffer, juce::MidiBuffer& midi)
{
    process (buffer);
    midi.clear();
}

void OrvantheliumAudioProcessor::processBlock (juce::AudioBuffer<double>& buffer, juce::MidiBuffer& midi)
{
    process (buffer);
    midi.clear();
}

void OrvantheliumAudioProcessor::processBlockBypassed (juce::AudioBuffer<float>&, juce::MidiBuffer& midi)
{
    bypass();
    midi.clear();
}

void OrvantheliumAudioProcessor::processBlockBypassed (juce::AudioBuffer<double>&, juce::MidiBuffer& midi)
{
    bypass();
    midi.clear();
}

void OrvantheliumAudioProcessor::getStateInformation (juce::MemoryBlock& destination)
{
    // The live tree lags behind the parameters by up to half a second; a copy brings it up to date first.
    juce::MemoryOutputStream stream (destination, true);
    parameters.copyState().writeToStream (stream);
}

void OrvantheliumAudioProcessor::setStateInformation (const void* data, int sizeInBytes)
{
    if (data == nullptr || sizeInBytes <= 0)
        return;

    const auto stored = readStreamedTree ({ static_cast<const char*> (data), std::size_t (sizeInBytes) });
    if (! stored.isValid())
        return;

    parameters.restore (stored);
    if (signalPath != nullptr)
        startAtParameters();
}

juce::AudioProcessorEditor* OrvantheliumAudioProcessor::createEditor()
{
    if (surroundings.editorFactory)
        return surroundings.editorFactory (*this).release();
    return std::make_unique<EmptyEditor> (*this).release();
}
} // namespace orvanthelium
