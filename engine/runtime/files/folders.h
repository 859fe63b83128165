// Looking into folders, making them and emptying them. A folder and a name are joined as they are, so
// a folder's text ends with its separator.
#pragma once

#include "engine/runtime/containers/named_list.h"
#include "engine/runtime/containers/plain_array.h"
#include "engine/runtime/text/engine_string.h"
#include "engine/runtime/text/runtime_texts.h"

namespace vorlan
{
// Bare names: first the files that match, then, unless their pattern is "0", the folders that match and don't
// begin with a dot. Each kind is sorted without regard to case. The empty text is no folder and has no names.
CoreArray<CoreString> listDirectory (std::string_view folder, std::string_view filePattern,
                                     std::string_view folderPattern = texts::none);

bool directoryExists (std::string_view path);

// Whether folder + name opens for reading.
bool fileExists (std::string_view folder, std::string_view name);

// The first folder that holds the file: the given one, then the alternatives in order. Else the empty text.
bool findFolderOf (std::string_view folder, const CoreNodeList<CoreString>& alternatives,
                   std::string_view name, CoreString& found);

// Makes the folders up to the path's last separator. A relative path is taken from the root of its drive.
void createDirectoryPath (std::string_view path);

// Sub-folders stay, with all that is in them.
void deleteFilesInFolder (std::string_view folder);
} // namespace vorlan
