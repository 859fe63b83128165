// Single jobs on containers, for callers that keep no file system. container/image_builder.h puts whole ones
// together.
#pragma once

#include "engine/runtime/containers/named_list.h"
#include "engine/runtime/files/byte_writer.h"
#include "engine/runtime/memory/memory_pool.h"

namespace vorlan
{
// Appends the names, with their extension and in stored order. A container that cannot be read adds nothing.
void listContainerItemsOfType (const CoreRef<CorePool>& pool, std::string_view path,
                               std::string_view extension, CoreNodeList<CoreString>& names);

// Appends a container of one item to the writer. CoreFsys::unpackContainerImage reads it.
bool packContainerImage (const CoreRef<CorePool>& pool, std::string_view data, ByteWriter& image,
                         std::string_view name);
} // namespace vorlan
