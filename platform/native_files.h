// What each system contributes to files.cpp. Not for use outside this folder.
#pragma once

#include "platform/files.h"

namespace platform::native
{
// The path under which the file is stored. As much of it as does not exist stays as given.
std::string spellingOnDisk (std::string_view path);

// In the file system's order, without "." and "..".
std::vector<std::string> entriesOf (std::string_view folder, EntryKind kind);

void createFolder (std::string_view path);

enum class Flush
{
    toDisk,
    none
};

// Writes a new temporary file and renames it over the target, both spelt as on disk. When it fails, it
// deletes the temporary file.
bool writeAndRename (const std::string& temporary, const std::string& target, std::string_view bytes,
                     Flush flush);
} // namespace platform::native
