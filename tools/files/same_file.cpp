// Whether two names on a command line mean one file.
#include "tools/files/same_file.h"

#include "platform/letter_case.h"

#include <filesystem>

namespace tools
{
namespace
{
namespace fs = std::filesystem;

// Empty for a path that names nothing.
fs::path absolutePath (const std::string& path)
{
    std::error_code namesNothing;
    return fs::absolute (std::u8string (path.begin(), path.end()), namesNothing);
}

bool isSameName (const fs::path& first, const fs::path& second)
{
#ifdef _WIN32
    const auto textOf = [] (const std::u8string& name) { return std::string (name.begin(), name.end()); };
    return platform::equalsIgnoringCase (textOf (first.u8string()), textOf (second.u8string()));
#else
    return first == second;
#endif
}
} // namespace

bool isSameFile (const std::string& first, const std::string& second)
{
    const auto one = absolutePath (first), other = absolutePath (second);
    std::error_code missing;
    if (fs::exists (one, missing) || fs::exists (other, missing))
        return fs::equivalent (one, other, missing);

    return isSameName (one.filename(), other.filename())
           && fs::equivalent (one.parent_path(), other.parent_path(), missing);
}
} // namespace tools
