// The panels at the window's left and right edges: views, gains, preamp, power, presets, gain match, solo.
#pragma once

#include "plugin/editor/controls/attachments.h"
#include "plugin/editor/controls/picture_buttons.h"
#include "plugin/editor/panels/preset_menu.h"
#include "plugin/processor/meters/meter_values.h"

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

    void showPower (bool on);
    void resized() override;

    // Sets the output gain to make up for the level that the bands have taken away or added in the last
    // second. In silence and with the power off it does nothing.
    void matchOutputGain();

    LitButton powerButton { artwork::Picture::litS }, presetMenuButton { artwork::Picture::litM };
    LitButton gainMatchButton { artwork::Picture::gainMatch };
    RotarySliderWithLabels outputGainKnob { ParameterIndex::gainOut, sliderName::outputGain };
    LitButton midSoloButton { artwork::Picture::litS }, sideSoloButton { artwork::Picture::litM };

    PresetMenu presetMenu;

private:
    const MeterValues& meters;
    Attachments attachments;
};
} // namespace orvanthelium
