// A processor in a temporary product folder, driven as a host would drive it.
#include "tests/plugin/support/processor_fixture.h"

#include <stdexcept>

namespace test
{
namespace
{
// Builds a real processor on a temporary copy of the product's files and plays the host's part
// around it. The folder's Surroundings pass through the test's adjustment into the processor's
// constructor. After that, prepare or start fixes the format, set and get translate between real
// units and the host's 0 to 1, and render cuts audio into blocks for process. Rendering without a
// given block size relies on an earlier prepare.
orvanthelium::Surroundings adjusted (orvanthelium::Surroundings surroundings,
                                     const ProcessorFixture::Adjustment& adjust)
{
    // By default this is an empty std::function, and calling one throws std::bad_function_call.
    if (adjust)
        adjust (surroundings);
    return surroundings;
}
} // namespace

bool runMessagesUntil (const std::function<bool()>& condition)
{
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds (60);
    while (! condition())
    {
        // Checked after the condition, so one that already holds succeeds at once, and one met
        // during the last wait still counts.
        if (std::chrono::steady_clock::now() > deadline)
            return false;
        juce::MessageManager::getInstance()->runDispatchLoopUntil (1);
    }
    return true;
}

ProductFolder::ProductFolder()
{
    // The macro is joined to "content" as adjacent string literals, so it must be a literal that
    // brings its own trailing separator.
    const auto shipped = juce::File::getCurrentWorkingDirectory().getChildFile (REPOSITORY_FOLDER "content");
    if (! shipped.copyDirectoryTo (surroundings().moduleFolder))
        throw std::runtime_error ("The product's files could not be copied");
}

void ProductFolder::removeFactoryPresets() const
{
    for (const auto& file :
         surroundings().factoryPresetFolder().findChildFiles (juce::File::findFiles, false))
        file.deleteFile();
}

void ProductFolder::becomeHome() const
{
#if ! JUCE_WINDOWS // there, scripts/wine sees to it
    makeFolder (".Trash");
    // The 1 replaces a HOME that is already set. The change applies to the whole process, not just
    // to this object.
    setenv ("HOME", path().c_str(), 1);
#endif
}

orvanthelium::Surroundings ProductFolder::surroundings() const
{
    return { .moduleFolder = juce::File (juce::String (path())),
             .userPresetFolder = juce::File (juce::String (path (kUserPresets))),
             .engine = { .longestWait = std::chrono::seconds (60), .pauseAfterShutdown = {} } };
}

// The folder is declared before the processor, so it is filled first and removed last. It also
// owns the JUCE initialiser, which must outlive the processor.
ProcessorFixture::ProcessorFixture (const Adjustment& adjust)
    : processor (adjusted (folder.surroundings(), adjust))
{
}

void ProcessorFixture::prepare (const HostSetup& setup)
{
    // prepareToPlay does not record the format by itself. This call does, and render later reads
    // the block size from it.
    processor.setPlayConfigDetails (setup.numInputs, setup.numOutputs, setup.sampleRate, setup.blockSize);
    processor.setNonRealtime (setup.offline);
    processor.prepareToPlay (setup.sampleRate, setup.blockSize);
}

void ProcessorFixture::start (const HostSetup& setup)
{
    prepare (setup);
    render (constant (setup.blockSize, 0, 0));
}

juce::RangedAudioParameter& ProcessorFixture::parameter (const juce::String& id) const
{
    // Turns a misspelt ID into an exception that names it, instead of a null pointer.
    if (auto* found = processor.parameters.getParameter (id))
        return *found;
    throw std::invalid_argument ("There is no parameter " + id.toStdString());
}

void ProcessorFixture::set (const juce::String& id, float value)
{
    // Notifies listeners as a host's change would, with the value converted to the range from 0 to
    // 1.
    parameter (id).setValueNotifyingHost (parameter (id).convertTo0to1 (value));
}

float ProcessorFixture::get (const juce::String& id) const
{
    return parameter (id).convertFrom0to1 (parameter (id).getValue());
}

template <typename Sample>
void ProcessorFixture::process (juce::AudioBuffer<Sample>& block)
{
    juce::MidiBuffer midi;
    // suspendProcessing takes the same lock, so the suspended state cannot change between the
    // check and the block.
    const juce::ScopedLock held (processor.getCallbackLock());
    if (processor.isSuspended())
        block.clear();
    else if (bypassed)
        processor.processBlockBypassed (block, midi);
    else
        processor.processBlock (block, midi);
}

template <typename Sample>
juce::AudioBuffer<Sample> ProcessorFixture::render (juce::AudioBuffer<Sample> audio, int blockSize)
{
    if (blockSize == 0)
        blockSize = processor.getBlockSize();

    for (int start = 0; start < audio.getNumSamples(); start += blockSize)
    {
        // Refers to the samples in audio without copying, so process writes straight into the
        // result. With 1200 samples and blocks of 512, the lengths are 512, 512 and 176.
        juce::AudioBuffer<Sample> block (audio.getArrayOfWritePointers(), audio.getNumChannels(), start,
                                         std::min (blockSize, audio.getNumSamples() - start));
        process (block);
    }
    return audio;
}

// The template bodies are only in this file, so the sample types that tests use must be
// instantiated here to link.
template void ProcessorFixture::process (juce::AudioBuffer<float>&);
template void ProcessorFixture::process (juce::AudioBuffer<double>&);
template juce::AudioBuffer<float> ProcessorFixture::render (juce::AudioBuffer<float>, int);
template juce::AudioBuffer<double> ProcessorFixture::render (juce::AudioBuffer<double>, int);
} // namespace test
