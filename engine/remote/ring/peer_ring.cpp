// A server's place in its ring.
#include "engine/remote/ring/peer_ring.h"

#include "engine/runtime/numbers/day_numbers.h"
#include "engine/runtime/numbers/random_numbers.h"
#include "engine/runtime/text/text_editing.h"

#include <array>
#include <cstdio>

namespace vorlan
{
namespace
{
RingNode ownNodeOf (const RingSettings& settings, std::int32_t serverPort)
{
    return { .name = settings.name,
             .suffix = settings.suffix,
             .address = settings.ownAddress,
             .port = serverPort,
             .payload = std::string (settings.ownAddress) + ':' + std::to_string (serverPort) };
}

std::unique_ptr<platform::DatagramSocket> listenForAnnouncements (const RingSettings& settings)
{
    if (settings.replication < 0 || ! platform::isPort (settings.discoveryPort))
        return nullptr;

    auto socket = platform::DatagramSocket::open (platform::DatagramReach::broadcast);
    return socket != nullptr && socket->bind (std::uint16_t (settings.discoveryPort)) ? std::move (socket)
                                                                                      : nullptr;
}

// The day, the clock and a random number. Two servers on one machine notice their clash in the same
// millisecond, so the port goes into the seed.
CoreString freshSuffix (std::int32_t serverPort)
{
    const auto milliseconds = std::uint32_t (platform::millisecondClock());
    RandomGenerator random (milliseconds + std::uint32_t (serverPort));

    return padLeft (intToText (std::int32_t (todayAsDayNumber())), 6, '0')
        .append (padLeft (std::to_string (milliseconds), 10, '0'))
        .append (intToText (random.next() % 16384));
}
} // namespace

CoreDrng::CoreDrng (InstanceHub& serverHub, std::int32_t serverPort, const RingSettings& settings)
    : hub (serverHub), replication (settings.replication),
      table (ownNodeOf (settings, serverPort)), configuredNext { settings.nextAddress, settings.nextPort },
      socket (listenForAnnouncements (settings)), visitor (hub.peers())
{
    if (socket != nullptr && settings.periodMilliseconds > 0)
    {
        const auto host = substituteAddressParts (settings.discoveryAddress, settings.ownAddress);
        discovery.emplace (*this, table.ownNode(), platform::parseIpAddress (host, settings.discoveryPort),
                           settings.periodMilliseconds);
    }

    hub.installDrnvPart (this);
    if (socket == nullptr)
        return;

    visitor.start();
    start();
    if (discovery)
        discovery->start();
}

CoreDrng::~CoreDrng()
{
    hub.installDrnvPart (nullptr);

    requestStop();
    if (socket != nullptr)
        socket->close();
    stopAndJoin();

    visitor.requestStop();
    if (discovery)
        discovery->requestStop();

    // Once to end their waits, and once more for a peer that was just being connected.
    hub.peers().removeAll();
    discovery.reset();
    visitor.stopAndJoin();
    hub.peers().removeAll();
}

void CoreDrng::run()
{
    constexpr int kPauseAfterErrorMilliseconds = 10;
    std::array<char, kLargestAnnouncement> bytes;

    while (! isStopRequested())
        if (const auto datagram = socket->receive (bytes, platform::Deadline (platform::kWaitForever)))
        {
            if (const auto node = decodeAnnouncement ({ bytes.data(), datagram->size }))
                acceptNode (*node);
        }
        else if (! isStopRequested())
            platform::sleepMilliseconds (kPauseAfterErrorMilliseconds);
}

void CoreDrng::acceptNode (const RingNode& node)
{
    const CoreLock::Hold held (ringLock);

    if (discovery && table.collidesWith (node))
    {
        for (const auto& key : table.changeOwnSuffix (freshSuffix (table.ownNode().port)))
            visitor.noteGone (key);
        discovery->buildAnnouncement (table.ownNode());
    }

    for (const auto& key : table.accept (node, platform::millisecondClock()))
        visitor.noteGone (key);
    if (! table.isOwn (node) && table.contains (node))
        visitor.noteHeard (node);
}

CoreString CoreDrng::describeRing (bool ownOnly)
{
    const CoreLock::Hold held (ringLock);
    return writeRingDocument (table.nodes (ownOnly));
}

bool CoreDrng::mergeRing (std::string_view document)
{
    for (const auto& node : readRingDocument (document))
        acceptNode (node);
    return true;
}

bool CoreDrng::announce()
{
    hub.peers().broadcastToPeers (describeRing (false));
    return true;
}

NextServer CoreDrng::nextServer()
{
    const CoreLock::Hold held (ringLock);
    if (configuredNext.port < 0)
        if (const auto replicas = table.replicas (replication); replicas.size() >= 2)
            return { replicas[1].address, replicas[1].port };
    return configuredNext;
}

void CoreDrng::setNextServerPort (std::int32_t port)
{
    const CoreLock::Hold held (ringLock);
    configuredNext.port = port;
}

void CoreDrng::setNextServerAddress (std::string_view address)
{
    const CoreLock::Hold held (ringLock);
    configuredNext.address = address;
}

void CoreDrng::dumpRing()
{
    const CoreLock::Hold held (ringLock);
    std::fputs (table.listing (replication).c_str(), stdout);
}
} // namespace vorlan
