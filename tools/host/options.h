// The host's command line.
#pragma once

#include <juce_core/juce_core.h>

#include <optional>
#include <vector>

namespace host
{
struct Setting
{
    juce::String id, value;
};

struct Options
{
    juce::File module;
    std::optional<juce::File> demo, input, output, stateToLoad, stateToSave, picture;
    std::vector<Setting> settings;
    int blockSize = 512;
    bool doublePrecision = false;
    bool listParameters = false;
};

extern const char* const usage;

// Throws a Failure that names the argument at fault.
Options parseOptions (const juce::StringArray& arguments);
} // namespace host
