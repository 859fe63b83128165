// The parameters and the tree that host projects and presets store them in.
#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

namespace orvanthelium
{
inline constexpr const char* presetNameKey = "presetName";

class ParameterState : public juce::AudioProcessorValueTreeState
{
public:
    explicit ParameterState (juce::AudioProcessor& owner);

    // Makes a stored tree the state. A value that is missing or not finite becomes the parameter's default.
    void restore (juce::ValueTree stored);

private:
    void roundSwitches();
};
} // namespace orvanthelium
