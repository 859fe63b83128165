// An item as it lies in a container: the checksum of its stored bytes, then those bytes.
#pragma once

#include "engine/storage/container/byte_source.h"

namespace vorlan
{
// What the table of contents says about a record.
struct RecordLayout
{
    static constexpr std::uint64_t checksumSize = 4;

    std::uint64_t address = 0;
    std::uint32_t storedSize = 0, plainSize = 0;
    bool compressed = false;
    bool enciphered = false; // by another tool, in a way that we can neither read nor write

    std::uint64_t recordSize() const { return checksumSize + storedSize; }
};

// A record as it is stored: its checksum has not been compared yet.
struct Record
{
    RecordLayout layout;
    SharedBytes bytes;
};

std::optional<Record> readRecord (ByteSource& source, const RecordLayout& layout);

// The item's data; nothing when the record is damaged.
std::optional<SharedBytes> unpackRecord (const CoreRef<CorePool>& pool, const Record& record);

// Both append to the image and return where the record now lies.
RecordLayout appendRecord (EngineBytes& image, std::string_view data);
RecordLayout appendRecord (EngineBytes& image, const Record& record);
} // namespace vorlan
