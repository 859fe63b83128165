// What the system knows about its user and their settings. All texts are UTF-8.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace platform
{
// Empty when the system does not tell.
std::string userName();

// Where programs keep the user's settings, without a trailing separator. Empty when the system does not tell.
// On Linux the folder may not exist yet.
std::string applicationDataFolder();

// How far the local clock is ahead of UTC at this moment.
int secondsAheadOfUtc();

// A value below HKEY_LOCAL_MACHINE, up to its first zero. Nothing when it is missing or longer than a path,
// and always on Linux.
std::optional<std::string> machineRegistryText (std::string_view keyPath, std::string_view valueName);
} // namespace platform
