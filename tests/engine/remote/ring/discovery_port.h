// A discovery port for one test, and a socket that hears and speaks there.
#pragma once

#include "platform/network/datagram_socket.h"

#include <stdexcept>

namespace test
{
struct DiscoveryPort
{
    // It reaches every socket that shares the port, and never leaves the machine.
    static constexpr const char* kAddress = "127.255.255.255";

    DiscoveryPort()
    {
        // The system's choice for a socket is not shared. So one finds a free port, and the other binds that.
        if (const auto alone = platform::DatagramSocket::open (platform::DatagramReach::oneHost);
            alone->bind (0))
            number = alone->port();
        if (! socket->bind (number))
            throw std::runtime_error ("no discovery port");
    }

    void send (std::string_view bytes) { socket->send (bytes, *platform::parseIpAddress (kAddress, number)); }

    // Empty when none came.
    std::string receive (int milliseconds)
    {
        std::string room (2048, ' ');
        const auto datagram = socket->receive (room, platform::Deadline (milliseconds));
        return room.substr (0, datagram ? datagram->size : 0);
    }

    const std::unique_ptr<platform::DatagramSocket> socket =
        platform::DatagramSocket::open (platform::DatagramReach::broadcast);
    std::uint16_t number = 0;
};
} // namespace test
