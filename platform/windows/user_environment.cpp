// The user and their settings on Windows.
#include "platform/user_environment.h"

#include "platform/windows/wide_text.h"

#include <windows.h>

#include <lmcons.h>
#include <shlobj.h>

namespace platform
{
std::string userName()
{
    wchar_t name[UNLEN + 1];
    DWORD size = std::size (name);
    return GetUserNameW (name, &size) ? toUtf8 (name) : "";
}

std::string applicationDataFolder()
{
    wchar_t folder[MAX_PATH];
    return SHGetFolderPathW (nullptr, CSIDL_APPDATA, nullptr, SHGFP_TYPE_CURRENT, folder) == S_OK
               ? toUtf8 (folder)
               : "";
}

int secondsAheadOfUtc()
{
    TIME_ZONE_INFORMATION zone {};
    const auto season = GetTimeZoneInformation (&zone);
    auto minutesBehind = zone.Bias;
    if (season == TIME_ZONE_ID_DAYLIGHT)
        minutesBehind += zone.DaylightBias;
    else if (season == TIME_ZONE_ID_STANDARD)
        minutesBehind += zone.StandardBias;
    return -60 * minutesBehind;
}

std::optional<std::string> machineRegistryText (std::string_view keyPath, std::string_view valueName)
{
    const auto keyName = toWide (keyPath), name = toWide (valueName);
    HKEY key = nullptr;
    if (RegOpenKeyExW (HKEY_LOCAL_MACHINE, keyName.c_str(), 0, KEY_QUERY_VALUE, &key) != ERROR_SUCCESS)
        return {};

    // The last character stays zero, because a stored text need not end with one.
    wchar_t value[MAX_PATH + 1] {};
    DWORD type = REG_NONE, size = MAX_PATH * sizeof (wchar_t);
    const auto status =
        RegQueryValueExW (key, name.c_str(), nullptr, &type, reinterpret_cast<BYTE*> (value), &size);
    RegCloseKey (key);
    if (status != ERROR_SUCCESS)
        return {};

    const bool isText = type == REG_SZ || type == REG_EXPAND_SZ || type == REG_MULTI_SZ;
    return toUtf8 (isText ? value : toWide (reinterpret_cast<const char*> (value)));
}
} // namespace platform
