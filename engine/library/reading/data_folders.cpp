// Finds programs, and what belongs to them, in a library's data folders.
#include "engine/library/reading/data_folders.h"

#include "engine/documents/keywords/constant_texts.h"
#include "engine/library/library_names.h"
#include "engine/runtime/files/paths.h"

namespace vorlan
{
DataFolders::DataFolders (const LibrarySettings& settingsToUse, FileFinder& finderToUse)
    : settings (settingsToUse), finder (finderToUse), folders (dataFoldersOf (settings))
{
}

std::optional<DataFolders::Found> DataFolders::find (const CoreString& path) const
{
    for (const auto& folder : folders)
        if (const auto onDisk = finder.find (CoreString::concat (folder, path)))
            return Found { folder, *onDisk };
    return {};
}

std::optional<DataFolders::Found> DataFolders::findProgram (const CoreString& fileName) const
{
    return find (CoreString::concat (settings.programSubPath, fileName));
}

CoreString DataFolders::completeProgramName (const CoreString& name) const
{
    if (! splitPath (name).extension.empty())
        return name;

    const auto packedName = replaceExtension (name, texts::programExtension);
    const bool isPacked = settings.fileSystem.isSet() || findProgram (packedName);
    return isPacked ? packedName : replaceExtension (name, texts::xmlExtension);
}
} // namespace vorlan
