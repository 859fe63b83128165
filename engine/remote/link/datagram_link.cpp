// A byte stream over UDP.
#include "engine/remote/link/datagram_link.h"

#include <utility>

namespace vorlan
{
namespace
{
// A packet that no longer fits in is not acknowledged, so the peer sends it again.
constexpr std::size_t kInboxBytes = 8 * kLargestPacket;

// Serial number arithmetic: it also holds when the counter has wrapped.
bool isAfter (std::uint32_t number, std::uint32_t other)
{
    return std::int32_t (number - other) > 0;
}
} // namespace

std::unique_ptr<DatagramLink> DatagramLink::open (platform::DatagramReach reach, DatagramTiming timing)
{
    auto socket = platform::DatagramSocket::open (reach);
    return socket != nullptr ? std::make_unique<DatagramLink> (std::move (socket), timing) : nullptr;
}

DatagramLink::DatagramLink (std::unique_ptr<platform::DatagramSocket> opened, DatagramTiming waits)
    : socket (std::move (opened)), timing (waits)
{
    inbox.reserve (kInboxBytes);
}

bool DatagramLink::send (std::span<const char> bytes, const platform::Deadline& deadline)
{
    const auto sendFragment = [&] (std::span<const char> fragment, bool isLast)
    { return sendPacket (isLast ? Code::lastFragment : Code::fragment, fragment, deadline); };

    return knowsPeer && sendInFragments<Header> (bytes, sendFragment);
}

std::size_t DatagramLink::receive (std::span<char> room, const platform::Deadline& deadline)
{
    while (inbox.empty())
    {
        const auto patience = earlierOf (deadline, DatagramTiming::kSilentRounds * timing.roundMilliseconds);
        const auto packet = knowsPeer ? readPacket (patience) : std::nullopt;
        if (packet)
            take (*packet);
        if (! packet || (inbox.empty() && deadline.millisecondsLeft() == 0))
            return 0;
    }

    const auto count = std::min (room.size(), inbox.size());
    std::copy_n (inbox.begin(), count, room.begin());
    inbox.erase (inbox.begin(), inbox.begin() + std::ptrdiff_t (count));
    return count;
}

void DatagramLink::close() noexcept
{
    socket->close();
    newcomer.close();
}

bool DatagramLink::connect (std::int32_t port, std::string_view host, const platform::Deadline& deadline)
{
    const auto listener = platform::parseIpAddress (host, port);
    if (knowsPeer || ! listener || (socket->port() == 0 && ! socket->bind (0)))
        return false;

    peer = *listener;
    if (! sendPacket (Code::handshake, {}, deadline))
        return false;

    if (! knowsPeer)
        knowsPeer = awaitHandshake (earlierOf (deadline, timing.roundMilliseconds));
    return knowsPeer;
}

std::optional<std::int32_t> DatagramLink::bind (std::int32_t port)
{
    if ((port == 0 || platform::isPort (port)) && socket->bind (std::uint16_t (port)))
        return socket->port();
    return std::nullopt;
}

std::unique_ptr<LinkCarrier> DatagramLink::accept (const platform::Deadline& deadline)
{
    if (knowsPeer || ! awaitHandshake (earlierOf (deadline, timing.roundMilliseconds)))
        return nullptr;

    auto* link = newcomer.replace (open (platform::DatagramReach::oneHost, timing));
    if (link == nullptr)
        return nullptr;

    link->peer = peer;
    link->delivered = delivered;
    link->knowsPeer = true;
    const bool answered = link->bind (0) && link->sendPacket (Code::handshake, {}, deadline);

    auto connected = newcomer.take();
    return answered ? std::move (connected) : nullptr;
}

bool DatagramLink::sendPacket (Code code, std::span<const char> payload, const platform::Deadline& deadline)
{
    for (int sends = 0; sends < DatagramTiming::kSendsOfAPacket; ++sends)
    {
        socket->send (assemblePacket (outgoing, Header { .sequence = sequence, .code = code }, payload),
                      peer);
        if (awaitAcknowledgement (earlierOf (deadline, timing.acknowledgementMilliseconds)))
        {
            ++sequence;
            return true;
        }

        if (deadline.millisecondsLeft() == 0)
            break;
    }
    return false;
}

// When the acknowledgement was lost, the peer may be sending its answer already, so that is taken here too.
bool DatagramLink::awaitAcknowledgement (const platform::Deadline& deadline)
{
    while (const auto packet = readPacket (deadline))
    {
        const auto& header = packet->header;
        if (header.code == Code::acknowledgement && header.sequence == sequence)
            return true;

        if (knowsPeer)
            take (*packet);
        else if (header.code == Code::handshake)
        {
            takeHandshake (header);
            knowsPeer = true;
            return true;
        }

        if (deadline.millisecondsLeft() == 0)
            break;
    }
    return false;
}

bool DatagramLink::awaitHandshake (const platform::Deadline& deadline)
{
    while (const auto packet = readPacket (deadline))
    {
        if (packet->header.code == Code::handshake)
        {
            takeHandshake (packet->header);
            return true;
        }

        if (deadline.millisecondsLeft() == 0)
            break;
    }
    return false;
}

void DatagramLink::takeHandshake (const Header& header)
{
    peer = sender;
    delivered = header.sequence;
    acknowledge (header.sequence);
}

// A packet comes twice when its acknowledgement was lost, so it gets another.
void DatagramLink::take (const Packet& packet)
{
    if (packet.header.code == Code::acknowledgement)
        return;

    if (isAfter (packet.header.sequence, delivered))
    {
        if (inbox.size() + packet.payload.size() > kInboxBytes)
            return;

        inbox.insert (inbox.end(), packet.payload.begin(), packet.payload.end());
        delivered = packet.header.sequence;
    }
    acknowledge (packet.header.sequence);
}

void DatagramLink::acknowledge (std::uint32_t number)
{
    socket->send (assemblePacket (outgoing, Header { .sequence = number, .code = Code::acknowledgement }, {}),
                  peer);
}

// Looks for a datagram at least once, even with an expired deadline. After that the deadline also ends a
// flood of datagrams.
std::optional<DatagramLink::Packet> DatagramLink::readPacket (const platform::Deadline& deadline)
{
    for (bool hasLooked = false;; hasLooked = true)
    {
        if (const auto packet = cutPacket())
            return packet;

        std::memmove (raw.data(), raw.data() + rawStart, rawEnd - rawStart);
        rawEnd -= std::exchange (rawStart, 0);

        const bool isLate = hasLooked && deadline.millisecondsLeft() == 0;
        const auto datagram =
            isLate ? std::nullopt : socket->receive ({ raw.data() + rawEnd, kLargestPacket }, deadline);
        if (! datagram)
        {
            rawEnd = 0; // drops a packet of which only a part has come
            return std::nullopt;
        }

        if (knowsPeer && datagram->sender != peer)
            continue;

        if (std::exchange (sender, datagram->sender) != datagram->sender)
            rawStart = rawEnd;
        rawEnd += datagram->size;
    }
}

std::optional<DatagramLink::Packet> DatagramLink::cutPacket()
{
    Header header;
    const std::span<const char> bytes (raw.data() + rawStart, rawEnd - rawStart);
    if (bytes.size() < sizeof header)
        return std::nullopt;

    std::memcpy (&header, bytes.data(), sizeof header);
    if (! hasSoundLength (header))
    {
        rawStart = rawEnd;
        return std::nullopt;
    }

    if (bytes.size() < header.common.length)
        return std::nullopt;

    rawStart += header.common.length;
    return Packet { header, bytes.first (header.common.length).subspan (sizeof header) };
}
} // namespace vorlan
