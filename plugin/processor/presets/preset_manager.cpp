// Stores, recalls and lists whole states as preset files.
#include "plugin/processor/presets/preset_manager.h"

#include "platform/files.h"
#include "plugin/processor/parameters/stored_trees.h"

namespace orvanthelium::Services
{
namespace
{
// Names also come from host projects, so anything but a direct child of the folder gives no file.
juce::File presetFile (const juce::File& folder, const juce::String& name)
{
    if (name.isEmpty())
        return {};

    const auto fileName = name + "." + presetExtension;
    const juce::File file (juce::File::addTrailingSeparator (folder.getFullPathName()) + fileName);
    return file.getFileName() == fileName ? file : juce::File();
}

juce::StringArray namesOfFiles (const juce::File& folder, const juce::String& extension)
{
    juce::StringArray names;
    for (const auto& file : folder.findChildFiles (juce::File::findFiles, false, "*." + extension))
        names.add (file.getFileNameWithoutExtension());

    names.sort (true);
    return names;
}
} // namespace

PresetManager::PresetManager (ParameterState& state, juce::File userFolder, juce::File factoryFolder)
    : userPresetFolder (std::move (userFolder)), factoryPresetFolder (std::move (factoryFolder)),
      valueTreeState (state)
{
    userPresetFolder.createDirectory();
    valueTreeState.state.addListener (this);
    valueTreeRedirected (valueTreeState.state);
}

PresetManager::~PresetManager()
{
    valueTreeState.state.removeListener (this);
}

PresetManager::SaveResult PresetManager::savePreset (const juce::String& name)
{
    if (name.isEmpty())
        return SaveResult::noName;

    if (name.toLowerCase() == "save")
        return SaveResult::reservedName;

    const auto file = presetFile (userPresetFolder, name);
    if (file == juce::File() || file.isDirectory() || userPresetFolder.createDirectory().failed())
        return SaveResult::failed;

    auto preset = valueTreeState.copyState();
    preset.setProperty (presetNameKey, name, nullptr);
    if (! platform::replaceFileAsSpelled (file.getFullPathName().toStdString(),
                                          preset.toXmlString().toStdString()))
        return SaveResult::failed;

    currentPreset = name;
    return SaveResult::saved;
}

bool PresetManager::loadPreset (const juce::String& name)
{
    auto file = presetFile (userPresetFolder, name);
    if (! file.existsAsFile())
        file = presetFile (factoryPresetFolder, name);

    const auto preset = readXmlTree (file);
    if (! preset.isValid())
        return false;

    valueTreeState.restore (preset);
    currentPreset = name;
    return true;
}

bool PresetManager::deletePreset (const juce::String& name)
{
    const auto file = presetFile (userPresetFolder, name);
    if (! file.existsAsFile() || ! (file.moveToTrash() || file.deleteFile()))
        return false;

    currentPreset = juce::String();
    return true;
}

bool PresetManager::hasUserPreset (const juce::String& name) const
{
    return presetFile (userPresetFolder, name).existsAsFile();
}

bool PresetManager::isUserPresetFolder (const juce::File& folder) const
{
    const auto realPathOf = [] (const juce::File& file)
    { return platform::realPathOf (file.getFullPathName().toStdString()); };
    return realPathOf (folder) == realPathOf (userPresetFolder);
}

juce::StringArray PresetManager::getFactoryPresets() const
{
    return namesOfFiles (factoryPresetFolder, presetExtension);
}

juce::StringArray PresetManager::getUserPresets() const
{
    return namesOfFiles (userPresetFolder, presetExtension);
}

juce::StringArray PresetManager::getCategories() const
{
    return namesOfFiles (factoryPresetFolder, categoryExtension);
}

void PresetManager::valueTreeRedirected (juce::ValueTree& tree)
{
    currentPreset.referTo (tree.getPropertyAsValue (presetNameKey, nullptr));
}
} // namespace orvanthelium::Services
