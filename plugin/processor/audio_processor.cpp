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

// For a host that states no block size. Longer blocks are then processed in slices of this size.
constexpr int kAssumedBlockSize = 1024;

bool isConfiguration (const juce::File& file)
{
    return file.existsAsFile() && file.getSize() >= kLeastConfigurationBytes;
}

template <typename Sample>
std::span<Sample> channelOf (juce::AudioBuffer<Sample>& buffer, int index)
{
    return { buffer.getWritePointer (index), std::size_t (buffer.getNumSamples()) };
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

    // The sample rate is still 0 here, and the engine is never told the host's: it runs at its own.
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
    const bool bootEnded = bridge->waitForBoot (isNonRealtime());
    startAtParameters();

    if (bootEnded)
    {
        takeEngineStatus();
        suspendProcessing (false); // the message thread may have taken the status, and not have resumed yet
    }
}

// The VST3 wrapper calls this with every block, before it asks whether processing is suspended. A host may
// prepare in real time and then render offline, as Ardour does: its first block waits for a late boot.
void OrvantheliumAudioProcessor::setNonRealtime (bool offline) noexcept
{
    const bool begins = offline && ! isNonRealtime();
    AudioProcessor::setNonRealtime (offline);
    if (begins && awaitsFirstBlock && bridge->waitForBoot (offline))
        suspendProcessing (false); // the message thread can't resume before the block has ended
}

// A host may call this from any thread, also during a block.
void OrvantheliumAudioProcessor::reset()
{
    if (signalPath != nullptr)
        signalPath->reset();
}

double OrvantheliumAudioProcessor::getTailLengthSeconds() const
{
    return signalPath != nullptr ? signalPath->tailSeconds() : 0;
}

// Runs the action unless a block has come since `prepareToPlay`: from then on the signal path belongs to the
// audio thread.
template <typename Action>
bool OrvantheliumAudioProcessor::runBeforeFirstBlock (Action action)
{
    if (! awaitsFirstBlock)
        return false;

    const juce::ScopedLock held (getCallbackLock());
    if (! awaitsFirstBlock)
        return false;

    action();
    return true;
}

// Waits for the preamp's program. Before the first block it also settles the signal path and reports the
// latency; later, the next block takes the parameters by itself.
void OrvantheliumAudioProcessor::startAtParameters()
{
    signalPath->awaitPreampProgram (
        isNonRealtime(), [this] { runBeforeFirstBlock ([this] { signalPath->runSilenceThroughEngine(); }); });

    int latency = 0;
    if (runBeforeFirstBlock (
            [&]
            {
                signalPath->settle();
                latency = signalPath->latency();
            }))
        setLatencySamples (latency); // without the lock: the host may call back
}

void OrvantheliumAudioProcessor::takeEngineStatus()
{
    // Only once: every program load ends here too, and resuming takes the lock that the audio thread needs.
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

    signalPath->pullParameters();
    setLatencySamples (signalPath->latency());
    signalPath->process<Sample> ({ channelOf (buffer, 0), channelOf (buffer, 1) }, numOutputs);
}

// Leaves the buffer as it is, while the signal path processes a copy. The latency is the one that counts when
// the bypass ends: until then the VST3 wrapper reports none.
template <typename Sample>
void OrvantheliumAudioProcessor::bypass (juce::AudioBuffer<Sample>& buffer)
{
    const juce::ScopedNoDenormals noDenormals;
    awaitsFirstBlock = false;

    if (signalPath == nullptr || ! signalPath->isPrepared() || getTotalNumOutputChannels() < 2
        || buffer.getNumChannels() < 2)
        return;

    const int right = getTotalNumInputChannels() == 1 ? 0 : 1;
    signalPath->processUnheard<Sample> ({ channelOf (buffer, 0), channelOf (buffer, right) },
                                        isNonRealtime());
    setLatencySamples (signalPath->latency());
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

void OrvantheliumAudioProcessor::processBlockBypassed (juce::AudioBuffer<float>& buffer,
                                                       juce::MidiBuffer& midi)
{
    bypass (buffer);
    midi.clear();
}

void OrvantheliumAudioProcessor::processBlockBypassed (juce::AudioBuffer<double>& buffer,
                                                       juce::MidiBuffer& midi)
{
    bypass (buffer);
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
