// A whole engine server: its hub, its one or two listeners, and its place in a ring.
#include "engine/remote/server/listener_pair.h"

#include "engine/remote/ring/peer_ring.h"

namespace vorlan
{
ServerListenerPair::ServerListenerPair (ServerSettings given, InstanceMaker& maker)
    : context (std::move (given), maker), primary (context.settings.transport, context)
{
    const auto& settings = context.settings;
    const bool onTcp = settings.transport == LinkTransport::tcp;
    if (onTcp && settings.secondListener)
        second.emplace (LinkTransport::namedPipe, context);

    if (onTcp && primary.status().isListening && settings.ring.discoveryPort >= 1)
        ring = std::make_unique<CoreDrng> (context.hub, primary.status().port, settings.ring);

    primary.start();
    if (second)
        second->start();
}

ServerListenerPair::~ServerListenerPair() = default;

std::vector<ListenerStatus> ServerListenerPair::listeners() const
{
    std::vector all { primary.status() };
    if (second)
        all.push_back (second->status());
    return all;
}
} // namespace vorlan
