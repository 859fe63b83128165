// An item as it lies in a container.
#include "engine/storage/container/records.h"

#include "engine/storage/container/encoding.h"

namespace vorlan
{
// Refuses an enciphered record before the source is touched. Otherwise checksum and stored bytes
// come in one read: address 24 with a stored size of 6 asks for 10 bytes from 24.
std::optional<Record> readRecord (ByteSource& source, const RecordLayout& layout)
{
    auto bytes = layout.enciphered ? std::nullopt : source.read (layout.address, layout.recordSize());
    if (! bytes)
        return {};
    return Record { layout, std::move (*bytes) };
}

std::optional<SharedBytes> unpackRecord (const CoreRef<CorePool>& pool, const Record& record)
{
    const auto stored = record.bytes.part (RecordLayout::checksumSize);
    if (numberAt<std::uint32_t> (record.bytes.view(), 0) != checksumOf (stored.view()))
        return {};
    return record.layout.compressed ? uncompress (pool, stored.view(), record.layout.plainSize) : stored;
}

RecordLayout appendRecord (EngineBytes& image, std::string_view data)
{
    const auto address = image.size();
    // The checksum's room is made first, because its value is known only once the stored form lies
    // behind it.
    image.resize (address + RecordLayout::checksumSize);

    const auto stored = appendShorterForm (image, data);
    const auto checksum = checksumOf (stored);
    // Indexed afresh, since appending may have moved the image's memory.
    std::memcpy (&image[address], &checksum, sizeof (checksum));
    // Only a difference in size marks compression: 40 bytes stored as 6 are compressed, 40 stored
    // as 40 are plain.
    return { .address = address,
             .storedSize = std::uint32_t (stored.size()),
             .plainSize = std::uint32_t (data.size()),
             .compressed = stored.size() != data.size() };
}

RecordLayout appendRecord (EngineBytes& image, const Record& record)
{
    // The bytes go over with their old checksum, neither compared nor unpacked, so only the
    // address changes.
    auto layout = record.layout;
    layout.address = image.size();
    image.append (record.bytes.view());
    return layout;
}
} // namespace vorlan
