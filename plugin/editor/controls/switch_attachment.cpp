// Binds a button to a switch parameter.
#include "plugin/editor/controls/switch_attachment.h"

namespace orvanthelium
{
SwitchAttachment::SwitchAttachment (ParameterState& parameters, ParameterIndex index, juce::Button& control)
    : parameter (*parameters.getParameter (parameterId (index))), button (control)
{
    button.setClickingTogglesState (true);
    button.setTitle (parameterId (index)); // for screen readers: the caption is only a picture

    parameter.addListener (this);
    handleAsyncUpdate();
    button.addListener (this);
}

SwitchAttachment::~SwitchAttachment()
{
    button.removeListener (this);
    parameter.removeListener (this);
    cancelPendingUpdate();
}

void SwitchAttachment::parameterValueChanged (int, float)
{
    if (! juce::MessageManager::existsAndIsCurrentThread())
        return triggerAsyncUpdate();

    cancelPendingUpdate();
    handleAsyncUpdate();
}

void SwitchAttachment::handleAsyncUpdate()
{
    const juce::ScopedValueSetter following (followsParameter, true);
    button.setToggleState (parameter.getValue() >= 0.5f, juce::sendNotificationSync);
}

void SwitchAttachment::buttonClicked (juce::Button*)
{
    if (followsParameter)
        return;

    const bool on = button.getToggleState();
    if (on)
        for (auto* partner : partners)
            partner->setToggleState (false, juce::sendNotification);

    const float value = on ? 1.0f : 0.0f;
    if (parameter.getValue() == value)
        return;

    parameter.beginChangeGesture();
    parameter.setValueNotifyingHost (value);
    parameter.endChangeGesture();
}
} // namespace orvanthelium
