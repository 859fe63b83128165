// Writing an item out as a loose file.
#pragma once

#include <string_view>

namespace vorlan
{
// Replaces folder + name, and makes the folders on the way. An ".XML" item becomes a formatted document,
// XML-like or JSON. Names come from hosts and foreign containers: one that could leave the folder is refused.
bool extractItem (std::string_view folder, std::string_view name, std::string_view data, bool asJson);
} // namespace vorlan
