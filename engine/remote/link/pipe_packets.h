// The packets in which a link's bytes travel through a pipe.
#pragma once

#include "engine/remote/link/link_carrier.h"
#include "engine/remote/link/packet_header.h"
#include "platform/network/stream.h"

namespace vorlan
{
// A client's first and only packet to a server's pipe: the name of its own.
using PipeHello = std::array<char, 64>;

// A packet of an impossible length ends the stream, since nothing says where the next packet begins.
class PipePackets final : public LinkCarrier
{
public:
    explicit PipePackets (std::unique_ptr<platform::Stream> opened) : pipe (std::move (opened)) {}

    bool send (std::span<const char> bytes, const platform::Deadline& deadline) override;
    void close() noexcept override { pipe->close(); }

    // After a time-out the next call goes on within the same packet.
    std::size_t receive (std::span<char> room, const platform::Deadline& deadline) override;

    bool openPipe (const std::string& name, const platform::Deadline& deadline);
    bool sendHello (std::string_view pipeName, const platform::Deadline& deadline);

private:
    enum class Code : std::int32_t
    {
        hello = 10,
        fragment,
        lastFragment
    };

    struct Header
    {
        PacketHeader common {};
        Code code = Code::hello;
    };

    bool sendPacket (Code code, std::span<const char> payload, const platform::Deadline& deadline);
    std::size_t unpack (std::span<char> room);

    const std::unique_ptr<platform::Stream> pipe;
    std::array<char, kLargestPacket> outgoing;
    std::array<char, kLargestPacket + sizeof (Header)> raw;
    std::size_t rawStart = 0, rawEnd = 0;
    std::size_t payloadLeft = 0; // of the packet whose header has been read
    bool isOutOfStep = false;
};
} // namespace vorlan
