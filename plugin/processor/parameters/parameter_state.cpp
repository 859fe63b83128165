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
    state.setProperty ("version", "1.0.0", nullptr);
}

void ParameterState::restore (juce::ValueTree stored)
{
    const juce::Identifier valueKey ("value");
    for (auto parameter : stored)
        if (! std::isfinite (float (parameter[valueKey])))
            parameter.removeProperty (valueKey, nullptr);

    ++restoresBegun;
    replaceState (stored);
    ++restoresEnded;
}
} // namespace orvanthelium
