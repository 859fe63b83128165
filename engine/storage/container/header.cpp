// The head of a container.
#include "engine/storage/container/header.h"

#include "engine/documents/keywords/constant_texts.h"
#include "engine/storage/container/encoding.h"

#include <algorithm>

namespace vorlan
{
namespace
{
std::optional<ContainerHeader> parseHeader (std::string_view bytes, std::uint64_t sourceSize)
{
    const auto type = containerTypeOf (bytes);
    if (! type)
        return {};

    ContainerHeader header { .type = *type };
    if (bytes.size() < header.size())
        return {};

    header.tocAddress = numberAt<std::uint64_t> (bytes, 8);
    header.tocStoredSize = numberAt<std::uint32_t> (bytes, 16);
    header.tocChecksum = numberAt<std::uint32_t> (bytes, 20);
    header.tocPlainSize = header.hasPlainSize() ? numberAt<std::uint32_t> (bytes, 24) : header.tocStoredSize;
    header.imageSize = sourceSize;
    if (! header.hasTotals())
        return header;

    header.imageSize = numberAt<std::uint64_t> (bytes, 28);
    header.itemCount = numberAt<std::uint32_t> (bytes, 36);
    if (numberAt<std::uint32_t> (bytes, 40) != checksumOf (bytes.substr (0, 40)))
        return {};
    return header;
}
} // namespace

std::optional<ContainerType> containerTypeOf (std::string_view bytes)
{
    for (std::size_t i = 0; i < texts::containerSignatures.size(); ++i)
        if (bytes.starts_with (texts::containerSignatures[i]))
            return ContainerType (i + 1);
    return {};
}

std::optional<ContainerHeader> readHeader (ByteSource& source)
{
    const auto bytes = source.read (0, std::min<std::uint64_t> (source.size(), ContainerHeader::longestSize));
    const auto header = bytes ? parseHeader (bytes->view(), source.size()) : std::nullopt;

    const bool isSound = header && header->imageSize <= source.size() && header->tocPlainSize <= INT32_MAX
                         && liesWithin (header->tocAddress, header->tocStoredSize, header->imageSize);
    return isSound ? header : std::nullopt;
}

EngineBytes headerBytes (const ContainerHeader& header)
{
    EngineBytes bytes (texts::containerSignatures.at (std::size_t (header.type) - 1));
    appendNumber (bytes, header.tocAddress);
    appendNumber (bytes, header.tocStoredSize);
    appendNumber (bytes, header.tocChecksum);
    if (header.hasPlainSize())
        appendNumber (bytes, header.tocPlainSize);
    if (header.hasTotals())
    {
        appendNumber (bytes, header.imageSize);
        appendNumber (bytes, header.itemCount);
        appendNumber (bytes, checksumOf (bytes));
    }
    return bytes;
}
} // namespace vorlan
