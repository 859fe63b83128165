// The parameters' values of this moment, as the window and the band display read them.
#pragma once

#include "plugin/processor/parameters/parameter_ids.h"

#include <juce_audio_processors/juce_audio_processors.h>

namespace orvanthelium
{
class ParameterValues
{
public:
    explicit ParameterValues (const juce::AudioProcessorValueTreeState& stateToRead) : state (stateToRead) {}

    float valueOf (ParameterIndex index) const { return *state.getRawParameterValue (parameterId (index)); }
    bool isOn (ParameterIndex index) const { return valueOf (index) >= 0.5f; }

    // From 1 to 4.
    int bandCount() const { return juce::roundToInt (valueOf (ParameterIndex::bands)) + 1; }

private:
    const juce::AudioProcessorValueTreeState& state;
};
} // namespace orvanthelium
