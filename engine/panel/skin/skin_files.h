// How the files of skins and add-ons are found and read.
#pragma once

#include "engine/documents/keyword_tree.h"

#include <vector>

namespace vorlan
{
// A ".V2S" file, and not a folder.
bool isSkinContainer (std::string_view path);

// Without those whose name begins with a dot. The folder ends with its separator.
std::vector<CoreString> listVisibleFiles (std::string_view folder, std::string_view pattern);

// Null for a file that is missing, and for one that cannot be read, which is logged.
CoreNode::Owned readSkinDocument (std::string_view path);
} // namespace vorlan
