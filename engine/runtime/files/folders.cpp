// Looking into folders, making them and emptying them.
#include "engine/runtime/files/folders.h"

#include "engine/runtime/files/open_file.h"
#include "engine/runtime/files/paths.h"
#include "platform/files.h"

namespace vorlan
{
CoreArray<CoreString> listDirectory (std::string_view folder, std::string_view filePattern,
                                     std::string_view folderPattern)
{
    auto found = platform::listFolder (folder, filePattern, platform::EntryKind::file);
    if (folderPattern != texts::none)
        for (auto& name : platform::listFolder (folder, folderPattern, platform::EntryKind::folder))
            if (! name.starts_with ('.'))
                found.push_back (std::move (name));

    CoreArray<CoreString> names (found.size());
    std::copy (found.begin(), found.end(), names.begin());
    return names;
}

bool directoryExists (std::string_view path)
{
    return platform::folderExists (path);
}

bool fileExists (std::string_view folder, std::string_view name)
{
    return openCFile (CoreString::concat (folder, name), texts::readMode) != nullptr;
}

bool findFolderOf (std::string_view folder, const CoreNodeList<CoreString>& alternatives,
                   std::string_view name, CoreString& found)
{
    // Name by name, so that the list is not locked while the disk is asked.
    for (int index = -1; index < alternatives.size(); ++index)
    {
        const auto candidate = index < 0 ? CoreString (folder) : alternatives.nameAt (index);
        if (fileExists (candidate, name))
        {
            found = candidate;
            return true;
        }
    }
    found = "";
    return false;
}

void createDirectoryPath (std::string_view path)
{
    const auto slashed = forwardSlashes (path);
    const auto parts = splitPath (slashed);

    // On Linux a ':' may stand in any name; the path around it is then whole as it is.
    const bool isRooted = slashed.view().starts_with ('/') || parts.folder.starts_with ('/');
    platform::createFolders (CoreString (parts.drive).append (isRooted ? "" : "/").append (parts.folder));
}

void deleteFilesInFolder (std::string_view folder)
{
    // Without its separator, folder + name would be a file beside the folder.
    if (platform::folderPartOf (folder) != folder)
        return;

    for (const auto& name : listDirectory (folder, "*"))
        if (name != texts::none)
            platform::deleteFile (CoreString::concat (folder, name));
}
} // namespace vorlan
