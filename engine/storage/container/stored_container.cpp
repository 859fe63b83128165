// A container in a file or in memory.
#include "engine/storage/container/stored_container.h"

#include "engine/runtime/files/paths.h"

namespace vorlan
{
namespace
{
ByteSource sourceAt (const CoreRef<CorePool>& pool, const StoredContainer::Place& place)
{
    if (const auto* path = std::get_if<CoreString> (&place))
        return ByteSource (pool, *path);
    return ByteSource (std::get<SharedBytes> (place));
}
} // namespace

StoredContainer::StoredContainer (CoreRef<CorePool> poolToUse, Place where, const ContainerHeader& header)
    : pool (std::move (poolToUse)), place (std::move (where)), firstHeader (header)
{
}

std::optional<Record> StoredContainer::fetch (const TocEntry& entry)
{
    auto source = sourceAt (pool, place);
    // Header and record come from the same opened source, so the comparison below holds for the
    // bytes that are then read.
    const auto header = readHeader (source);
    if (! header)
        return {};

    const auto layout = header == firstHeader ? entry.layout : findMoved (entry.name, source, *header);
    return layout ? readRecord (source, *layout) : std::nullopt;
}

std::optional<RecordLayout> StoredContainer::findMoved (std::string_view name, ByteSource& source,
                                                        const ContainerHeader& header)
{
    // Held while the new table is read too, so threads that meet the same changed header parse it
    // once. A fetch whose header is unchanged never comes here.
    const std::lock_guard hold (latestGuard);
    if (header != latestHeader)
    {
        const auto table = readTableOfContents (pool, source, header);
        if (! table)
            return {};

        // Built aside and moved in only when complete. If the table is damaged or memory runs out,
        // the old layouts and their header still match, and the next call tries again. Of two
        // names with the same normalized path, the later entry wins.
        decltype (latestLayouts) layouts;
        for (const auto& entry : *table)
            orOutOfMemory ([&] { layouts[normalizePath (entry.name).text()] = entry.layout; });
        latestLayouts = std::move (layouts);
        latestHeader = header;
    }

    // Normalized as the keys were, or a name in another spelling would be missed.
    const auto found = latestLayouts.find (normalizePath (name).view());
    return found != latestLayouts.end() ? std::optional (found->second) : std::nullopt;
}

std::optional<OpenedContainer> openContainer (const CoreRef<CorePool>& pool, StoredContainer::Place place)
{
    auto source = sourceAt (pool, place);
    const auto header = readHeader (source);
    auto table = header ? readTableOfContents (pool, source, *header) : std::nullopt;
    if (! table)
        return {};

    // The place is given away only here, after the source has been made from it and the table has
    // been read.
    const auto makeContainer = [&]
    { return CoreRef<StoredContainer>::make (pool, std::move (place), *header); };
    return OpenedContainer { orOutOfMemory (makeContainer), std::move (*table) };
}

std::optional<UnpackedItem> unpackFirstItem (const CoreRef<CorePool>& pool, std::string_view image)
{
    // Borrowed, not copied: the image has to stay in place until this function returns.
    const auto opened = openContainer (pool, SharedBytes::borrow (image));
    if (! opened || opened->table.empty())
        return {};

    const auto& first = opened->table.front();
    // Goes through the normal fetch, which reads the header a second time and then uses the first
    // entry's own address.
    const auto record = opened->container->fetch (first);
    const auto data = record ? unpackRecord (pool, *record) : std::nullopt;
    if (! data)
        return {};

    // Data that is stored uncompressed is still a view of the caller's image, so it is copied.
    return UnpackedItem { first.name,
                          first.layout.compressed ? *data : SharedBytes::copyOf (pool, data->view()) };
}
} // namespace vorlan
