// Loads a module through JUCE's VST3 hosting.
#include "tools/host/hosting/hosted_module.h"

#include "platform/files.h"
#include "tools/files/interrupt_delay.h"
#include "tools/host/failure.h"
#include "tools/host/hosting/parameter_text.h"

namespace host
{
namespace
{
// For a Windows bundle JUCE must be given the DLL inside.
juce::File loadableFile (const juce::File& module)
{
    const auto dll = module.getChildFile ("Contents/x86_64-win").getChildFile (module.getFileName());
    return dll.existsAsFile() ? dll : module;
}
} // namespace

HostedModule::HostedModule (const juce::File& module)
{
    if (! module.exists())
        throw Failure (module, "no such module");

    juce::VST3PluginFormat format;
    juce::OwnedArray<juce::PluginDescription> found;
    format.findAllTypesForFile (found, loadableFile (module).getFullPathName());
    if (found.isEmpty())
        throw Failure (module, "not a VST3 module for this platform");

    const Playback initial;
    juce::String error;
    instance = format.createInstanceFromDescription (*found[0], initial.sampleRate, initial.blockSize, error);
    if (instance == nullptr)
        throw Failure (module, error);
}

void HostedModule::loadState (const juce::File& file)
{
    juce::MemoryBlock state;
    if (! file.loadFileAsData (state))
        throw Failure (file, "cannot read the state");

    // JUCE's hosting silently ignores a state that it cannot unwrap.
    const auto wrapping = juce::AudioProcessor::getXmlFromBinary (state.getData(), int (state.getSize()));
    if (wrapping == nullptr || wrapping->getChildByName ("IComponent") == nullptr)
        throw Failure (file, "not a state that --save-state wrote");

    instance->setStateInformation (state.getData(), int (state.getSize()));
}

void HostedModule::saveState (const juce::File& file)
{
    juce::MemoryBlock state;
    instance->getStateInformation (state);

    const tools::InterruptDelay untilTheDraftIsGone;
    if (! platform::replaceFileAsSpelled (file.getFullPathName().toStdString(),
                                          { state.begin(), state.getSize() }))
        throw Failure (file, "cannot write the state");
}

void HostedModule::set (const juce::String& id, const juce::String& value)
{
    // VST3 carries a parameter's ID only as a hash; ours have their IDs as names too.
    for (auto* parameter : instance->getParameters())
        if (parameter->getName (id.length() + 1) == id)
            return parameter->setValue (parseValue (*parameter, value));

    throw Failure ("unknown parameter " + id.quoted() + "; see --list");
}

void HostedModule::prepare (const Playback& playback)
{
    // Settings reach the module with a block, so it runs one of silence and is then started afresh.
    activate (playback);
    juce::AudioBuffer<float> silence (2, playback.blockSize);
    silence.clear();
    process (silence);
    juce::MessageManager::getInstance()->runDispatchLoopUntil (50); // the module may answer with corrections
    activate (playback);
}

void HostedModule::process (juce::AudioBuffer<float>& block)
{
    juce::MidiBuffer noMidi;
    if (! instance->isUsingDoublePrecision())
        return instance->processBlock (block, noMidi);

    doubleBlock.makeCopyOf (block, true);
    instance->processBlock (doubleBlock, noMidi);
    block.makeCopyOf (doubleBlock, true);
}

int HostedModule::latency()
{
    juce::MessageManager::getInstance()->runDispatchLoopUntil (50);
    return instance->getLatencySamples();
}

void HostedModule::activate (const Playback& playback)
{
    instance->releaseResources();
    instance->setNonRealtime (true);
    instance->setProcessingPrecision (playback.doublePrecision ? juce::AudioProcessor::doublePrecision
                                                               : juce::AudioProcessor::singlePrecision);
    instance->prepareToPlay (playback.sampleRate, playback.blockSize);
}
} // namespace host
