// A UDP socket.
#pragma once

#include "platform/clock.h"
#include "platform/network/ip_address.h"

#include <memory>
#include <span>

namespace platform
{
enum class DatagramReach
{
    oneHost,
    broadcast // it may send to a broadcast address, and shares a given port with its like
};

// One thread at a time uses it, but any may close it.
class DatagramSocket
{
public:
    struct Received
    {
        std::size_t size; // what doesn't fit the room is lost
        IpAddress sender;
    };

    // Null when the system gives none.
    static std::unique_ptr<DatagramSocket> open (DatagramReach reach);
    virtual ~DatagramSocket() = default;

    // On every address of the machine; with 0 the system chooses the port.
    virtual bool bind (std::uint16_t port) = 0;
    virtual std::uint16_t port() = 0;

    // It never waits: a datagram for which the system has no room is lost like any other.
    virtual bool send (std::span<const char> bytes, IpAddress to) = 0;

    // Nothing when the time ran out, or when it was closed.
    virtual std::optional<Received> receive (std::span<char> room, const Deadline& deadline) = 0;

    // Ends a wait, and makes every later call fail. It neither waits nor allocates.
    virtual void close() noexcept = 0;
};
} // namespace platform
