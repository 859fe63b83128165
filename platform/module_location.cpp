// Finds the module, single file or bundle, from the path of its binary.
#include "platform/module_location.h"

#include "platform/files.h"
#include "platform/letter_case.h"

namespace platform
{
namespace
{
std::string_view nameOf (std::string_view path)
{
    return path.substr (folderPartOf (path).size());
}

std::string_view parentOf (std::string_view path)
{
    const auto folder = folderPartOf (path);
    return folder.substr (0, folder.size() - 1);
}

// A bundle is laid out as X.vst3/Contents/<architecture>/<binary>.
std::string_view moduleHolding (std::string_view binaryPath)
{
    constexpr std::string_view extension = ".vst3";
    const auto contents = parentOf (parentOf (binaryPath));
    const auto bundle = parentOf (contents);
    const bool isBundle = equalsIgnoringCase (nameOf (contents), "Contents")
                          && bundle.size() >= extension.size()
                          && equalsIgnoringCase (bundle.substr (bundle.size() - extension.size()), extension);
    return isBundle ? bundle : binaryPath;
}
} // namespace

std::string moduleFolder()
{
    return folderHoldingModule (runningBinaryPath());
}

std::string folderHoldingModule (std::string_view binaryPath)
{
    return std::string (folderPartOf (moduleHolding (binaryPath)));
}

std::string modulePath()
{
    return std::string (moduleHolding (runningBinaryPath()));
}

std::string moduleName()
{
    const auto path = modulePath();
    const auto name = nameOf (path);
    return std::string (name.substr (0, name.rfind ('.')));
}
} // namespace platform
