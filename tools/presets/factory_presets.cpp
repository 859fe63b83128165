// The factory presets, each as its departures from the parameters' defaults.
#include "tools/presets/factory_presets.h"

#include "plugin/processor/audio_processor.h"

#include <vector>

namespace orvanthelium
{
namespace
{
using enum ParameterIndex;

constexpr const char* category = "Factory presets";
constexpr float off = 0, on = 1;
constexpr float twoBands = 1, fourBands = 3; // indices of choices; three bands are the default

using Settings = std::vector<std::pair<ParameterIndex, float>>;

struct Preset
{
    const char* name;
    Settings settings;
};

// Starting points for mastering: small moves, and nothing that changes the mid, so that the mono sum stays as
// it is. With two or three bands the top one is Mid or MidHigh.
// clang-format off
const Preset presets[] {
    // A little more room, growing towards the top.
    { "Gentle Width",
      { { lowMidCrossoverFreq, 180 }, { midHighCrossoverFreq, 2500 },
        { widthMid, 108 }, { widthMidHigh, 118 } } },

    // Nothing but mid below 120 Hz.
    { "Mono Bass",
      { { bands, twoBands }, { lowMidCrossoverFreq, 120 }, { widthLow, 0 } } },

    // Opens cymbals and reverb, and leaves the voice where it is.
    { "Wide Top",
      { { bands, fourBands },
        { lowMidCrossoverFreq, 150 }, { midHighCrossoverFreq, 2000 }, { highCrossoverFreq, 7000 },
        { widthMidHigh, 115 }, { widthHigh, 145 } } },

    // Holds the side under the mid: firmly in the bass, smoothly above it.
    { "Side Control",
      { { lowMidCrossoverFreq, 200 }, { midHighCrossoverFreq, 3000 },
        { limitLow, on }, { correlationTargetLow, 75 },
        { limitMid, on }, { correlationTargetMid, 50 }, { modeSMid, off }, { modeCMid, on },
        { limitMidHigh, on }, { correlationTargetMidHigh, 35 },
        { modeSMidHigh, off }, { modeCMidHigh, on } } },

    // Sets a dry mix back a step, above a bass that stays dry.
    { "Depth",
      { { lowMidCrossoverFreq, 250 }, { midHighCrossoverFreq, 4000 },
        { depthMid, 22 }, { depthMidHigh, 14 } } },

    // Tight below and open above, without the crossovers' phase shift.
    { "Linear Phase Master",
      { { bands, fourBands }, { linearPhase, on },
        { lowMidCrossoverFreq, 140 }, { midHighCrossoverFreq, 900 }, { highCrossoverFreq, 6000 },
        { widthLow, 70 }, { widthMidHigh, 110 }, { widthHigh, 120 } } },

    // Makes a side out of the mid, for recordings that have hardly any.
    { "Mono To Stereo",
      { { lowMidCrossoverFreq, 220 }, { midHighCrossoverFreq, 3000 },
        { spreadMid, 17 }, { dryWetSpreadMid, 25 }, { spreadMidHigh, 9 }, { dryWetSpreadMidHigh, 35 } } },

    // What a cutting lathe asks for: no side in the bass, and no excess of it at the top.
    { "Vinyl Cut",
      { { bands, fourBands }, { linearPhase, on },
        { lowMidCrossoverFreq, 150 }, { midHighCrossoverFreq, 400 }, { highCrossoverFreq, 8000 },
        { widthLow, 0 }, { widthMid, 75 }, { widthHigh, 90 },
        { limitMid, on }, { correlationTargetMid, 70 }, { limitHigh, on }, { correlationTargetHigh, 60 } } },
};
// clang-format on

bool write (const juce::File& folder, const juce::String& name, const Settings& settings)
{
    OrvantheliumAudioProcessor processor ({ .moduleFolder = folder, .userPresetFolder = folder });
    for (const auto& [index, value] : settings)
    {
        auto& parameter = *processor.parameters.getParameter (parameterId (index));
        parameter.setValueNotifyingHost (parameter.convertTo0to1 (value));
    }
    return processor.presetManager.savePreset (name) == Services::PresetManager::SaveResult::saved;
}
} // namespace

juce::Result writeFactoryPresets (const juce::File& folder)
{
    bool written = write (folder, "Default", {});
    for (const auto& preset : presets)
        written = written && write (folder, juce::String (category) + " " + preset.name, preset.settings);

    const auto categoryFile = folder.getChildFile (juce::String (category) + "." + categoryExtension);
    if (written
        && categoryFile.replaceWithText ("The menu lists the presets whose names begin with this file's.\n"))
        return juce::Result::ok();

    return juce::Result::fail ("Cannot write the presets into " + folder.getFullPathName());
}
} // namespace orvanthelium
