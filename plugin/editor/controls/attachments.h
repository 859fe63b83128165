// Binds the controls of one panel to their parameters.
#pragma once

#include "plugin/editor/controls/rotary_slider.h"
#include "plugin/editor/controls/switch_attachment.h"

#include <list>
#include <vector>

namespace orvanthelium
{
// It must die before the controls do: declare it after them. A control that moves because its parameter has
// changed tells its listeners at once, just as if it had been clicked.
class Attachments
{
public:
    struct Switch
    {
        juce::Button& button;
        ParameterIndex parameter;
    };

    explicit Attachments (ParameterState& stateToFollow) : state (stateToFollow) {}

    // The window may close in the middle of a drag, and the host would go on believing the control held.
    ~Attachments()
    {
        for (const auto* slider : attachedSliders)
            if (slider->getThumbBeingDragged() >= 0)
                state.getParameter (parameterId (slider->parameter))->endChangeGesture();
    }

    void attachSlider (RotarySliderWithLabels& slider)
    {
        attachedSliders.push_back (&slider);
        sliders.emplace_back (state, parameterId (slider.parameter), slider);
    }

    // From now on a click toggles the button.
    void attachButton (juce::Button& button, ParameterIndex parameter)
    {
        switches.emplace_back (state, parameter, button);
    }

    // One that is switched on switches the others off. All may be off.
    void attachExclusive (std::initializer_list<Switch> group)
    {
        for (const auto& member : group)
        {
            attachButton (member.button, member.parameter);
            for (const auto& other : group)
                if (&other != &member)
                    switches.back().partners.push_back (&other.button);
        }
    }

    // The same, but a click on one that is on leaves it on.
    void attachRadioGroup (std::initializer_list<Switch> group)
    {
        attachExclusive (group);

        // Each is a group of its own to the framework, which would switch partners off in a restore too.
        for (const auto& member : group)
            member.button.setRadioGroupId (int (member.parameter) + 1);
    }

private:
    ParameterState& state;
    std::vector<const RotarySliderWithLabels*> attachedSliders;
    std::list<ParameterState::SliderAttachment> sliders;
    std::list<SwitchAttachment> switches;
};
} // namespace orvanthelium
