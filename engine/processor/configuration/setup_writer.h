// Writes the settings that can be edited back into the configuration file.
#pragma once

#include "engine/processor/configuration/configuration.h"

namespace vorlan
{
// All other keys stay as they are. Only a document that was read from its file is written, so that defaults
// never replace a damaged or a foreign one. False when nothing was written; a failure is logged.
// Under programLock.
bool saveSetup (Configuration&, const MidiControllerMap&, double tempo);
} // namespace vorlan
