// A file stream together with its path.
#pragma once

#include "engine/runtime/text/engine_string.h"
#include "platform/files.h"

namespace vorlan
{
// Null when the file cannot be opened. The mode is std::fopen's.
platform::File openCFile (std::string_view path, std::string_view mode);

// Belongs to one user at a time, and closes the file when it goes. Without a file every operation fails.
class OpenFile
{
public:
    OpenFile() = default;
    OpenFile (std::string_view path, std::string_view mode) { attach (openCFile (path, mode), path); }

    // Closes the file held before.
    void attach (platform::File stream, std::string_view path);

    // False when what was written did not all reach the system.
    bool flush();
    bool close();

    bool isOpen() const { return file != nullptr; }
    const CoreString& path() const { return filePath; }

    // Returns how many bytes were there.
    std::int64_t read (void* destination, std::int64_t count);
    bool write (const void* source, std::int64_t count);

    bool seek (std::int64_t offset, int origin = SEEK_SET);

    // Both are -1 on failure.
    std::int64_t tell() const;
    std::int64_t size();

private:
    platform::File file;
    CoreString filePath;
};
} // namespace vorlan
