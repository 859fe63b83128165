// The items of the preset menu, and which preset each of them loads.
#include "plugin/editor/panels/preset_menu_items.h"

namespace orvanthelium
{
namespace
{
constexpr const char* defaultPreset = "Default";
constexpr const char* framedCategory = "Factory presets";

struct IdRange
{
    int idAt (int index) const { return index < size ? first + index : firstOfOverflow + index - size; }

    int first, size, firstOfOverflow;
};

constexpr IdRange factoryIds { 1, 199, 1000 }, userIds { 200, 298, 100'000 };

// The names of a category's presets begin with the category, and their menu items leave this prefix out.
juce::PopupMenu categoryMenu (const juce::String& category, const juce::StringArray& factoryPresets,
                              const juce::String& current)
{
    juce::PopupMenu menu;
    for (int i = 0; i < factoryPresets.size(); ++i)
        if (const auto& name = factoryPresets[i]; name.startsWith (category))
            menu.addItem (factoryIds.idAt (i), name.substring (category.length()), true, name == current);
    return menu;
}

// A user's own "Default" takes the place of the factory's, so it has no item here.
juce::PopupMenu userMenu (const juce::StringArray& userPresets, const juce::String& current)
{
    juce::PopupMenu menu;
    for (int i = 0; i < userPresets.size(); ++i)
        if (const auto& name = userPresets[i]; name != defaultPreset)
            menu.addItem (userIds.idAt (i), name, true, name == current);
    return menu;
}

void addFactoryItems (juce::PopupMenu& menu, const juce::StringArray& presets, juce::StringArray categories,
                      const juce::String& current)
{
    const int defaultIndex = presets.indexOf (defaultPreset);
    menu.addItem (defaultIndex >= 0 ? factoryIds.idAt (defaultIndex) : PresetMenuItems::missingDefault,
                  defaultPreset, true, current == defaultPreset);
    menu.addSeparator();

    categories.sort (true);
    for (const auto& category : categories)
    {
        if (category == framedCategory)
            menu.addSeparator();
        menu.addSubMenu (category, categoryMenu (category, presets, current));
        if (category == framedCategory)
            menu.addSeparator();
    }
}
} // namespace

PresetMenuItems makePresetMenuItems (const Services::PresetManager& manager)
{
    const auto factoryPresets = manager.getFactoryPresets(), userPresets = manager.getUserPresets();
    const auto current = manager.getCurrentPreset();

    PresetMenuItems items;
    auto& menu = items.menu;
    if (current.isEmpty())
    {
        menu.addItem (PresetMenuItems::noPreset, "No Preset Selected", false, true);
        menu.addSeparator();
    }
    addFactoryItems (menu, factoryPresets, manager.getCategories(), current);
    menu.addSeparator();
    menu.addSubMenu ("User Presets", userMenu (userPresets, current));
    menu.addSeparator();
    menu.addItem (PresetMenuItems::saveAs, "Save as..");
    menu.addItem (PresetMenuItems::deleteCurrent, "Delete selected preset");
    menu.addItem (PresetMenuItems::showUserFolder, "Show User Folder");
    menu.addItem (PresetMenuItems::loadDefaults, "Load Defaults");

    items.presetsById[PresetMenuItems::loadDefaults] = defaultPreset;
    for (int i = 0; i < factoryPresets.size(); ++i)
        items.presetsById[factoryIds.idAt (i)] = factoryPresets[i];
    for (int i = 0; i < userPresets.size(); ++i)
        items.presetsById[userIds.idAt (i)] = userPresets[i];
    return items;
}
} // namespace orvanthelium
