// IPv4 addresses, and the names of hosts.
#include "platform/network/ip_address.h"

#include "platform/ascii.h"
#include "platform/network/native_sockets.h"

#include <algorithm>
#include <charconv>
#include <cstring>

namespace platform
{
namespace
{
constexpr std::uint32_t kLoopbackNetwork = 127;

std::string dotted (std::uint32_t host)
{
    in_addr address {};
    address.s_addr = htonl (host);
    char text[INET_ADDRSTRLEN] {};
    return inet_ntop (AF_INET, &address, text, sizeof text) != nullptr ? text : "";
}
} // namespace

std::optional<IpAddress> parseIpAddress (std::string_view host, std::int32_t port)
{
    host = trimAscii (host);
    const auto* next = host.data();
    const auto* const end = next + host.size();

    IpAddress address { .port = std::uint16_t (port) };
    for (int part = 0; part < 4; ++part)
    {
        if (part > 0 && (next == end || *next++ != '.'))
            return std::nullopt;

        std::uint8_t number = 0;
        const auto [stop, error] = std::from_chars (next, end, number);
        if (error != std::errc())
            return std::nullopt;

        address.host = address.host << 8 | number;
        next = stop;
    }
    return next == end && isPort (port) ? std::optional (address) : std::nullopt;
}

std::string lookUpHost (std::string_view name)
{
    const native::SocketLibrary library;

    // Without AI_ADDRCONFIG, which finds nothing on a machine that has only its loopback.
    addrinfo wanted {};
    wanted.ai_family = AF_INET;
    wanted.ai_socktype = SOCK_STREAM;

    addrinfo* found = nullptr;
    if (name.empty() || getaddrinfo (std::string (name).c_str(), nullptr, &wanted, &found) != 0)
        return {};

    sockaddr_in first {};
    std::memcpy (&first, found->ai_addr, sizeof first);
    freeaddrinfo (found);
    return dotted (ntohl (first.sin_addr.s_addr));
}

std::string lookUpOwnAddress()
{
    const native::SocketLibrary library;
    char name[256] {};
    gethostname (name, sizeof name - 1);
    return addressForOthers (lookUpHost (name), native::networkInterfaces());
}

std::string addressForOthers (std::string_view addressOfOwnName, std::span<const NetworkInterface> interfaces)
{
    constexpr int kAnyPort = 1;
    const auto own = parseIpAddress (addressOfOwnName, kAnyPort);
    const bool isReachable = own && own->host >> 24 != kLoopbackNetwork;

    const auto better =
        std::ranges::find_if (interfaces, [] (const auto& each) { return each.isUp && ! each.isLoopback; });
    return isReachable || better == interfaces.end() ? std::string (addressOfOwnName) : dotted (better->host);
}
} // namespace platform
