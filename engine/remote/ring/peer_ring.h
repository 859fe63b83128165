// A server's place in the ring of all servers that share its discovery port.
//
// Each server announces itself in datagrams until it has found two others. It connects to every server that
// it hears of, and pushes all that it knows to them once a period, so everybody comes to know everybody.
// Sorted by key, the servers form the ring: each can send its clients on to the next.
#pragma once

#include "engine/remote/hub/instance_hub.h"
#include "engine/remote/ring/discovery.h"
#include "engine/remote/ring/peer_visitor.h"
#include "engine/remote/ring/ring_settings.h"
#include "engine/remote/ring/ring_table.h"
#include "platform/network/datagram_socket.h"

namespace vorlan
{
// For its life it is the hub's ring part; it is destroyed after the hub's sessions. Its own thread receives
// announcements. With a negative replication, or a discovery port that can't be had, it only keeps a table.
class CoreDrng final : public CoreDrnv, private CoreTthh
{
public:
    CoreDrng (InstanceHub& hub, std::int32_t serverPort, const RingSettings& settings);
    ~CoreDrng() override;

    // From any thread. It waits for no peer.
    void acceptNode (const RingNode& node);

    CoreString describeRing (bool ownOnly) override;
    bool mergeRing (std::string_view document) override;
    bool announce() override;
    std::int32_t peerCount() override { return hub.peers().count(); }
    NextServer nextServer() override;
    void setNextServerPort (std::int32_t port) override;
    void setNextServerAddress (std::string_view address) override;
    void dumpRing() override;

private:
    void run() override;

    InstanceHub& hub;
    const std::int32_t replication;

    CoreLock ringLock;
    RingTable table;
    NextServer configuredNext;

    const std::unique_ptr<platform::DatagramSocket> socket;
    PeerVisitor visitor;
    std::optional<CoreDdsc> discovery;
};
} // namespace vorlan
