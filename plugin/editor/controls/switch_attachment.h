// Binds a button to a switch parameter, and switches its partners off when it is clicked on.
#pragma once

#include "plugin/processor/parameters/parameter_ids.h"
#include "plugin/processor/parameters/parameter_state.h"

#include <vector>

namespace orvanthelium
{
// The parameter may change on any thread; the button follows on the message thread.
class SwitchAttachment : private juce::AudioProcessorParameter::Listener,
                         private juce::Button::Listener,
                         private juce::AsyncUpdater
{
public:
    SwitchAttachment (ParameterState&, ParameterIndex, juce::Button&);
    ~SwitchAttachment() override;

    // The buttons that go off when this one is clicked on. Automation and restores leave them alone: both may
    // have several on, and must sound the same with the window open.
    std::vector<juce::Button*> partners;

private:
    void parameterValueChanged (int, float) override;
    void parameterGestureChanged (int, bool) override {}
    void handleAsyncUpdate() override;
    void buttonClicked (juce::Button*) override;

    juce::AudioProcessorParameter& parameter;
    juce::Button& button;
    bool followsParameter = false; // while the parameter moves the button
};
} // namespace orvanthelium
