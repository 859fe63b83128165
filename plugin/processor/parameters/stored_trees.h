// Reads the two stored forms of a state, whoever wrote them.
#pragma once

#include <juce_data_structures/juce_data_structures.h>

#include <string_view>

namespace orvanthelium
{
// JUCE's readers trust their input: they take a cut one for a smaller tree, and follow any count or depth.
// These give an invalid tree for anything but one whole tree of modest size. Its type is not looked at.

// The form of juce::ValueTree::writeToStream, as in a host's project.
juce::ValueTree readStreamedTree (std::string_view bytes);

// The XML of a preset.
juce::ValueTree readXmlTree (const juce::File& file);
} // namespace orvanthelium
