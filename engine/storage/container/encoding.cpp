// The checksum and the compression of containers.
#include "engine/storage/container/encoding.h"

#include "engine/runtime/numbers/checksums.h"

#include <snappy.h>

namespace vorlan
{
namespace
{
// The densest element of snappy's format makes 64 bytes out of 3.
constexpr std::uint64_t kGreatestExpansion = 32;
} // namespace

std::uint32_t checksumOf (std::string_view bytes)
{
    std::uint32_t checksum = 0;
    crc32Update (bytes.data(), std::ssize (bytes), checksum);
    return checksum;
}

std::string_view appendShorterForm (EngineBytes& bytes, std::string_view plain)
{
    const auto start = bytes.size();
    bytes.resize (start + roomToCompress (plain.size()));

    std::size_t size = 0;
    snappy::RawCompress (plain.data(), plain.size(), &bytes[start], &size);
    if (size >= plain.size())
        size = plain.copy (&bytes[start], plain.size());

    bytes.resize (start + size);
    return std::string_view (bytes).substr (start);
}

std::size_t roomToCompress (std::size_t plainSize)
{
    return snappy::MaxCompressedLength (plainSize);
}

std::optional<SharedBytes> uncompress (const CoreRef<CorePool>& pool, std::string_view stored,
                                       std::uint32_t plainSize)
{
    std::size_t claimedSize = 0;
    if (! snappy::GetUncompressedLength (stored.data(), stored.size(), &claimedSize)
        || claimedSize != plainSize || plainSize > kGreatestExpansion * stored.size())
        return {};

    return SharedBytes::make (pool, plainSize,
                              [stored] (char* block)
                              { return snappy::RawUncompress (stored.data(), stored.size(), block); });
}
} // namespace vorlan
