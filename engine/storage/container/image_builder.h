// Puts a container together in memory.
#pragma once

#include "engine/storage/container/table_of_contents.h"

namespace vorlan
{
class ImageBuilder
{
public:
    // The number and the size of the items only serve to reserve memory.
    ImageBuilder (ContainerType type, std::size_t itemCount, std::uint64_t itemBytes);

    void add (const CoreString& name, std::string_view data);
    void add (const CoreString& name, const Record& record);

    // Nothing when the table of contents cannot be written.
    std::optional<EngineBytes> finish() &&;

private:
    ContainerHeader header;
    TableOfContents table;
    EngineBytes image;
};
} // namespace vorlan
