// The thread that makes a server known to its ring.
#pragma once

#include "engine/remote/hub/ring_part.h"
#include "engine/remote/ring/ring_node.h"
#include "engine/runtime/threads/worker_thread.h"
#include "platform/network/ip_address.h"

namespace vorlan
{
// Once a period it sends an announcement, unless it has several peers, and has the ring pushed to its peers.
// Any thread may call it.
class CoreDdsc final : public CoreTthh
{
public:
    // Without a target it only pushes.
    CoreDdsc (CoreDrnv& ring, const RingNode& ownNode, std::optional<platform::IpAddress> target,
              int periodMilliseconds);
    ~CoreDdsc() override;

    // A node whose texts are too long for a datagram is not announced.
    void buildAnnouncement (const RingNode& ownNode);

    void requestStop() override;

private:
    void run() override;
    void sendAnnouncement();

    CoreDrnv& ring;
    const std::optional<platform::IpAddress> target;
    const int periodMilliseconds;

    CoreLock lock;
    std::optional<std::string> announcement;
    SharedEvent stopped;
};

// "$1.$2.$3.255" becomes the broadcast address of the own subnet.
CoreString substituteAddressParts (std::string_view pattern, std::string_view ownAddress);
} // namespace vorlan
