// A whole engine server: its hub, its one or two listeners, and its place in a ring.
#pragma once

#include "engine/remote/server/listener.h"

namespace vorlan
{
class CoreDrng;

// There is no login: whoever reaches the port is served. Destroying it ends all sessions and their engines.
class ServerListenerPair
{
public:
    // Clients can connect when it returns. The maker outlives it.
    ServerListenerPair (ServerSettings settings, InstanceMaker& maker);
    ~ServerListenerPair();

    // The primary one first.
    std::vector<ListenerStatus> listeners() const;

    InstanceHub& hub() { return context.hub; }

private:
    ServerContext context;
    std::unique_ptr<CoreDrng> ring;
    CoreDtsv primary;
    std::optional<CoreDtsv> second;
};
} // namespace vorlan
