// The preset menu: how it opens, what its items do, which name a preset is saved under, and all questions and
// messages.
#include "plugin/editor/panels/preset_menu.h"

namespace orvanthelium
{
namespace
{
// Dots are welcome in a name: "Master v1.2" is not "Master v1".
juce::String presetNameOf (const juce::File& file)
{
    const auto name = file.getFileName(), ending = juce::String (".") + presetExtension;
    return name.length() > ending.length() && name.endsWithIgnoreCase (ending)
               ? name.dropLastCharacters (ending.length())
               : name;
}

juce::MessageBoxOptions reservedNameMessage()
{
    return juce::MessageBoxOptions()
        .withIconType (juce::MessageBoxIconType::WarningIcon)
        .withTitle ("Action denied")
        .withMessage ("You cannot save a preset called ''Save''.Preset rejected.")
        .withButton ("Got it");
}

juce::MessageBoxOptions notSavedMessage (const juce::String& name, const juce::File& folder)
{
    return juce::MessageBoxOptions()
        .withIconType (juce::MessageBoxIconType::WarningIcon)
        .withTitle ("Preset not saved")
        .withMessage (name.quoted() + " could not be written to\n" + folder.getFullPathName()
                      + "\n\nCheck that you may write to this folder and that the disk is not full, "
                        "or try another name.")
        .withButton ("Got it");
}

juce::MessageBoxOptions notDeletedMessage (const juce::String& name, const juce::File& folder)
{
    return juce::MessageBoxOptions()
        .withIconType (juce::MessageBoxIconType::WarningIcon)
        .withTitle ("Preset not deleted")
        .withMessage (
            name.quoted() + " could not be deleted from\n" + folder.getFullPathName()
            + "\n\nCheck that its file is still there, that you may write to this folder and that no "
              "other program is using the file.")
        .withButton ("Got it");
}

juce::MessageBoxOptions notLoadedMessage (const juce::String& name)
{
    return juce::MessageBoxOptions()
        .withIconType (juce::MessageBoxIconType::WarningIcon)
        .withTitle ("Preset not loaded")
        .withMessage (name.quoted()
                      + " could not be read, so nothing has changed."
                        "\n\nCheck that its file is still there, that you may read it and that it is not "
                        "damaged.")
        .withButton ("Got it");
}

juce::MessageBoxOptions savedInUserFolderMessage (const juce::String& name, const juce::File& folder)
{
    return juce::MessageBoxOptions()
        .withIconType (juce::MessageBoxIconType::InfoIcon)
        .withTitle ("Preset saved in your user folder")
        .withMessage (name.quoted() + " is now in\n" + folder.getFullPathName()
                      + "\n\nPresets are always saved there.")
        .withButton ("Got it");
}

juce::MessageBoxOptions replaceQuestion (const juce::String& name)
{
    return juce::MessageBoxOptions()
        .withIconType (juce::MessageBoxIconType::QuestionIcon)
        .withTitle ("Replace preset?")
        .withMessage ("Presets are always saved in your user folder, and " + name.quoted()
                      + " is there already.")
        .withButton ("Replace")
        .withButton ("Cancel");
}

juce::MessageBoxOptions deleteQuestion (const juce::String& name)
{
    return juce::MessageBoxOptions()
        .withIconType (juce::MessageBoxIconType::QuestionIcon)
        .withTitle ("Delete preset?")
        .withMessage (name.quoted() + " goes to the trash. Where there is none, it is gone for good.")
        .withButton ("Delete")
        .withButton ("Cancel");
}
} // namespace

PresetMenu::PresetMenu (juce::Component& menuButton, Services::PresetManager& presets)
    : button (menuButton), presetManager (presets)
{
}

PresetMenu::~PresetMenu()
{
    closeDialogs();
}

const juce::PopupMenu& PresetMenu::listItems()
{
    items = makePresetMenuItems (presetManager);
    items.menu.setLookAndFeel (&button.getLookAndFeel());
    return items.menu;
}

void PresetMenu::show()
{
    // The result arrives with a later message, by which time the host may have closed the window.
    const auto onResult = [menu = juce::WeakReference<PresetMenu> (this)] (int id)
    {
        if (menu != nullptr)
            menu->handleResult (id);
    };

    // Tied to its button, the menu takes on the scale that the host has given the window.
    const auto options = juce::PopupMenu::Options().withTargetComponent (button).withMousePosition();

    listItems();
    isOpen = true;
    items.menu.showMenuAsync (options, onResult);
}

void PresetMenu::handleResult (int id)
{
    isOpen = false;

    if (id == PresetMenuItems::deleteCurrent)
        deleteCurrentPreset();
    else if (id == PresetMenuItems::saveAs)
        showSaveDialog();
    else if (id == PresetMenuItems::showUserFolder)
        presetManager.userPresetFolder.startAsProcess(); // on Windows, revealToUser() opens its parent
    else if (const auto chosen = items.presetsById.find (id); chosen != items.presetsById.end())
        loadPreset (chosen->second);
}

void PresetMenu::loadPreset (const juce::String& name)
{
    if (! presetManager.loadPreset (name))
        showMessageBox (notLoadedMessage (name));
}

void PresetMenu::showSaveDialog()
{
    using Browser = juce::FileBrowserComponent;

    saveChooser = std::make_unique<juce::FileChooser> ("Please enter the name of the preset to save",
                                                       presetManager.userPresetFolder,
                                                       juce::String ("*.") + presetExtension);

    // On Linux the framework changes the current folder, which is the host's, to start the desktop's dialog.
    const auto hostsFolder = juce::File::getCurrentWorkingDirectory();
    saveChooser->launchAsync (Browser::saveMode | Browser::canSelectFiles,
                              [this] (const auto& chooser) { handleSaveDialogResult (chooser.getResult()); });
    if (juce::File::getCurrentWorkingDirectory() != hostsFolder)
        hostsFolder.setAsCurrentWorkingDirectory();
}

void PresetMenu::handleSaveDialogResult (const juce::File& chosen)
{
    const auto name = presetNameOf (chosen);
    if (presetManager.hasUserPreset (name))
        ask (replaceQuestion (name), [this, chosen] { savePreset (chosen); });
    else
        savePreset (chosen);
}

void PresetMenu::savePreset (const juce::File& chosen)
{
    using Services::PresetManager;

    const auto name = presetNameOf (chosen);
    const auto result = presetManager.savePreset (name);
    if (result == PresetManager::SaveResult::reservedName)
        showMessageBox (reservedNameMessage());
    else if (result == PresetManager::SaveResult::failed)
        showMessageBox (notSavedMessage (name, presetManager.userPresetFolder));
    else if (result == PresetManager::SaveResult::saved
             && ! presetManager.isUserPresetFolder (chosen.getParentDirectory()))
        showMessageBox (savedInUserFolderMessage (name, presetManager.userPresetFolder));
}

void PresetMenu::deleteCurrentPreset()
{
    const auto name = presetManager.getCurrentPreset();
    if (presetManager.hasUserPreset (name))
        ask (deleteQuestion (name),
             [this, name]
             {
                 if (! presetManager.deletePreset (name))
                     showMessageBox (notDeletedMessage (name, presetManager.userPresetFolder));
             });
}

void PresetMenu::ask (const juce::MessageBoxOptions& question, std::function<void()> onYes)
{
    showMessageBox (question,
                    [menu = juce::WeakReference<PresetMenu> (this), onYes] (int yes)
                    {
                        if (menu != nullptr && yes != 0)
                            onYes();
                    });
}

void PresetMenu::showMessageBox (const juce::MessageBoxOptions& options, std::function<void (int)> onAnswer)
{
    auto* const window = button.findParentComponentOfClass<juce::AudioProcessorEditor>();
    juce::AlertWindow::showAsync (options.withAssociatedComponent (window), onAnswer);
    messageBox = juce::Component::getCurrentlyModalComponent();
}

void PresetMenu::closeDialogs()
{
    if (std::exchange (isOpen, false))
        juce::PopupMenu::dismissAllActiveMenus();
    if (messageBox != nullptr)
        messageBox->exitModalState (0);
    saveChooser.reset();
}
} // namespace orvanthelium
