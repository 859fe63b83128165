// Files on Windows, through the wide functions.
#include "platform/files.h"

#include "platform/native_files.h"
#include "platform/windows/wide_text.h"

#include <algorithm>
#include <io.h>
#include <windows.h>

namespace platform
{
namespace
{
template <typename Visitor>
void forEachFound (const std::wstring& pattern, Visitor&& visit)
{
    WIN32_FIND_DATAW entry;
    const auto handle = FindFirstFileW (pattern.c_str(), &entry);
    if (handle == INVALID_HANDLE_VALUE)
        return;

    const std::unique_ptr<void, decltype (&FindClose)> search (handle, FindClose);
    do
        visit (entry);
    while (FindNextFileW (handle, &entry));
}

bool writeAll (HANDLE file, std::string_view bytes)
{
    constexpr std::size_t largestWrite = 1 << 24;
    for (DWORD written = 0; ! bytes.empty(); bytes.remove_prefix (written))
        if (! WriteFile (file, bytes.data(), DWORD (std::min (bytes.size(), largestWrite)), &written, nullptr)
            || written == 0)
            return false;
    return true;
}

// Whoever has either file open for a moment, a reader of ours or a virus scanner, keeps it from being
// renamed.
bool renamePatiently (const std::wstring& from, const std::wstring& to, native::Flush flush)
{
    constexpr int attempts = 25;
    constexpr DWORD pauseMilliseconds = 20;
    const DWORD flags =
        MOVEFILE_REPLACE_EXISTING | (flush == native::Flush::toDisk ? MOVEFILE_WRITE_THROUGH : 0);
    for (int attempt = 1; ! MoveFileExW (from.c_str(), to.c_str(), flags); ++attempt)
    {
        const auto error = GetLastError();
        if (attempt == attempts || (error != ERROR_ACCESS_DENIED && error != ERROR_SHARING_VIOLATION))
            return false;
        Sleep (pauseMilliseconds);
    }
    return true;
}

using Handle = std::unique_ptr<void, decltype (&CloseHandle)>;

// Opens a file or folder to ask about it, without the right to read. Null for a path that lies on neither a
// drive nor a share, since merely opening a pipe or a device can have side effects.
Handle openForQuestions (std::string_view path)
{
    const auto wide = toWidePath (path);
    std::wstring_view place = wide;
    for (const std::wstring_view prefix : { L"\\\\?\\", L"\\\\.\\" })
        if (place.starts_with (prefix))
            place.remove_prefix (prefix.size());

    const bool onDrive = place.size() >= 3 && place.substr (1, 2) == L":\\";
    const bool onShare = place.starts_with (L"\\\\") || place.starts_with (L"UNC\\");
    const auto file =
        path.empty() || ! (onDrive || onShare)
            ? INVALID_HANDLE_VALUE
            : CreateFileW (wide.c_str(), 0, FILE_SHARE_READ | FILE_SHARE_WRITE | FILE_SHARE_DELETE, nullptr,
                           OPEN_EXISTING, FILE_FLAG_BACKUP_SEMANTICS, nullptr);
    return { file != INVALID_HANDLE_VALUE ? file : nullptr, CloseHandle };
}

bool hasAnyAttribute (const std::wstring& path, DWORD wanted)
{
    const auto attributes = GetFileAttributesW (path.c_str());
    return attributes != INVALID_FILE_ATTRIBUTES && (attributes & wanted) != 0;
}
} // namespace

File openFile (std::string_view path, std::string_view mode)
{
    if (path.empty()) // The C library takes that for a programming error.
        return {};

    const auto notInherited = toWide (mode) + L'N';
    return File (_wfopen (toWidePath (path).c_str(), notInherited.c_str()));
}

bool seekFile (std::FILE* file, std::int64_t offset, int origin)
{
    return _fseeki64 (file, offset, origin) == 0;
}

std::int64_t tellFile (std::FILE* file)
{
    return _ftelli64 (file);
}

bool appendToFile (std::string_view path, std::string_view bytes)
{
    const auto file = CreateFileW (toWidePath (path).c_str(), FILE_APPEND_DATA,
                                   FILE_SHARE_READ | FILE_SHARE_WRITE | FILE_SHARE_DELETE, nullptr,
                                   OPEN_ALWAYS, FILE_ATTRIBUTE_NORMAL, nullptr);
    if (file == INVALID_HANDLE_VALUE)
        return false;

    const bool written = writeAll (file, bytes);
    return CloseHandle (file) && written;
}

std::string exactSpellingOf (std::string_view path)
{
    return std::string (path);
}

bool fileExistsAsSpelled (const std::string& path)
{
    const auto attributes = GetFileAttributesW (toWidePath (path).c_str());
    return attributes != INVALID_FILE_ATTRIBUTES && (attributes & FILE_ATTRIBUTE_DIRECTORY) == 0;
}

bool deleteFile (std::string_view path)
{
    return DeleteFileW (toWidePath (path).c_str());
}

std::optional<double> fileModificationTime (std::string_view path)
{
    const auto file = openFile (path, "rb");
    if (file == nullptr)
        return {};

    FILETIME time;
    if (! GetFileTime (reinterpret_cast<HANDLE> (_get_osfhandle (_fileno (file.get()))), nullptr, nullptr,
                       &time))
        return {};

    constexpr std::int64_t stepsPerSecond = 10'000'000, secondsFrom1601To1970 = 11'644'473'600;
    const auto steps = std::int64_t (time.dwHighDateTime) << 32 | time.dwLowDateTime;
    return double (steps - secondsFrom1601To1970 * stepsPerSecond) / stepsPerSecond;
}

bool folderExists (std::string_view path)
{
    return hasAnyAttribute (toWidePath (path), FILE_ATTRIBUTE_DIRECTORY);
}

bool isRegularFile (std::string_view path)
{
    const auto file = openForQuestions (path);
    return file != nullptr && GetFileType (file.get()) == FILE_TYPE_DISK && ! folderExists (path);
}

std::string realPathOf (std::string_view path)
{
    const auto file = openForQuestions (path);
    if (file == nullptr)
        return {};

    std::wstring real (GetFinalPathNameByHandleW (file.get(), nullptr, 0, FILE_NAME_NORMALIZED) + 1, L'\0');
    const auto length =
        GetFinalPathNameByHandleW (file.get(), real.data(), DWORD (real.size()), FILE_NAME_NORMALIZED);
    if (length >= real.size())
        return {};

    auto text = toUtf8 ({ real.data(), length });
    std::ranges::replace (text, '\\', '/');

    constexpr std::string_view onShare = "//?/UNC/", onDrive = "//?/";
    if (text.starts_with (onShare))
        return "//" + text.substr (onShare.size());
    return text.starts_with (onDrive) ? text.substr (onDrive.size()) : text;
}

std::string native::spellingOnDisk (std::string_view path)
{
    // Only the last part matters: a rename changes no folder's name.
    const auto wide = toWidePath (path);
    const auto folder = wide.substr (0, wide.rfind (L'\\') + 1);
    const bool hasWildcards = wide.find_first_of (L"*?<>\"", folder.size()) != wide.npos;

    auto stored = wide;
    if (! hasWildcards)
        forEachFound (wide, [&] (const auto& entry) { stored = folder + entry.cFileName; });
    return toUtf8 (stored);
}

std::vector<std::string> native::entriesOf (std::string_view folder, EntryKind kind)
{
    const auto wide = toWidePath (folder);
    std::vector<std::string> names;
    forEachFound (wide + (wide.ends_with (L'\\') ? L"*" : L"\\*"),
                  [&] (const auto& entry)
                  {
                      const auto name = toUtf8 (entry.cFileName);
                      const bool isFolder = (entry.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY) != 0;
                      if (isFolder == (kind == EntryKind::folder) && name != "." && name != "..")
                          names.push_back (name);
                  });
    return names;
}

void native::createFolder (std::string_view path)
{
    CreateDirectoryW (toWidePath (path).c_str(), nullptr);
}

bool native::writeAndRename (const std::string& temporary, const std::string& target, std::string_view bytes,
                             Flush flush)
{
    const auto from = toWidePath (temporary), to = toWidePath (target);
    if (hasAnyAttribute (to, FILE_ATTRIBUTE_DIRECTORY | FILE_ATTRIBUTE_READONLY))
        return false;

    const auto file =
        CreateFileW (from.c_str(), GENERIC_WRITE, 0, nullptr, CREATE_NEW, FILE_ATTRIBUTE_NORMAL, nullptr);
    if (file == INVALID_HANDLE_VALUE)
        return false;

    const bool written = writeAll (file, bytes) && (flush == Flush::none || FlushFileBuffers (file));
    if (CloseHandle (file) && written && renamePatiently (from, to, flush))
        return true;

    DeleteFileW (from.c_str());
    return false;
}
} // namespace platform
