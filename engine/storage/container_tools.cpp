// Single jobs on containers.
#include "engine/storage/container_tools.h"

#include "engine/storage/file_system.h"

namespace vorlan
{
// Works from the table of contents alone, so no record is read or checked. Enciphered items are
// left out, since readRecord would refuse them.
void listContainerItemsOfType (const CoreRef<CorePool>& pool, std::string_view path,
                               std::string_view extension, CoreNodeList<CoreString>& names)
{
    if (const auto opened = openContainer (pool, CoreString (path)))
        for (const auto& entry : opened->table)
            if (! entry.layout.enciphered && isOfType (entry.name, extension))
                names.append (entry.name);
}

bool packContainerImage (const CoreRef<CorePool>& pool, std::string_view data, ByteWriter& image,
                         std::string_view name)
{
    // A file system that lives for this call only, with the one item in it, so the image is made
    // the same way as any other.
    CoreFsys files (pool);
    return files.setItemData (name, data) && files.save (image);
}
} // namespace vorlan
