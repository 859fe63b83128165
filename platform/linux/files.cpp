// Files on Linux, made to answer to paths that were written for Windows.
#include "platform/files.h"

#include "platform/letter_case.h"
#include "platform/native_files.h"

#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>

namespace platform
{
namespace
{
namespace fs = std::filesystem;

bool exists (const std::string& path)
{
    struct stat status;
    return lstat (path.c_str(), &status) == 0;
}

// The range-for form of this loop throws when a folder fails while it is read.
template <typename Visitor>
void forEachEntry (const std::string& folder, Visitor&& visit)
{
    std::error_code error;
    for (fs::directory_iterator entry (folder, error), end; ! error && entry != end; entry.increment (error))
        visit (entry->path().filename().string(), *entry);
}

// Of several names that differ in case only, none is chosen: a guess might overwrite or delete the wrong
// file.
std::string nameOnDisk (const std::string& folder, const std::string& name)
{
    if (name.empty() || exists (folder + name))
        return name;

    std::vector<std::string> matches;
    forEachEntry (folder.empty() ? "." : folder,
                  [&] (const std::string& candidate, const auto&)
                  {
                      if (equalsIgnoringCase (candidate, name))
                          matches.push_back (candidate);
                  });
    return matches.size() == 1 ? matches.front() : name;
}

bool startsWithDrive (std::string_view path)
{
    const auto rest = path.substr (std::min<std::size_t> (1, path.size()));
    return (rest == ":" || rest.starts_with (":/")) && foldCase (path[0]) >= 'A' && foldCase (path[0]) <= 'Z';
}

// Empty for a path on a Windows drive, which can be neither found nor made here.
std::string resolve (std::string_view enginePath)
{
    std::string path (enginePath);
    std::ranges::replace (path, '\\', '/');
    if (startsWithDrive (path))
        return {};
    if (exists (path))
        return path;

    std::string resolved;
    std::size_t start = 0;
    for (std::size_t end; (end = path.find ('/', start)) != path.npos; start = end + 1)
        resolved += nameOnDisk (resolved, path.substr (start, end - start)) + '/';
    return resolved + nameOnDisk (resolved, path.substr (start));
}

bool writeAll (int descriptor, std::string_view bytes)
{
    while (! bytes.empty())
    {
        const auto written = write (descriptor, bytes.data(), bytes.size());
        if (written > 0)
            bytes.remove_prefix (written);
        else if (written == 0 || errno != EINTR)
            return false;
    }
    return true;
}
} // namespace

File openFile (std::string_view path, std::string_view mode)
{
    const auto notInherited = std::string (mode) + 'e';
    File file (std::fopen (resolve (path).c_str(), notInherited.c_str()));

    struct stat status;
    if (file != nullptr && fstat (fileno (file.get()), &status) == 0 && S_ISDIR (status.st_mode))
        file.reset();
    return file;
}

bool seekFile (std::FILE* file, std::int64_t offset, int origin)
{
    return fseeko (file, offset, origin) == 0;
}

std::int64_t tellFile (std::FILE* file)
{
    return ftello (file);
}

bool appendToFile (std::string_view path, std::string_view bytes)
{
    const int descriptor = open (resolve (path).c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0666);
    if (descriptor < 0)
        return false;

    const bool written = writeAll (descriptor, bytes);
    return close (descriptor) == 0 && written;
}

std::string exactSpellingOf (std::string_view path)
{
    return resolve (path);
}

bool fileExistsAsSpelled (const std::string& path)
{
    struct stat status;
    return stat (path.c_str(), &status) == 0 && ! S_ISDIR (status.st_mode);
}

bool deleteFile (std::string_view path)
{
    return unlink (resolve (path).c_str()) == 0;
}

std::optional<double> fileModificationTime (std::string_view path)
{
    const auto file = openFile (path, "rb");
    struct stat status;
    if (file == nullptr || fstat (fileno (file.get()), &status) != 0)
        return {};
    return double (status.st_mtim.tv_sec) + double (status.st_mtim.tv_nsec) * 1e-9;
}

bool folderExists (std::string_view path)
{
    const auto folder = resolve (path);
    std::error_code ignored;
    return fs::is_directory (folder, ignored) && access (folder.c_str(), X_OK) == 0;
}

bool isRegularFile (std::string_view path)
{
    std::error_code ignored;
    return fs::is_regular_file (resolve (path), ignored);
}

std::string realPathOf (std::string_view path)
{
    std::error_code missing;
    auto real = fs::canonical (resolve (path), missing).string();

    // A name with a backslash in it would mean another file when it comes back as an engine path.
    return missing || real.find ('\\') != real.npos ? std::string() : real;
}

std::string native::spellingOnDisk (std::string_view path)
{
    // Links are resolved, so that replacing a file through a link changes the file and keeps the link.
    const auto resolved = resolve (path);
    std::error_code missing;
    const auto real = fs::canonical (resolved, missing);
    return missing ? resolved : real.string();
}

std::vector<std::string> native::entriesOf (std::string_view folder, EntryKind kind)
{
    std::vector<std::string> names;
    forEachEntry (resolve (folder),
                  [&] (const std::string& name, const fs::directory_entry& entry)
                  {
                      // In an engine path, a name with a backslash would lead to some other file.
                      std::error_code ignored;
                      if (entry.is_directory (ignored) == (kind == EntryKind::folder)
                          && name.find ('\\') == name.npos)
                          names.push_back (name);
                  });
    return names;
}

void native::createFolder (std::string_view path)
{
    mkdir (resolve (path).c_str(), 0777);
}

bool native::writeAndRename (const std::string& temporary, const std::string& target, std::string_view bytes,
                             Flush flush)
{
    // Unlike a write, a rename would also replace a write-protected file, or a device.
    struct stat old;
    const bool replaces = stat (target.c_str(), &old) == 0;
    if (replaces && (! S_ISREG (old.st_mode) || access (target.c_str(), W_OK) != 0))
        return false;

    const int descriptor = open (temporary.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    if (descriptor < 0)
        return false;
    if (replaces)
        fchmod (descriptor, old.st_mode & 0777);

    const bool written = writeAll (descriptor, bytes) && (flush == Flush::none || fsync (descriptor) == 0);
    if (close (descriptor) == 0 && written && std::rename (temporary.c_str(), target.c_str()) == 0)
        return true;

    unlink (temporary.c_str());
    return false;
}
} // namespace platform
