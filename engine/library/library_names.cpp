// How a library's settings turn names into paths and category keys.
#include "engine/library/library_names.h"

#include "engine/documents/keywords/constant_texts.h"
#include "engine/runtime/files/paths.h"
#include "platform/letter_case.h"

namespace vorlan
{
std::vector<CoreString> dataFoldersOf (const LibrarySettings& settings)
{
    auto folders = settings.alternativeDataPaths;

    // With its items in a container and no data path, a library would otherwise search the host's current
    // folder.
    if (! (settings.dataPath.isEmpty() && settings.fileSystem.isSet()))
        folders.insert (folders.begin(), settings.dataPath);
    return folders;
}

CoreString cacheFolderOf (const LibrarySettings& settings)
{
    return CoreString::concat (settings.dataPath, settings.cacheSubPath);
}

bool isCacheEnabled (const LibrarySettings& settings)
{
    return settings.useCache && ! settings.fileSystem.isSet();
}

std::optional<CoreString> setupContainerOf (const LibrarySettings& settings, std::string_view subFolder)
{
    const auto name = CoreString (platform::trimAscii (subFolder)).toUpper();
    const auto extension = name.view().find (texts::setupExtension);
    if (extension == std::string_view::npos)
        return {};
    return CoreString::concat (settings.virelSubPath,
                               name.view().substr (0, extension + texts::setupExtension.size()));
}

CoreString groupKey (const LibrarySettings& settings, std::string_view category)
{
    constexpr std::size_t shortLength = 3;

    // Trimmed after the cut as well: no document would bring the blank of "EQ " back.
    auto key = platform::trimAscii (category);
    if (! settings.noCategoryTruncation)
        key = platform::trimAscii (key.substr (0, shortLength));
    return CoreString (key).toUpper();
}

Categories categoriesOf (const LibrarySettings& settings, const CoreNode& program)
{
    Categories categories;
    for (std::size_t level = 0; level < categories.size(); ++level)
        categories[level] = groupKey (settings, program.getText (kCategoryKeys[level]));
    return categories;
}

bool hasExtension (std::string_view path, std::string_view extension)
{
    return platform::equalsIgnoringCase (splitPath (path).extension, extension);
}

CoreString renamedProgramFile (std::string_view file, std::string_view newName)
{
    for (const auto known : { texts::xmlExtension, texts::programExtension, texts::pluginProgramExtension })
        if (hasExtension (newName, known))
        {
            newName.remove_suffix (known.size());
            break;
        }

    const bool isPacked = hasExtension (file, texts::programExtension);
    const CoreString extension = isPacked ? texts::programExtension : texts::xmlExtension;
    return CoreString::concat (newName, extension.toLower());
}
} // namespace vorlan
