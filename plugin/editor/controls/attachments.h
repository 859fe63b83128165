// Binds the controls of one panel to their parameters.
#pragma once

#include "plugin/editor/controls/rotary_slider.h"
#include "plugin/editor/controls/switch_attachment.h"

#include <list>
#include <vector>

namespace orvanthelium
{
// Declare it after the controls, since it must be destroyed before them. A control that moves because its
// parameter has changed tells its listeners at once, just as if it had been clicked.
class Attachments
{
public:
    struct Switch
    {
        juce::Button& button;
        ParameterIndex parameter;
    };

    explicit Attachments (ParameterState& stateToFollow) : state (stateToFollow) {}

    // The window may close in the middle of a drag, and the host must still hear that the gesture has ended.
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

    // A button that is clicked on switches the others off. All may be off.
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

    // Like `attachExclusive`, but a click on a button that is on leaves it on.
    void attachRadioGroup (std::initializer_list<Switch> group)
    {
        attachExclusive (group);

        // Each button gets a JUCE radio group of its own: a shared one would act without a click too.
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
