// A byte stream over UDP: numbered packets, each sent again until it is acknowledged.
//
// A client greets the listener with an empty packet. The listener acknowledges it and opens a socket for this
// client alone, from which it sends an empty packet in turn: whoever sends that is the client's peer.
#pragma once

#include "engine/remote/link/closable_slot.h"
#include "engine/remote/link/datagram_timing.h"
#include "engine/remote/link/link_carrier.h"
#include "engine/remote/link/packet_header.h"
#include "platform/network/datagram_socket.h"

#include <vector>

namespace vorlan
{
// It acknowledges only while it is in one of its calls, so a send needs a peer that is reading or sending.
class DatagramLink final : public LinkCarrier
{
public:
    // Null when the system gives no socket.
    static std::unique_ptr<DatagramLink> open (platform::DatagramReach reach, DatagramTiming timing);

    DatagramLink (std::unique_ptr<platform::DatagramSocket> socket, DatagramTiming timing);

    bool send (std::span<const char> bytes, const platform::Deadline& deadline) override;
    std::size_t receive (std::span<char> room, const platform::Deadline& deadline) override;

    // The peer is not told: its next send fails, and its reading gives up in the end.
    void close() noexcept override;

    bool connect (std::int32_t port, std::string_view host, const platform::Deadline& deadline) override;
    std::optional<std::int32_t> bind (std::int32_t port) override;
    bool listen (int) override { return true; }
    std::unique_ptr<LinkCarrier> accept (const platform::Deadline& deadline) override;

private:
    enum class Code : std::int32_t
    {
        handshake,
        fragment,
        acknowledgement,
        lastFragment
    };

    struct Header
    {
        PacketHeader common {};
        std::uint32_t sequence = 0;
        Code code = Code::handshake;
    };

    struct Packet
    {
        Header header;
        std::span<const char> payload; // until the next one is read
    };

    bool sendPacket (Code code, std::span<const char> payload, const platform::Deadline& deadline);
    bool awaitAcknowledgement (const platform::Deadline& deadline);
    void acknowledge (std::uint32_t number);

    std::optional<Packet> readPacket (const platform::Deadline& deadline);
    std::optional<Packet> cutPacket();
    bool awaitHandshake (const platform::Deadline& deadline);
    void takeHandshake (const Header& header);
    void take (const Packet& packet);

    const std::unique_ptr<platform::DatagramSocket> socket;
    const DatagramTiming timing;

    platform::IpAddress peer;
    bool knowsPeer = false;      // until then `peer` is only where a handshake goes
    std::uint32_t sequence = 0;  // of the packet that is being sent, or else the next
    std::uint32_t delivered = 0; // the peer's highest so far

    // Datagrams of one sender, back to back: a packet may span two, and one may hold several.
    std::array<char, 2 * kLargestPacket + sizeof (Header)> raw;
    std::size_t rawStart = 0, rawEnd = 0;
    platform::IpAddress sender;

    std::vector<char> inbox; // acknowledged and not yet read; it never grows beyond its first capacity
    std::array<char, kLargestPacket> outgoing;

    // A listener's link to the client whose handshake it is answering.
    ClosableSlot<DatagramLink> newcomer;
};
} // namespace vorlan
