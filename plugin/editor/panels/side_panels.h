// The panels at the window's left and right edges, with the controls that are not a band's.
#pragma once

#include "plugin/editor/controls/attachments.h"
#include "plugin/editor/controls/picture_buttons.h"
#include "plugin/editor/panels/preset_menu.h"
#include "plugin/processor/meters/meter_values.h"

#include <functional>

namespace orvanthelium
{
// The analyser's views, the input gain and the preamp.
class LeftSideControls : public juce::Component
{
public:
    explicit LeftSideControls (ParameterState&);

    void showPower (bool on);
    void resized() override;

    LitButton sideViewButton { artwork::Picture::litS }, msViewButton { artwork::Picture::litM };
    RotarySliderWithLabels inputGainKnob { ParameterIndex::gainIn, sliderName::inputGain };
    LitButton preAmpButton { artwork::Picture::litS }, preAmpHQButton { artwork::Picture::litM };

private:
    Attachments attachments;
};

// Power, the presets, the output gain and the monitoring switches.
class RightSideControls : public juce::Component
{
public:
    RightSideControls (ParameterState&, const MeterValues&, Services::PresetManager&);
    ~RightSideControls() override;

    void showPower (bool on);
    void resized() override;

    // Sets the output gain to make up for the level that the bands have taken away or added in the last
    // second. In silence and with the power off it does nothing.
    void matchOutputGain();

    // Lists the presets as they are now. A result refers to the menu that was built last.
    const juce::PopupMenu& buildPresetMenu();
    void handlePresetMenuResult (int id);

    // Only the file's name counts: a preset always goes to the user's folder, after a question when that name
    // is taken. Who chose another folder is told so. No file means cancelled.
    void handleSaveDialogResult (const juce::File& chosen);

    // The menu, the save dialog and the message box: left open, each would block every instance's window.
    void closeDialogs();

    LitButton powerButton { artwork::Picture::litS }, presetMenuButton { artwork::Picture::litM };
    LitButton gainMatchButton { artwork::Picture::gainMatch };
    RotarySliderWithLabels outputGainKnob { ParameterIndex::gainOut, sliderName::outputGain };
    LitButton midSoloButton { artwork::Picture::litS }, sideSoloButton { artwork::Picture::litM };

private:
    void showPresetMenu();
    void loadPreset (const juce::String& name);
    void showSaveDialog();
    void savePreset (const juce::File& chosen);
    void deleteCurrentPreset();

    // Calls back only for a yes.
    void ask (const juce::MessageBoxOptions& question, std::function<void()> onYes);

    // All message boxes open here, and so are scaled like the window, lie over it and close with it.
    void showMessageBox (const juce::MessageBoxOptions&, std::function<void (int)> onAnswer = {});

    const MeterValues& meters;
    Services::PresetManager& presetManager;
    Attachments attachments;

    PresetMenu presetMenu;
    bool presetMenuIsOpen = false;
    std::unique_ptr<juce::FileChooser> saveChooser;
    SafePointer<Component> messageBox;
};
} // namespace orvanthelium
