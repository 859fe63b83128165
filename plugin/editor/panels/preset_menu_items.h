// The items of the preset menu, and which preset each of them loads.
#pragma once

#include "plugin/processor/presets/preset_manager.h"

#include <map>

namespace orvanthelium
{
struct PresetMenuItems
{
    // The presets' ids lie around these: from 1 and from 1000 for the factory's, from 200 and from 100000 for
    // the user's.
    enum Id
    {
        noPreset = -1,
        deleteCurrent = 498,
        saveAs = 499,
        showUserFolder = 500,
        loadDefaults = 501,
        missingDefault = 502 // does nothing; the id 0 would mean a dismissed menu
    };

    juce::PopupMenu menu;

    // By name, since files may come and go while the menu is open.
    std::map<int, juce::String> presetsById;
};

PresetMenuItems makePresetMenuItems (const Services::PresetManager&);
} // namespace orvanthelium
