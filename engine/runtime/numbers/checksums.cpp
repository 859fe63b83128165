// The containers' checksum, sixteen bytes at a step by table look-ups (slicing-by-16).
#include "engine/runtime/numbers/checksums.h"

#include <array>
#include <bit>
#include <cstring>

namespace vorlan
{
namespace
{
constexpr int kBytesPerStep = 16;

// The checksum's definition, bit by bit. It is linear under XOR, so each byte has a table of what it
// contributes.
constexpr std::uint32_t shiftedByBytes (std::uint32_t bits, int bytes)
{
    for (int shift = 0; shift < 8 * bytes; ++shift)
        bits = std::uint32_t (std::int32_t (bits) >> 1) ^ ((bits & 1) != 0 ? 0xedb88320 : 0);
    return bits;
}

// [n][byte]: what a byte leaves in the register when n more follow it.
constexpr auto kShares = []
{
    std::array<std::array<std::uint32_t, 256>, kBytesPerStep> shares {};
    for (int following = 0; following < kBytesPerStep; ++following)
        for (std::uint32_t byte = 0; byte < 256; ++byte)
            shares[following][byte] = shiftedByBytes (following == 0 ? byte : shares[following - 1][byte], 1);
    return shares;
}();

// The register is XORed into the next four bytes of data, as in any CRC. But it shifts arithmetically, so a
// set top bit also drags ones in behind it. This is what they contribute.
constexpr auto kShareOfSign = shiftedByBytes (0xffffff00, kBytesPerStep - 3);

std::uint32_t wordAt (const std::uint8_t* bytes)
{
    static_assert (std::endian::native == std::endian::little);
    std::uint32_t word;
    std::memcpy (&word, bytes, sizeof (word));
    return word;
}

std::uint32_t shareOfWord (std::uint32_t word, int following)
{
    return kShares[following + 3][word & 255] ^ kShares[following + 2][word >> 8 & 255]
           ^ kShares[following + 1][word >> 16 & 255] ^ kShares[following][word >> 24];
}
} // namespace

void crc32Update (const void* data, std::int64_t count, std::uint32_t& checksum)
{
    const auto* bytes = static_cast<const std::uint8_t*> (data);
    auto bits = ~checksum;
    for (; count >= kBytesPerStep; count -= kBytesPerStep, bytes += kBytesPerStep)
    {
        const auto sign = std::uint32_t (std::int32_t (bits) >> 31);
        bits = shareOfWord (wordAt (bytes + 12), 0) ^ shareOfWord (wordAt (bytes + 8), 4)
               ^ shareOfWord (wordAt (bytes + 4), 8) ^ (sign & kShareOfSign)
               ^ shareOfWord (wordAt (bytes) ^ bits, 12);
    }
    for (; count > 0; --count, ++bytes)
        bits = std::uint32_t (std::int32_t (bits) >> 8) ^ kShares[0][(bits ^ *bytes) & 255];
    checksum = ~bits;
}
} // namespace vorlan
