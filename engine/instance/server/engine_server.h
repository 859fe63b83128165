// Server mode: a Master effect object for each client that asks for one.
#pragma once

#include "engine/remote/server/listener_pair.h"

namespace vorlan
{
// Transport, port and ring come from the configuration. The folder ends with its separator. Throws when no
// engine opens on it, but not when a port can't be had: that shows in the status of the listeners.
CoreRef<ServerListenerPair> startEngineServer (std::string_view folder, std::string_view configurationName);
} // namespace vorlan
