// A server's connections to the other servers of its ring.
#include "engine/remote/hub/hub_peers.h"

#include "engine/remote/client/remote_engine.h"
#include "engine/runtime/engine_error.h"

namespace vorlan
{
namespace
{
template <typename Call>
bool answers (RemoteEngine& peer, Call&& call)
{
    try
    {
        call();
        return ! peer.isBroken();
    }
    catch (const CoreAnsx&)
    {
        return false;
    }
}
} // namespace

bool HubPeers::touchPeer (std::string_view name, std::string_view address, std::int32_t port)
{
    Client client;
    {
        const CoreLock::Hold held (lock);
        if (const auto known = peers.find (name); known != peers.end())
        {
            client = known->second;
            if (! client.isSet())
            {
                peers.erase (known);
                return false;
            }
        }
    }

    if (! client.isSet())
        return connect (name, address, port);

    const bool alive = answers (*client, [&] { client->getbi (IntId::serverLoad); });
    if (! alive)
        loseClient (name, client);
    return alive;
}

bool HubPeers::connect (std::string_view name, std::string_view address, std::int32_t port)
{
    const auto client = Client::make();
    if (! client->connect (address, port)
        || ! answers (*client, [&] { client->setbi (IntId::registerClient, 0); }))
        return false;

    const CoreLock::Hold held (lock);
    peers.try_emplace (std::string (name), client);
    return true;
}

void HubPeers::loseClient (std::string_view name, const Client& client)
{
    const CoreLock::Hold held (lock);
    if (const auto known = peers.find (name); known != peers.end() && known->second == client)
        known->second.reset();
}

void HubPeers::removePeer (std::string_view name)
{
    Clients::node_type removed;
    {
        const CoreLock::Hold held (lock);
        removed = peers.extract (std::string (name));
    }

    if (removed && removed.mapped().isSet())
        removed.mapped()->abandonWaits();
}

void HubPeers::removeAll()
{
    Clients removed;
    {
        const CoreLock::Hold held (lock);
        removed.swap (peers);
    }

    for (const auto& [name, client] : removed)
        if (client.isSet())
            client->abandonWaits();
}

void HubPeers::broadcastToPeers (const CoreString& ringDocument)
{
    Clients addressed;
    {
        const CoreLock::Hold held (lock);
        addressed = peers;
    }

    for (const auto& peer : addressed)
        if (const auto& client = peer.second;
            client.isSet() && ! answers (*client, [&] { client->setbs (TextId::serverRing, ringDocument); }))
            loseClient (peer.first, client);
}

std::int32_t HubPeers::count() const
{
    const CoreLock::Hold held (lock);
    return std::int32_t (peers.size());
}
} // namespace vorlan
