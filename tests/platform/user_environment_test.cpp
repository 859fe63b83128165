// The user's name, folder and registry.
#include "platform/user_environment.h"

#include <gtest/gtest.h>

#ifdef _WIN32
#include <span>
#include <windows.h>
#endif

namespace platform
{
#ifdef _WIN32
TEST (UserEnvironment, namesTheUserAndTheirApplicationFolder)
{
    EXPECT_EQ (userName(), std::getenv ("USERNAME"));
    EXPECT_EQ (applicationDataFolder(), std::getenv ("APPDATA"));
}

TEST (UserEnvironment, readsRegistryValuesOfAnyTypeAsUtf8)
{
    const auto process = std::to_string (GetCurrentProcessId());
    const auto keyPath = "SOFTWARE\\Jörg" + process;
    const auto wideKeyPath = std::wstring (L"SOFTWARE\\Jörg").append (process.begin(), process.end());
    HKEY key = nullptr;
    if (RegCreateKeyExW (HKEY_LOCAL_MACHINE, wideKeyPath.c_str(), 0, nullptr, REG_OPTION_VOLATILE,
                         KEY_ALL_ACCESS, nullptr, &key, nullptr)
        != ERROR_SUCCESS)
        GTEST_SKIP() << "Only an administrator may write there.";

    const auto store = [&] (const wchar_t* name, DWORD type, const auto& value)
    {
        const auto bytes = std::as_bytes (std::span (value));
        RegSetValueExW (key, name, 0, type, reinterpret_cast<const BYTE*> (bytes.data()),
                        DWORD (bytes.size()));
    };
    store (L"Größe", REG_SZ, L"D:\\音\\");
    store (L"Binary", REG_BINARY, "abc\0def");
    store (L"Long", REG_SZ, std::wstring (300, L'x'));

    EXPECT_EQ (machineRegistryText (keyPath, "Größe"), "D:\\音\\");
    EXPECT_EQ (machineRegistryText (keyPath, "Binary"), "abc");
    EXPECT_FALSE (machineRegistryText (keyPath, "Long"));
    EXPECT_FALSE (machineRegistryText (keyPath, "Missing"));

    RegCloseKey (key);
    RegDeleteKeyW (HKEY_LOCAL_MACHINE, wideKeyPath.c_str());
}
#else
TEST (UserEnvironment, namesTheUserAndTheirApplicationFolder)
{
    setenv ("USER", "someone without an account", 0);
    EXPECT_NE (userName(), "");

    setenv ("HOME", "/home/jörg/", 1);
    const std::pair<const char*, const char*> cases[] { { "/settings/", "/settings" },
                                                        { "", "/home/jörg/.config" },
                                                        { "relative", "/home/jörg/.config" } };
    for (const auto& [chosen, expected] : cases)
    {
        setenv ("XDG_CONFIG_HOME", chosen, 1);
        EXPECT_EQ (applicationDataFolder(), expected);
    }
}
#endif
} // namespace platform
