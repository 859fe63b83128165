// Bytes at any address of a file or of a block in memory.
#include "engine/storage/container/byte_source.h"

#include "engine/runtime/text/runtime_texts.h"

namespace vorlan
{
ByteSource::ByteSource (CoreRef<CorePool> poolToUse, std::string_view path) : pool (std::move (poolToUse))
{
    if (path != texts::none)
        file = OpenFile (path, texts::readMode);

    if (const auto fileSize = file.size(); fileSize >= 0)
        length = std::uint64_t (fileSize);
    else
        file.close();
}

std::optional<SharedBytes> ByteSource::read (std::uint64_t address, std::uint64_t count)
{
    if (! liesWithin (address, count, length) || count > INT32_MAX)
        return {};
    if (memory)
        return memory->part (address, count);
    if (! file.seek (std::int64_t (address)))
        return {};

    const auto wanted = std::int64_t (count);
    return SharedBytes::make (pool, count, [&] (char* block) { return file.read (block, wanted) == wanted; });
}
} // namespace vorlan
