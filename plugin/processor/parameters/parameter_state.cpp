// The parameters and the tree that host projects and presets store them in.
#include "plugin/processor/parameters/parameter_state.h"

#include "plugin/processor/parameters/parameter_layout.h"

#include <cmath>

namespace orvanthelium
{
ParameterState::ParameterState (juce::AudioProcessor& owner)
    : AudioProcessorValueTreeState (owner, nullptr, "Parameters", createParameterLayout())
{
    state.setProperty (presetNameKey, "", nullptr);
    state.setProperty ("version", "1.0.0", nullptr); // of the stored form: it doesn't follow the product's
}

void ParameterState::restore (juce::ValueTree stored)
{
    const juce::Identifier valueKey ("value");
    for (auto parameter : stored)
        if (! std::isfinite (float (parameter[valueKey])))
            parameter.removeProperty (valueKey, nullptr);

    replaceState (stored);
    roundSwitches();
}

// A bool parameter keeps the exact number that a host gave it, such as 0.7. `replaceState` leaves that number
// alone when it already counts as the stored on or off.
void ParameterState::roundSwitches()
{
    for (auto* parameter : processor.getParameters())
        if (const float value = parameter->getValue(); parameter->isBoolean() && value != 0 && value != 1)
            parameter->setValueNotifyingHost (std::round (value));
}
} // namespace orvanthelium
