// What a processor finds around it: its folders, its engine and its editor.
#pragma once

#include "engine/instance/bridge/engine_bridge.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <functional>
#include <memory>

namespace orvanthelium
{
class OrvantheliumAudioProcessor;

juce::File defaultModuleFolder();
juce::File defaultUserPresetFolder();

// But for the editor, the defaults are those of the installed product.
struct Surroundings
{
    using EditorFactory =
        std::function<std::unique_ptr<juce::AudioProcessorEditor> (OrvantheliumAudioProcessor&)>;

    juce::File configurationFile() const;
    juce::File factoryPresetFolder() const;

    juce::File moduleFolder = defaultModuleFolder();
    juce::File userPresetFolder = defaultUserPresetFolder();

    // Without one the editor is an empty window.
    EditorFactory editorFactory = {};

    vorlan::EngineOptions engine = {};
};
} // namespace orvanthelium
