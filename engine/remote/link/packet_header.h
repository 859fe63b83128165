// What stands in front of each packet on a pipe and in a datagram.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <cstring>
#include <span>

namespace vorlan
{
static_assert (std::endian::native == std::endian::little, "Headers travel as they lie in memory.");

// Of a packet that we send. A peer's may hold as much in payload alone.
inline constexpr std::size_t kLargestPacket = 8192;

struct PacketHeader
{
    std::array<char, 4> tag { 'V', 'O', 'S', 'V' }; // nobody looks at it
    std::uint32_t length = 0;                       // of the whole packet
};

// A Header is a PacketHeader and the transport's own fields.
template <typename Header>
constexpr bool hasSoundLength (const Header& header)
{
    return header.common.length >= sizeof (Header)
           && header.common.length <= sizeof (Header) + kLargestPacket;
}

template <typename Header>
std::span<const char> assemblePacket (std::span<char, kLargestPacket> room, Header header,
                                      std::span<const char> payload)
{
    header.common.length = std::uint32_t (sizeof header + payload.size());
    std::memcpy (room.data(), &header, sizeof header);
    std::ranges::copy (payload, room.begin() + sizeof header);
    return room.first (header.common.length);
}

// Calls send (fragment, isLast) until one fails. An empty block is one empty fragment.
template <typename Header, typename Send>
bool sendInFragments (std::span<const char> block, Send&& send)
{
    constexpr auto kLargestFragment = kLargestPacket - sizeof (Header);

    for (; block.size() > kLargestFragment; block = block.subspan (kLargestFragment))
        if (! send (block.first (kLargestFragment), false))
            return false;
    return send (block, true);
}
} // namespace vorlan
