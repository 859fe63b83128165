// Puts a container together in memory.
#include "engine/storage/container/image_builder.h"

#include "engine/storage/container/encoding.h"

namespace vorlan
{
namespace
{
// A generous guess at an item's checksum and its part of the table of contents.
constexpr std::size_t kOverheadPerItem = 256;
} // namespace

ImageBuilder::ImageBuilder (ContainerType type, std::size_t itemCount, std::uint64_t itemBytes)
    : header { .type = type }
{
    image.reserve (header.size() + roomToCompress (itemBytes) + itemCount * kOverheadPerItem);
    image.resize (header.size());
}

void ImageBuilder::add (const CoreString& name, std::string_view data)
{
    table.push_back ({ name, appendRecord (image, data) });
}

void ImageBuilder::add (const CoreString& name, const Record& record)
{
    table.push_back ({ name, appendRecord (image, record) });
}

std::optional<EngineBytes> ImageBuilder::finish() &&
{
    const auto text = tableOfContentsText (table);
    if (! text)
        return {};

    header.tocAddress = image.size();
    if (header.hasPlainSize())
        appendShorterForm (image, *text);
    else
        image.append (text->view());

    const auto stored = std::string_view (image).substr (header.tocAddress);
    header.tocStoredSize = std::uint32_t (stored.size());
    header.tocChecksum = checksumOf (stored);
    header.tocPlainSize = std::uint32_t (text->view().size());
    header.imageSize = image.size();
    header.itemCount = std::uint32_t (table.size());

    image.replace (0, header.size(), headerBytes (header));
    return std::move (image);
}
} // namespace vorlan
