// Writes the settings that can be edited back into the configuration file.
#pragma once

#include "engine/processor/configuration/configuration.h"

namespace vorlan
{
// The present settings, in the form in which a save writes them.
std::vector<SetupEntry> setupEntries (const Configuration&, const MidiControllerMap&, double tempo);

// Writes the entries that have changed since they were read or saved, and those that the file lacks; all else
// stays as others may have written it meanwhile. Only a document that was read from its file is written, so
// that defaults never replace a damaged or a foreign one. False when nothing was written; a failure is
// logged. Under programLock.
bool saveSetup (Configuration&, const MidiControllerMap&, double tempo);
} // namespace vorlan
