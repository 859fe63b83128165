// The parameters that the host sees: their order, ranges, defaults and texts, and how a typed value is read.
#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

#include <optional>

namespace orvanthelium
{
juce::AudioProcessorValueTreeState::ParameterLayout createParameterLayout();

// Reads what people type, in the window and in a host's own list of parameters: with a comma or a point, with
// a unit or without, and with a "k" for thousands. None if the text doesn't begin with a finite number.
std::optional<double> typedNumber (const juce::String& text);

// Both ignore the maximum length.
juce::String balanceValueText (float decibels, int maximumLength);
juce::String correlationTargetValueText (float target, int maximumLength);
} // namespace orvanthelium
