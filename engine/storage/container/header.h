// The head of a container. The items' records follow it, and then the table of contents.
//
//   offset  bytes                                                          in types
//        0      8  signature                                               1 to 4
//        8      8  address of the table of contents                        1 to 4
//       16      4  its stored size                                         1 to 4
//       20      4  checksum of its stored bytes                            1 to 4
//       24      4  its plain size; it is compressed when the two differ    2 to 4
//       28      8  size of the whole image                                 3 and 4
//       36      4  number of items                                         3 and 4
//       40      4  checksum of bytes 0 to 39                               3 and 4
#pragma once

#include "engine/storage/container/byte_source.h"

namespace vorlan
{
enum class ContainerType
{
    type1 = 1,
    type2,
    type3,
    type4
};

struct ContainerHeader
{
    static constexpr std::size_t longestSize = 44;

    ContainerType type = ContainerType::type1;
    std::uint64_t tocAddress = 0;
    std::uint32_t tocStoredSize = 0, tocChecksum = 0, tocPlainSize = 0;
    std::uint64_t imageSize = 0;
    std::uint32_t itemCount = 0;

    bool hasPlainSize() const { return type >= ContainerType::type2; }
    bool hasTotals() const { return type >= ContainerType::type3; }
    std::size_t size() const { return hasTotals() ? longestSize : hasPlainSize() ? 28 : 24; }

    bool operator== (const ContainerHeader&) const = default;
};

// By the signature that the bytes begin with.
std::optional<ContainerType> containerTypeOf (std::string_view bytes);

// Nothing unless the table of contents lies within the image. Where the type doesn't state them, the plain
// size is the stored one and the image is the whole source.
std::optional<ContainerHeader> readHeader (ByteSource& source);

EngineBytes headerBytes (const ContainerHeader& header);
} // namespace vorlan
