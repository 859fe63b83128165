// A console host: loads the module as a workstation would, and does what the command line says.
#include "tools/host/console.h"
#include "tools/host/demo_signal.h"
#include "tools/host/hosting/editor_picture.h"
#include "tools/host/hosting/parameter_text.h"
#include "tools/host/hosting/render.h"
#include "tools/host/options.h"

#include <iostream>

namespace host
{
namespace
{
void listParameters (HostedModule& module)
{
    for (const auto* parameter : module.plugin().getParameters())
        print (parameter->getName (64).paddedRight (' ', 28)
               + parameter->getCurrentValueAsText().quoted().paddedRight (' ', 12)
               + describeRange (*parameter) + "\n");
}

void renderFile (HostedModule& module, const juce::File& from, const juce::File& to)
{
    auto input = std::make_optional<WaveInput> (from);
    WaveOutput output (to, input->sampleRate());
    render (module, *input, output, [] (int percent) { print (juce::String (percent) + "% "); });

    input.reset(); // Windows does not replace a file that is open
    output.finish();
    print ("\nWrote " + to.getFullPathName() + " (" + juce::String (module.latency())
           + " samples of latency removed)\n");
}

void run (const Options& options)
{
    if (options.demo)
        writeDemoSignal (*options.demo);

    Playback playback { .blockSize = options.blockSize, .doublePrecision = options.doublePrecision };
    if (options.input)
        playback.sampleRate = WaveInput (*options.input).sampleRate();

    HostedModule module (options.module);
    if (options.stateToLoad)
        module.loadState (*options.stateToLoad);
    for (const auto& setting : options.settings)
        module.set (setting.id, setting.value);
    module.prepare (playback);

    if (options.listParameters)
        listParameters (module);
    if (options.output)
        renderFile (module, *options.input, *options.output);
    if (options.stateToSave)
        module.saveState (*options.stateToSave);
    if (options.picture)
        writeEditorPicture (module, options.input, *options.picture);
}

juce::StringArray argumentsOf ([[maybe_unused]] int count, [[maybe_unused]] char** arguments)
{
#if JUCE_WINDOWS
    return juce::JUCEApplicationBase::getCommandLineParameterArray(); // main's are in the ANSI code page
#else
    juce::StringArray texts;
    for (int i = 1; i < count; ++i)
        texts.add (juce::String::fromUTF8 (arguments[i]));
    return texts;
#endif
}
} // namespace
} // namespace host

int main (int argc, char** argv)
{
    const auto arguments = host::argumentsOf (argc, argv);
    if (arguments.isEmpty() || arguments.contains ("--help"))
    {
        std::cout << host::usage << '\n';
        return arguments.isEmpty() ? 1 : 0;
    }

    try
    {
        host::reserveStandardOutput();
        const juce::ScopedJuceInitialiser_GUI messageThread;
        host::run (host::parseOptions (arguments));
        return 0;
    }
    catch (const std::exception& failure)
    {
        std::cerr << "error: " << failure.what() << '\n';
        return 1;
    }
}
