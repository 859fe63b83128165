// Parameter values as a user reads and types them. A host knows a parameter only by its texts.
#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

namespace host
{
// "Off, On" or "-12.0 to 12.0".
juce::String describeRange (const juce::AudioProcessorParameter& parameter);

// The normalised value that a text stands for. Throws a Failure when the parameter has no such value.
float parseValue (const juce::AudioProcessorParameter& parameter, const juce::String& text);
} // namespace host
