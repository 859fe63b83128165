// IPv4 addresses, and the names of hosts.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace platform
{
struct IpAddress
{
    std::uint32_t host = 0; // 127.0.0.1 is 0x7f000001; a listener's 0 is every address of the machine
    std::uint16_t port = 0; // a listener's 0 leaves the choice to the system

    bool operator== (const IpAddress&) const = default;
};

constexpr bool isPort (std::int32_t number) noexcept
{
    return number >= 1 && number <= UINT16_MAX;
}

// Four dotted decimal numbers and a port. No name is looked up.
std::optional<IpAddress> parseIpAddress (std::string_view host, std::int32_t port);

// The host's first address, dotted; empty when it has none. It may wait for a name server.
std::string lookUpHost (std::string_view name);

// This machine's, as others can reach it.
std::string lookUpOwnAddress();

struct NetworkInterface
{
    std::uint32_t host = 0; // its IPv4 address
    bool isUp = false, isLoopback = false;
};

// A machine's own name may stand for a loopback address only. Then the first interface that is up and no
// loopback has a better one, if there is such an interface.
std::string addressForOthers (std::string_view addressOfOwnName,
                              std::span<const NetworkInterface> interfaces);
} // namespace platform
