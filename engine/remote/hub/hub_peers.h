// A server's connections to the other servers of its ring.
#pragma once

#include "engine/runtime/containers/counted_handle.h"
#include "engine/runtime/text/engine_string.h"
#include "engine/runtime/threads/locks.h"

#include <map>

namespace vorlan
{
class RemoteEngine;

// Any thread may call it. No lock is held while a peer is waited for.
//
// A peer that fails loses its connection but stays on the list. The next touch takes it off, and the one
// after that connects anew.
class HubPeers
{
public:
    // Connects to a new name, and asks a known one for a sign of life. False when there is none.
    bool touchPeer (std::string_view name, std::string_view address, std::int32_t port);
    void removePeer (std::string_view name);

    // Also cuts off, within a second each, the calls that wait for them.
    void removeAll();

    // For each peer's mergeRing.
    void broadcastToPeers (const CoreString& ringDocument);

    std::int32_t count() const;

private:
    using Client = CoreRef<RemoteEngine>;
    using Clients = std::map<std::string, Client, std::less<>>;

    bool connect (std::string_view name, std::string_view address, std::int32_t port);
    void loseClient (std::string_view name, const Client& client);

    // Dropping a client says goodbye to its server, so the last handle never goes under the lock.
    mutable CoreLock lock;
    Clients peers;
};
} // namespace vorlan
