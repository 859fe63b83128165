// Server mode: a Master effect object for each client that asks for one.
#pragma once

#include "engine/remote/server/listener_pair.h"

namespace vorlan
{
// Transport, port and ring are the configuration's. The folder ends with its separator. Throws when no engine
// opens on it; whether the server listens, its listeners tell.
CoreRef<ServerListenerPair> startEngineServer (std::string_view folder, std::string_view configurationName);
} // namespace vorlan
