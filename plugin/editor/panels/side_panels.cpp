// The panels at the window's left and right edges, with the controls that are not a band's.
#include "plugin/editor/panels/side_panels.h"

#include "plugin/editor/panels/slicing.h"

#include <algorithm>
#include <cmath>

namespace orvanthelium
{
namespace
{
// Both panels are two buttons, a knob and two more buttons, from top to bottom.
struct SideLayout
{
    explicit SideLayout (Area rest)
    {
        const auto nextRow = [&rest] (float gap, float height)
        {
            cutTop (rest, gap);
            return cutTop (rest, height);
        };
        const auto buttonIn = [] (Area row, float width) { return narrowed (cutRight (row, width), 0.25f); };

        buttons[0] = buttonIn (nextRow (0.135f, 0.085f), 0.996f);
        buttons[1] = buttonIn (nextRow (0.007f, 0.085f), 0.985f);
        knobRow = nextRow (0.1842f, 0.333f);
        buttons[2] = buttonIn (nextRow (0.278f, 0.256f), 0.996f);
        buttons[3] = buttonIn (nextRow (0.022f, 0.35f), 0.987f);
    }

    void place (const std::array<juce::Button*, 4>& topToBottom) const
    {
        for (size_t i = 0; i < buttons.size(); ++i)
            topToBottom[i]->setBounds (buttons[i]);
    }

    static constexpr float knobWidth = 0.995f;

    std::array<Area, 4> buttons;
    Area knobRow;
};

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

LeftSideControls::LeftSideControls (ParameterState& state) : attachments (state)
{
    attachments.attachButton (sideViewButton, ParameterIndex::sideView);
    attachments.attachButton (msViewButton, ParameterIndex::msView);
    attachments.attachSlider (inputGainKnob);
    attachments.attachExclusive (
        { { preAmpButton, ParameterIndex::preAmpOn }, { preAmpHQButton, ParameterIndex::preAmpHQOn } });
    addAndShow (*this, { &sideViewButton, &msViewButton, &inputGainKnob, &preAmpButton, &preAmpHQButton });
}

void LeftSideControls::showPower (bool on)
{
    for (auto* button : { &sideViewButton, &msViewButton, &preAmpButton, &preAmpHQButton })
        button->setEnabled (on);
    inputGainKnob.setVisible (on);
}

void LeftSideControls::resized()
{
    SideLayout layout (getLocalBounds());
    layout.place ({ &sideViewButton, &msViewButton, &preAmpButton, &preAmpHQButton });
    inputGainKnob.setBounds (cutLeft (layout.knobRow, SideLayout::knobWidth));
}

RightSideControls::RightSideControls (ParameterState& state, const MeterValues& meterValues,
                                      Services::PresetManager& presets)
    : meters (meterValues), presetManager (presets), attachments (state)
{
    attachments.attachButton (powerButton, ParameterIndex::powerOn);
    attachments.attachSlider (outputGainKnob);
    attachments.attachExclusive (
        { { midSoloButton, ParameterIndex::midSolo }, { sideSoloButton, ParameterIndex::sideSolo } });

    // The knob's bounds reach over the lower half of the gain match button, which must lie in front.
    addAndShow (*this, { &powerButton, &presetMenuButton, &outputGainKnob, &gainMatchButton, &midSoloButton,
                         &sideSoloButton });

    presetMenuButton.setTitle ("Presets");
    presetMenuButton.onClick = [this] { showPresetMenu(); };
    gainMatchButton.setTitle ("Gain match");
    gainMatchButton.onClick = [this] { matchOutputGain(); };
}

RightSideControls::~RightSideControls()
{
    closeDialogs();
}

void RightSideControls::showPower (bool on)
{
    presetMenuButton.setVisible (on);
    outputGainKnob.setVisible (on);
    midSoloButton.setEnabled (on);
    sideSoloButton.setEnabled (on);
}

void RightSideControls::resized()
{
    SideLayout layout (getLocalBounds());
    layout.place ({ &powerButton, &presetMenuButton, &midSoloButton, &sideSoloButton });
    outputGainKnob.setBounds (cutRight (layout.knobRow, SideLayout::knobWidth));

    auto rest = getLocalBounds();
    cutTop (rest, 0.3813f);
    auto row = cutTop (rest, 0.085f);
    gainMatchButton.setBounds (narrowed (cutLeft (row, 0.999f), 0.4f));
}

void RightSideControls::matchOutputGain()
{
    constexpr float leastLevelDb = -80; // below it there is only noise to compare
    const float before = meters.splitLevelDb, after = meters.outputLevelDb;

    // With the power off the knob is hidden. Infinite samples from the host leave no level to match.
    if (powerButton.getToggleState() && std::min (before, after) > leastLevelDb
        && std::isfinite (before - after))
        outputGainKnob.setValueAsGesture (before - after);
}

const juce::PopupMenu& RightSideControls::buildPresetMenu()
{
    presetMenu = makePresetMenu (presetManager);
    presetMenu.items.setLookAndFeel (&getLookAndFeel());
    return presetMenu.items;
}

void RightSideControls::showPresetMenu()
{
    // The result arrives with a later message, by which time the host may have closed the window.
    const auto onResult = [panel = SafePointer (this)] (int id)
    {
        if (panel != nullptr)
            panel->handlePresetMenuResult (id);
    };

    // Tied to its button, the menu takes on the scale that the host has given the window.
    const auto options =
        juce::PopupMenu::Options().withTargetComponent (presetMenuButton).withMousePosition();

    buildPresetMenu();
    presetMenuIsOpen = true;
    presetMenu.items.showMenuAsync (options, onResult);
}

void RightSideControls::handlePresetMenuResult (int id)
{
    presetMenuIsOpen = false;

    if (id == PresetMenu::deleteCurrent)
        deleteCurrentPreset();
    else if (id == PresetMenu::saveAs)
        showSaveDialog();
    else if (id == PresetMenu::showUserFolder)
        presetManager.userPresetFolder.startAsProcess(); // on Windows, revealToUser() opens its parent
    else if (const auto chosen = presetMenu.presetsById.find (id); chosen != presetMenu.presetsById.end())
        loadPreset (chosen->second);
}

void RightSideControls::loadPreset (const juce::String& name)
{
    if (! presetManager.loadPreset (name))
        showMessageBox (notLoadedMessage (name));
}

void RightSideControls::showSaveDialog()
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

void RightSideControls::handleSaveDialogResult (const juce::File& chosen)
{
    const auto name = presetNameOf (chosen);
    if (presetManager.hasUserPreset (name))
        ask (replaceQuestion (name), [this, chosen] { savePreset (chosen); });
    else
        savePreset (chosen);
}

void RightSideControls::savePreset (const juce::File& chosen)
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

void RightSideControls::deleteCurrentPreset()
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

void RightSideControls::ask (const juce::MessageBoxOptions& question, std::function<void()> onYes)
{
    showMessageBox (question,
                    [panel = SafePointer (this), onYes] (int yes)
                    {
                        if (panel != nullptr && yes != 0)
                            onYes();
                    });
}

void RightSideControls::showMessageBox (const juce::MessageBoxOptions& options,
                                        std::function<void (int)> onAnswer)
{
    juce::AlertWindow::showAsync (options.withAssociatedComponent (getParentComponent()), onAnswer);
    messageBox = getCurrentlyModalComponent();
}

void RightSideControls::closeDialogs()
{
    if (std::exchange (presetMenuIsOpen, false))
        juce::PopupMenu::dismissAllActiveMenus();
    if (messageBox != nullptr)
        messageBox->exitModalState (0);
    saveChooser.reset();
}
} // namespace orvanthelium
