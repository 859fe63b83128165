// The thread that makes a server known to its ring.
#include "engine/remote/ring/discovery.h"

#include "engine/documents/keywords/constant_texts.h"
#include "engine/runtime/text/text_editing.h"
#include "engine/runtime/text/text_splitting.h"
#include "platform/network/datagram_socket.h"

namespace vorlan
{
CoreDdsc::CoreDdsc (CoreDrnv& ownRing, const RingNode& ownNode, std::optional<platform::IpAddress> sendTo,
                    int period)
    : ring (ownRing), target (sendTo), periodMilliseconds (period),
      announcement (encodeAnnouncement (ownNode))
{
}

CoreDdsc::~CoreDdsc()
{
    requestStop();
    stopAndJoin();
}

void CoreDdsc::buildAnnouncement (const RingNode& ownNode)
{
    auto encoded = encodeAnnouncement (ownNode);
    const CoreLock::Hold held (lock);
    announcement = std::move (encoded);
}

void CoreDdsc::requestStop()
{
    CoreTthh::requestStop();
    stopped.signal();
}

void CoreDdsc::run()
{
    // The first one goes out whatever has been heard by then: from it the ring learns its own node.
    for (bool isFirst = true; ! isStopRequested(); isFirst = false)
    {
        const auto peers = ring.peerCount();
        if (peers <= 1 || isFirst)
            sendAnnouncement();
        if (peers > 0)
            ring.announce();
        stopped.wait (periodMilliseconds);
    }
}

// What fails now is tried again in a period, with a new socket: the network may have changed.
void CoreDdsc::sendAnnouncement()
{
    const auto socket = platform::DatagramSocket::open (platform::DatagramReach::broadcast);
    const CoreLock::Hold held (lock);
    if (socket != nullptr && target && announcement)
        socket->send (*announcement, *target);
}

CoreString substituteAddressParts (std::string_view pattern, std::string_view ownAddress)
{
    CoreNodeList<CoreString> parts;
    split (ownAddress, texts::dot, parts);

    CoreString address = pattern;
    for (int i = 0; i < parts.size(); ++i)
        address = replaceAll (address, '$' + std::to_string (i + 1), *parts.at (i));
    return address;
}
} // namespace vorlan
