// Binds the controls of one panel to their parameters.
#pragma once

#include "plugin/editor/controls/rotary_slider.h"

#include <list>
#include <vector>

namespace orvanthelium
{
// It must die before the controls do: declare it after them. A control that moves because its parameter has
// changed tells its listeners at once, just as if it had been clicked.
class Attachments
{
public:
    using State = juce::AudioProcessorValueTreeState;

    explicit Attachments (State& stateToFollow) : state (stateToFollow) {}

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
        button.setClickingTogglesState (true);
        button.setTitle (parameterId (parameter)); // for screen readers: the caption is only a picture
        buttons.emplace_back (state, parameterId (parameter), button);
    }

private:
    State& state;
    std::vector<const RotarySliderWithLabels*> attachedSliders;
    std::list<State::SliderAttachment> sliders;
    std::list<State::ButtonAttachment> buttons;
};
} // namespace orvanthelium
