// The panels at the window's left and right edges: views, gains, preamp, power, presets, gain match, solo.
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
    : presetMenu (presetMenuButton, presets), meters (meterValues), attachments (state)
{
    attachments.attachButton (powerButton, ParameterIndex::powerOn);
    attachments.attachSlider (outputGainKnob);
    attachments.attachExclusive (
        { { midSoloButton, ParameterIndex::midSolo }, { sideSoloButton, ParameterIndex::sideSolo } });

    // The knob's bounds reach over the lower half of the gain match button, which must lie in front.
    addAndShow (*this, { &powerButton, &presetMenuButton, &outputGainKnob, &gainMatchButton, &midSoloButton,
                         &sideSoloButton });

    presetMenuButton.setTitle ("Presets");
    presetMenuButton.onClick = [this] { presetMenu.show(); };
    gainMatchButton.setTitle ("Gain match");
    gainMatchButton.onClick = [this] { matchOutputGain(); };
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
} // namespace orvanthelium
