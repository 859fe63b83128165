// The containers' checksum as it is defined, bit by bit: the yardstick for the fast one.
#pragma once

#include <cstdint>
#include <string_view>

namespace test
{
inline std::uint32_t bitwiseChecksum (std::string_view bytes, std::uint32_t start = 0)
{
    auto bits = std::int32_t (~start);
    for (const unsigned char byte : bytes)
    {
        bits ^= byte;
        for (int shift = 0; shift < 8; ++shift)
            bits = (bits >> 1) ^ (-(bits & 1) & std::int32_t (0xedb88320));
    }
    return ~std::uint32_t (bits);
}
} // namespace test
