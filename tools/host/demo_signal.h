// Something to master when no file is at hand.
#pragma once

#include <juce_core/juce_core.h>

namespace host
{
// Four bars of synthetic music: kick and bass in the middle, chords and hi-hats spread wide.
void writeDemoSignal (const juce::File& file);
} // namespace host
