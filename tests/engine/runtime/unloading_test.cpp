// A host's threads outlive the library: nothing of it may stay loaded for them, or be called when they end.
#include "tests/support/temporary_folder.h"

#include <gtest/gtest.h>

#include <thread>

#ifdef _WIN32
#include <windows.h>
#else
#include <dlfcn.h>
#endif

namespace
{
using UseRuntime = int (const char* logFolder);

#ifdef _WIN32
int loadUseAndUnload (const char* logFolder)
{
    const auto library = LoadLibraryA (LOADABLE_RUNTIME);
    const auto use = reinterpret_cast<void*> (GetProcAddress (library, "useRuntime"));
    const int result = reinterpret_cast<UseRuntime*> (use) (logFolder);
    FreeLibrary (library);
    EXPECT_EQ (GetModuleHandleA (LOADABLE_RUNTIME), nullptr);
    return result;
}
#else
int loadUseAndUnload (const char* logFolder)
{
    auto* library = dlopen (LOADABLE_RUNTIME, RTLD_NOW);
    const int result = reinterpret_cast<UseRuntime*> (dlsym (library, "useRuntime")) (logFolder);
    dlclose (library);
    EXPECT_EQ (dlopen (LOADABLE_RUNTIME, RTLD_NOW | RTLD_NOLOAD), nullptr);
    return result;
}
#endif

TEST (Unloading, leavesNothingBehindInAThreadThatUsedTheRuntime)
{
    for (int round = 0; round < 3; ++round)
    {
        const test::TemporaryFolder folder;
        std::thread ([&] { EXPECT_EQ (loadUseAndUnload (folder.path().c_str()), 41); }).join();

        const auto log = folder.read ("UVirel.log");
        EXPECT_EQ (log.substr (log.find (' ') + 1), ">loadable_runtime<\n");
    }
}
} // namespace
