// The preset menu: how it opens, what its items do, which name a preset is saved under, and all questions and
// messages.
#pragma once

#include "plugin/editor/panels/preset_menu_items.h"

#include <functional>

namespace orvanthelium
{
class PresetMenu
{
public:
    PresetMenu (juce::Component& menuButton, Services::PresetManager&);
    ~PresetMenu();

    void show();

    // Lists the presets as they are now. A result refers to the items that were listed last.
    const juce::PopupMenu& listItems();
    void handleResult (int id);

    // Only the file's name counts: a preset always goes to the user's folder, after a question when that name
    // is taken. Who chose another folder is told so. No file means cancelled.
    void handleSaveDialogResult (const juce::File& chosen);

    // The menu, the save dialog and the message box: left open, each would block every instance's window.
    void closeDialogs();

private:
    void loadPreset (const juce::String& name);
    void showSaveDialog();
    void savePreset (const juce::File& chosen);
    void deleteCurrentPreset();

    // Calls back only for a yes.
    void ask (const juce::MessageBoxOptions& question, std::function<void()> onYes);

    // All message boxes open here, and so are scaled like the window, lie over it and close with it.
    void showMessageBox (const juce::MessageBoxOptions&, std::function<void (int)> onAnswer = {});

    juce::Component& button;
    Services::PresetManager& presetManager;

    PresetMenuItems items;
    bool isOpen = false;
    std::unique_ptr<juce::FileChooser> saveChooser;
    juce::Component::SafePointer<juce::Component> messageBox;

    JUCE_DECLARE_WEAK_REFERENCEABLE (PresetMenu)
};
} // namespace orvanthelium
