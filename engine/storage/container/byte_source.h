// Bytes at any address of a file or of a block in memory.
#pragma once

#include "engine/runtime/files/open_file.h"
#include "engine/storage/shared_bytes.h"

namespace vorlan
{
// Whether that many bytes at that address lie within a whole of that size. No sum here can overflow.
constexpr bool liesWithin (std::uint64_t address, std::uint64_t count, std::uint64_t size)
{
    return address <= size && count <= size - address;
}

// The file is open while this lives. One that cannot be opened has the size 0, and gives nothing.
class ByteSource
{
public:
    ByteSource (CoreRef<CorePool> pool, std::string_view path);
    explicit ByteSource (SharedBytes bytes) : memory (std::move (bytes)), length (memory->view().size()) {}

    std::uint64_t size() const { return length; }

    // All the bytes or nothing. A range that lies outside is refused before memory is allocated.
    std::optional<SharedBytes> read (std::uint64_t address, std::uint64_t count);
    std::optional<SharedBytes> readAll() { return read (0, length); }

private:
    CoreRef<CorePool> pool;
    OpenFile file;
    std::optional<SharedBytes> memory;
    std::uint64_t length = 0;
};
} // namespace vorlan
