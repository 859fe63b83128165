// Asks the dynamic loader which binary holds this code.
#include "platform/module_location.h"

#include <dlfcn.h>
#include <filesystem>
#include <link.h>

namespace platform
{
namespace
{
std::string findBinary()
{
    Dl_info symbol {};
    link_map* binary = nullptr;
    dladdr1 (reinterpret_cast<void*> (&findBinary), &symbol, reinterpret_cast<void**> (&binary),
             RTLD_DL_LINKMAP);

    // The loader keeps no name for the program itself.
    const bool isLibrary = binary != nullptr && binary->l_name[0] != '\0';
    const std::filesystem::path loadedAs = isLibrary ? binary->l_name : "/proc/self/exe";

    // Links are resolved, because the module's files lie beside the real binary.
    std::error_code error;
    const auto real = std::filesystem::canonical (loadedAs, error);
    return error ? loadedAs : real;
}

// A host may load us by a relative path and change its current folder afterwards.
[[maybe_unused]] const auto foundWhileLoading = runningBinaryPath();
} // namespace

std::string runningBinaryPath()
{
    static const auto path = findBinary();
    return path;
}
} // namespace platform
