// A picture of a module's editor, as it stands on the screen.
#pragma once

#include "tools/host/hosting/hosted_module.h"

#include <optional>

namespace host
{
// Opens the editor of a prepared module for a few seconds, and plays the sound meanwhile if there is one.
void writeEditorPicture (HostedModule& module, const std::optional<juce::File>& sound,
                         const juce::File& file);
} // namespace host
