// Between the engine's UTF-8 and the UTF-16 of Windows.
#include "platform/windows/wide_text.h"

#include "platform/files.h"

#include <windows.h>

namespace platform
{
namespace
{
// Absolute, and without ".", ".." and doubled separators. As given when Windows makes nothing of it.
std::wstring fullPathOf (const std::wstring& path)
{
    std::wstring full (GetFullPathNameW (path.c_str(), 0, nullptr, nullptr), L'\0');
    const auto length = GetFullPathNameW (path.c_str(), DWORD (full.size()), full.data(), nullptr);
    return length > 0 && length < full.size() ? full.substr (0, length) : path;
}

// Unless the host has declared otherwise, Windows takes a long path only behind the prefix \\?\, and then
// takes it literally.
std::wstring withoutLengthLimit (const std::wstring& full)
{
    constexpr std::size_t limitForFolders = MAX_PATH - 12;
    if (full.size() < limitForFolders || full.starts_with (LR"(\\?\)") || full.starts_with (LR"(\\.\)"))
        return full;
    return full.starts_with (LR"(\\)") ? LR"(\\?\UNC\)" + full.substr (2) : LR"(\\?\)" + full;
}
} // namespace

std::wstring toWide (std::string_view text)
{
    // No code page makes more UTF-16 units than it takes bytes.
    std::wstring wide (text.size(), L'\0');
    const auto size = int (text.size());
    auto length = MultiByteToWideChar (CP_UTF8, MB_ERR_INVALID_CHARS, text.data(), size, wide.data(), size);
    if (length == 0)
        length = MultiByteToWideChar (CP_ACP, 0, text.data(), size, wide.data(), size);
    wide.resize (length);
    return wide;
}

std::wstring toWidePath (std::string_view path)
{
    std::wstring wide;
    for (std::size_t end; (end = path.find_first_of (kPathSeparators)) != path.npos;
         path.remove_prefix (end + 1))
        wide += toWide (path.substr (0, end)) + L'\\';
    return withoutLengthLimit (fullPathOf (wide + toWide (path)));
}

std::string toUtf8 (std::wstring_view text)
{
    constexpr int mostBytesPerUnit = 3;
    std::string narrow (text.size() * mostBytesPerUnit, '\0');
    narrow.resize (WideCharToMultiByte (CP_UTF8, 0, text.data(), int (text.size()), narrow.data(),
                                        int (narrow.size()), nullptr, nullptr));
    return narrow;
}
} // namespace platform
