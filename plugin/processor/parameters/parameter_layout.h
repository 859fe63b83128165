// The parameters that the host sees: their order, ranges, defaults and texts.
#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

namespace orvanthelium
{
juce::AudioProcessorValueTreeState::ParameterLayout createParameterLayout();

// Both ignore the maximum length.
juce::String balanceValueText (float decibels, int maximumLength);
juce::String correlationTargetValueText (float target, int maximumLength);
} // namespace orvanthelium
