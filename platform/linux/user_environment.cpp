// The user and their settings on Linux.
#include "platform/user_environment.h"

#include <cstdlib>
#include <ctime>
#include <pwd.h>
#include <unistd.h>
#include <vector>

namespace platform
{
namespace
{
std::string environmentVariable (const char* name)
{
    const char* value = std::getenv (name);
    return value != nullptr ? value : "";
}

std::string accountField (char* passwd::*field)
{
    std::vector<char> storage (16384);
    passwd account {};
    passwd* found = nullptr;
    getpwuid_r (geteuid(), &account, storage.data(), storage.size(), &found);
    return found != nullptr ? account.*field : "";
}

std::string withoutTrailingSlashes (const std::string& folder)
{
    return folder.substr (0, folder.find_last_not_of ('/') + 1);
}
} // namespace

std::string userName()
{
    // Sandboxes and containers run users that have no account.
    const auto name = accountField (&passwd::pw_name);
    return name.empty() ? environmentVariable ("USER") : name;
}

std::string applicationDataFolder()
{
    if (const auto chosen = environmentVariable ("XDG_CONFIG_HOME"); chosen.starts_with ('/'))
        return withoutTrailingSlashes (chosen);

    auto home = environmentVariable ("HOME");
    if (home.empty())
        home = accountField (&passwd::pw_dir);
    return home.empty() ? home : withoutTrailingSlashes (home) + "/.config";
}

int secondsAheadOfUtc()
{
    const auto now = std::time (nullptr);
    std::tm local {};
    localtime_r (&now, &local);
    return int (local.tm_gmtoff);
}

std::optional<std::string> machineRegistryText (std::string_view, std::string_view)
{
    return {};
}
} // namespace platform
