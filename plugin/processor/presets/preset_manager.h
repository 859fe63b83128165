// Stores, recalls and lists whole states as preset files.
#pragma once

#include "plugin/processor/parameters/parameter_state.h"

namespace orvanthelium
{
inline constexpr const char* presetExtension = "orvanpreset";
inline constexpr const char* categoryExtension = "orvanpresetcategory";

namespace Services
{
// For the message thread. A name is a file's name without its extension, and never leads out of the folder.
class PresetManager : private juce::ValueTree::Listener
{
public:
    // Telling the user is up to the caller.
    enum class SaveResult
    {
        saved,
        noName,       // nothing to do, as after a cancelled dialog
        reservedName, // no preset can be called "Save"
        failed        // the file could not be written
    };

    PresetManager (ParameterState& state, juce::File userFolder, juce::File factoryFolder);
    ~PresetManager() override;

    // Only a saved name becomes the current one.
    SaveResult savePreset (const juce::String& name);

    // The user's preset of that name, or else the factory's. False, with nothing changed, if it is missing
    // or broken.
    bool loadPreset (const juce::String& name);

    // Only the user's presets can be deleted; they go to the trash if there is one. Afterwards no preset is
    // current.
    bool deletePreset (const juce::String& name);

    bool hasUserPreset (const juce::String& name) const;

    // Under whatever name or link.
    bool isUserPresetFolder (const juce::File& folder) const;

    // Sorted, ignoring case.
    juce::StringArray getFactoryPresets() const;
    juce::StringArray getUserPresets() const;
    juce::StringArray getCategories() const;

    // Empty when there is none.
    juce::String getCurrentPreset() const { return currentPreset.toString(); }

    const juce::File userPresetFolder, factoryPresetFolder;

private:
    void valueTreeRedirected (juce::ValueTree& tree) override;

    ParameterState& valueTreeState;
    juce::Value currentPreset;
};
} // namespace Services
} // namespace orvanthelium
