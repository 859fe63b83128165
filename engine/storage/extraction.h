// Writing an item out as a loose file.
#pragma once

#include <string_view>

namespace vorlan
{
// Whether any folder + this name lies within that folder. Ask before writing or deleting under a name that
// came from a host, a peer, a batch or a foreign container.
bool staysInFolder (std::string_view name);

// Replaces folder + name, and makes the folders on the way. An ".XML" item becomes a formatted document,
// XML-like or JSON. A name that could leave the folder is refused.
bool extractItem (std::string_view folder, std::string_view name, std::string_view data, bool asJson);
} // namespace vorlan
