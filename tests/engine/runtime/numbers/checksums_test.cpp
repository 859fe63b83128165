// The hash and the checksum that stored files depend on.
#include "engine/runtime/numbers/checksums.h"

#include "tests/engine/runtime/numbers/bitwise_checksum.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace vorlan
{
namespace
{
using namespace std::string_view_literals;

// The result can be passed in again as the start, so a text may be summed in pieces.
std::uint32_t checksumOf (std::string_view bytes, std::uint32_t checksum = 0)
{
    crc32Update (bytes.data(), std::ssize (bytes), checksum);
    return checksum;
}

TEST (Checksum, hasTheValuesThatContainersStore)
{
    // These are not the values of the common CRC-32. The definition shifts a signed number right,
    // which copies its top bit down, so a library routine cannot stand in.
    EXPECT_EQ (checksumOf ("123456789"), 0xF273791B);
    EXPECT_EQ (checksumOf (std::string (32, '\0')), 0xF7477D51);
    EXPECT_EQ (checksumOf ("abc"), 0xEB4FAAC2);
    EXPECT_EQ (checksumOf ("c", checksumOf ("ab")), 0xEB4FAAC2);

    std::uint32_t checksum = 7;
    // A negative length reads nothing and leaves the checksum as it was.
    crc32Update (nullptr, -20, checksum);
    EXPECT_EQ (checksum, 7u);
}

TEST (Checksum, agreesWithItsDefinitionAtEveryLengthAlignmentAndStart)
{
    // The default seed makes a failure repeatable.
    std::mt19937 random;
    std::string noise (200, '\0');
    for (std::size_t length = 0; length < 150; ++length)
    {
        std::ranges::generate (noise, [&] { return char (random()); });
        // The offset is at most 16 and the length at most 149, which stays within the 200 bytes.
        const auto bytes = std::string_view (noise).substr (length % 17, length);
        const auto start = std::uint32_t (random());
        ASSERT_EQ (checksumOf (bytes, start), test::bitwiseChecksum (bytes, start)) << length;
    }
}

TEST (Hash, takesEveryByteAsUnsigned)
{
    EXPECT_EQ (hash (""), 5381u);
    // The hash starts at 5381 and multiplies by 33 before adding a byte. As a signed char the last
    // byte would add -1 instead of 255.
    EXPECT_EQ (hash ("\0\xff"sv), 5381u * 33 * 33 + 255);
    EXPECT_EQ (hash ("hello world"), 0x3551c8c1u);
}
} // namespace
} // namespace vorlan
