// The host's standard output, kept clear of the module's: the engine prints a line for each of its reports.
#pragma once

#include <juce_core/juce_core.h>

namespace host
{
// From here on only print() reaches the standard output.
void reserveStandardOutput();

void print (const juce::String& text);
} // namespace host
