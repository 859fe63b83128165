// The hash of a text and the checksum of library containers. Stored files depend on both.
#pragma once

#include <cstdint>
#include <string_view>

namespace vorlan
{
// Bernstein's djb2, over every byte.
constexpr std::uint32_t hash (std::string_view bytes)
{
    std::uint32_t result = 5381;
    for (const unsigned char byte : bytes)
        result = result * 33 + byte;
    return result;
}

// Carries a checksum, which starts at 0, over further bytes. It has the polynomial of the published CRC-32
// but not its values, because its register shifts arithmetically.
void crc32Update (const void* data, std::int64_t count, std::uint32_t& checksum);
} // namespace vorlan
