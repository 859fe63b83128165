// The files of a server that its clients may name.
#include "engine/remote/server/server_files.h"

#include "engine/documents/keywords/constant_texts.h"
#include "engine/remote/messages/link_field.h"
#include "engine/runtime/files/folders.h"
#include "engine/runtime/files/open_file.h"
#include "engine/runtime/files/paths.h"

namespace vorlan
{
namespace
{
CoreString keyOf (std::string_view name)
{
    return fileName (name, true).toUpper().trimmed();
}

// Both are real paths, so that of a folder ends in a separator only at the root.
bool liesBelow (std::string_view path, std::string folder)
{
    if (folder.empty())
        return false;

    if (! folder.ends_with ('/'))
        folder += '/';
    return path.starts_with (folder);
}
} // namespace

ServerFiles::ServerFiles (const ServerSettings& serverSettings) : settings (serverSettings)
{
    const auto pattern = CoreString::concat ("*", texts::xmlExtension);
    for (const auto& name : listDirectory (forwardSlashes (settings.configFolder), pattern))
        configFiles.insertEntry (keyOf (name), CoreString::concat (settings.configFolder, name));
}

CoreString ServerFiles::configurationFor (std::string_view folder, std::string_view name) const
{
    if (const auto* listed = configFiles.findNode (keyOf (name)))
        return *listed;

    // `fileExists` opens the file, which for a FIFO would never return.
    const auto own = CoreString::concat (folder, name);
    return platform::isRegularFile (own) && fileExists (folder, name) ? own : settings.configPath;
}

std::vector<char> ServerFiles::read (std::string_view path) const
{
    const auto realPath = platform::realPathOf (path);
    if (! isServed (realPath) || ! platform::isRegularFile (realPath))
        return {};

    OpenFile file (realPath, texts::readMode);
    const auto size = file.size();
    if (size <= 0 || size > std::int64_t (kMostFieldBytes))
        return {};

    std::vector<char> bytes (size);
    return file.read (bytes.data(), size) == size ? bytes : std::vector<char> {};
}

bool ServerFiles::isServed (const std::string& realPath) const
{
    return std::ranges::any_of (settings.servedFolders, [&] (const CoreString& folder)
                                { return liesBelow (realPath, platform::realPathOf (folder)); });
}
} // namespace vorlan
