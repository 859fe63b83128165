// Files and folders by engine path: UTF-8, with "/" or "\" between the parts, and ASCII letters in any case.
// Nothing here changes the process's current folder, which belongs to the host. The empty path names nothing.
#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform
{
inline constexpr std::string_view kPathSeparators = "/\\";

// Up to and including the last separator.
constexpr std::string_view folderPartOf (std::string_view path)
{
    return path.substr (0, path.find_last_of (kPathSeparators) + 1);
}

struct FileCloser
{
    void operator() (std::FILE* file) const { std::fclose (file); }
};

using File = std::unique_ptr<std::FILE, FileCloser>;

// The mode is std::fopen's. Null on failure, and for a folder.
File openFile (std::string_view path, std::string_view mode);

// std::fseek and std::ftell with 64 bits on every system.
bool seekFile (std::FILE* file, std::int64_t offset, int origin);
std::int64_t tellFile (std::FILE* file);

// Creates or replaces a file so that, whatever happens meanwhile, it holds either what it held or all of the
// new bytes. An existing file keeps the spelling of its name.
bool replaceFile (std::string_view path, std::string_view bytes);

// In one write, so that what several processes append is never mixed. Creates the file when it is missing.
bool appendToFile (std::string_view path, std::string_view bytes);

// On a case-sensitive file system, looking for a name that is missing or spelled in another case costs a
// listing of its folder. Callers that keep listings themselves avoid that with these functions. The first
// gives the path as the system needs it, or an empty one when there can be no such file; the others take such
// a path.
std::string exactSpellingOf (std::string_view path);
bool fileExistsAsSpelled (const std::string& path);
bool replaceFileAsSpelled (const std::string& path, std::string_view bytes);

// As replaceFileAsSpelled, for files that can be made again: it doesn't flush to the disk, so after a power
// failure the file may be cut short or hold zeros.
bool replaceDisposableFile (const std::string& path, std::string_view bytes);

bool deleteFile (std::string_view path);

// In seconds since the start of 1970, UTC. Nothing when the file cannot be opened for reading.
std::optional<double> fileModificationTime (std::string_view path);

bool folderExists (std::string_view path);

// False for a folder, and for a device, pipe or socket: opening one of those can block for ever.
bool isRegularFile (std::string_view path);

// The canonical path of a file or folder: absolute, spelt as on disk, with links and ".." resolved and "/"
// between its parts. Empty when there is no such thing.
std::string realPathOf (std::string_view path);

// Makes all missing folders of a path, up to its last separator.
void createFolders (std::string_view path);

enum class EntryKind
{
    file,
    folder
};

// The bare names that match a pattern of "*" and "?" without regard to the case of ASCII letters, sorted by
// their upper-cased form.
std::vector<std::string> listFolder (std::string_view folder, std::string_view pattern, EntryKind kind);
} // namespace platform
