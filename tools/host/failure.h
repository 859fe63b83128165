// What ends a run of the host: one line for the user, and exit code 1.
#pragma once

#include <juce_core/juce_core.h>

#include <stdexcept>

namespace host
{
struct Failure : std::runtime_error
{
    explicit Failure (const juce::String& line) : std::runtime_error (line.toStdString()) {}

    Failure (const juce::File& file, const juce::String& problem)
        : Failure (file.getFullPathName() + ": " + problem)
    {
    }
};
} // namespace host
