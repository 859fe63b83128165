// The factory presets, each as its departures from the parameters' defaults.
#pragma once

#include <juce_core/juce_core.h>

namespace orvanthelium
{
// Writes "Default", the factory presets and the file of their category.
juce::Result writeFactoryPresets (const juce::File& folder);
} // namespace orvanthelium
