// Binds a button to a switch parameter, and switches its partners off when it goes on.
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

    // The buttons that go off when this one goes on by a click or by automation. A restore leaves them alone:
    // a stored state may hold several that are on, and must sound the same with the window open.
    std::vector<juce::Button*> partners;

private:
    enum class Cause
    {
        click,
        automation,
        restore
    };

    void parameterValueChanged (int, float) override;
    void parameterGestureChanged (int, bool) override {}
    void handleAsyncUpdate() override;
    void buttonClicked (juce::Button*) override;

    const ParameterState& state;
    juce::AudioProcessorParameter& parameter;
    juce::Button& button;

    std::atomic<Cause> causeOfLastChange { Cause::restore };
    Cause movingButton = Cause::click;
};
} // namespace orvanthelium
