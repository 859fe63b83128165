// A container in a file or in memory, from which records are fetched as they are needed.
#pragma once

#include "engine/storage/container/table_of_contents.h"

#include <map>
#include <mutex>
#include <variant>

namespace vorlan
{
// The file is opened anew for each record, and may have been saved over meanwhile. So an address counts only
// while the header is the one it came with; after that the record is looked up by name in the new table.
// Any thread may call it.
class StoredContainer
{
public:
    // A path, or the image itself.
    using Place = std::variant<CoreString, SharedBytes>;

    StoredContainer (CoreRef<CorePool> pool, Place place, const ContainerHeader& header);

    std::optional<Record> fetch (const TocEntry& entry);

private:
    std::optional<RecordLayout> findMoved (std::string_view name, ByteSource& source,
                                           const ContainerHeader& header);

    const CoreRef<CorePool> pool;
    const Place place;
    const ContainerHeader firstHeader;

    std::mutex latestGuard;
    ContainerHeader latestHeader;
    std::map<std::string, RecordLayout, std::less<>> latestLayouts; // by key
};

struct OpenedContainer
{
    CoreRef<StoredContainer> container;
    TableOfContents table;
};

// Checks the header and the table of contents; records are checked when they are unpacked.
std::optional<OpenedContainer> openContainer (const CoreRef<CorePool>& pool, StoredContainer::Place place);

struct UnpackedItem
{
    CoreString name;
    SharedBytes data;
};

// Reads the image where it lies, and needs it no longer once it has returned.
std::optional<UnpackedItem> unpackFirstItem (const CoreRef<CorePool>& pool, std::string_view image);
} // namespace vorlan
