// Writes the factory presets anew. The build's target `factory-presets` runs it on the folder in content/.
#include "tools/presets/factory_presets.h"

#include <juce_events/juce_events.h>

#include <iostream>

int main (int argc, char** argv)
{
    if (argc != 2)
    {
        std::cerr << "Usage: write-factory-presets <folder>\n";
        return 1;
    }

    const juce::ScopedJuceInitialiser_GUI messageLoop;
    const auto folder =
        juce::File::getCurrentWorkingDirectory().getChildFile (juce::String::fromUTF8 (argv[1]));
    const auto result = orvanthelium::writeFactoryPresets (folder);
    if (result.failed())
        std::cerr << result.getErrorMessage() << '\n';
    return result.failed() ? 1 : 0;
}
