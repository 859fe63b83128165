// Asks Windows which binary holds this code.
#include "platform/module_location.h"

#include "platform/windows/wide_text.h"

#include <windows.h>

namespace platform
{
std::string runningBinaryPath()
{
    static const char inThisBinary = 0;
    HMODULE binary = nullptr;
    GetModuleHandleExW (GET_MODULE_HANDLE_EX_FLAG_FROM_ADDRESS | GET_MODULE_HANDLE_EX_FLAG_UNCHANGED_REFCOUNT,
                        reinterpret_cast<const wchar_t*> (&inThisBinary), &binary);

    constexpr DWORD longestPath = 32768;
    std::wstring path (longestPath, L'\0');
    path.resize (GetModuleFileNameW (binary, path.data(), longestPath));
    return toUtf8 (path);
}
} // namespace platform
