// Where a processor's files are.
#include "engine/processor/configuration/data_paths.h"

#include "engine/documents/keywords/keywords.h"
#include "engine/runtime/files/folders.h"
#include "engine/runtime/files/paths.h"
#include "engine/runtime/files/system_places.h"
#include "engine/runtime/numbers/day_numbers.h"
#include "engine/runtime/numbers/random_numbers.h"

namespace vorlan
{
namespace
{
CoreString withSeparator (std::string_view folder)
{
    return CoreString::concat (folder, folder.ends_with ('/') || folder.ends_with ('\\') ? "" : texts::slash);
}

CoreString registryTextOf (const CoreNode& master)
{
    if (! master.hasValue (keyword::registryKey))
        return texts::none;
    return readMachineRegistryText (master.getText (keyword::registryKey),
                                    master.getText (keyword::registryDataPath));
}

bool namesContainer (std::string_view path)
{
    return fileExtension (path) == texts::setupExtension;
}

CoreString skinByChance (std::string_view folder)
{
    const auto skins = listDirectory (folder, CoreString::concat ("*", texts::setupExtension), "*");
    if (skins.isEmpty())
        return "";

    RandomGenerator chance { std::uint32_t (std::int64_t (nowInDays() * 1e7)) };
    return skins[(skins.size() - 1) * std::size_t (chance.next()) / RandomGenerator::kLargest];
}

std::vector<CoreString> findMergeSkinAddons (const ProcessorSettings& settings, bool inContainer)
{
    if (settings.mergeSkinSubPath.isEmpty())
        return {};

    auto root = inContainer ? replaceExtension (settings.dataPath, "")
                            : CoreString::concat (settings.dataPath, settings.skinSubPath)
                                  .append (settings.mergeSkinRootName);
    root.append (texts::mergeSkinSuffix);

    const auto folder = forwardSlashes (fileFolder (root).append (settings.mergeSkinSubPath));
    const auto pattern = CoreString::concat (fileName (root, true), "*");

    std::vector<CoreString> addons;
    for (const auto& name : listDirectory (folder, pattern, pattern))
        addons.push_back (CoreString::concat (folder, name));
    return addons;
}
} // namespace

void DataPaths::resolveDataPath (const CoreNode& master, ProcessorSettings& settings,
                                 std::string_view moduleFolder, const CoreRef<CoreFsys>& given,
                                 bool configuredByText)
{
    for (int i = 0, count = master.countChildren (keyword::alternativeDataPath); i < count; ++i)
    {
        alternativeDataPaths.push_back (master.getNthValue (keyword::alternativeDataPath, i));
        dataFolders.insertUnique (forwardSlashes (alternativeDataPaths.back()));
    }

    const auto registryText = registryTextOf (master);
    isConfigured = master.findChild (keyword::dataPath) != nullptr || registryText != texts::none;
    if (! isConfigured)
        return;

    auto& path = settings.dataPath;
    path = forwardSlashes (master.getText (keyword::dataPath));
    if (path.isEmpty() && registryText != texts::none)
        path = forwardSlashes (registryText).trimmed();
    if (path.isEmpty())
        path = withSeparator (moduleFolder);

    if (! given.isSet() || ! namesContainer (path))
        return;

    if (! configuredByText)
        path = alternativeDataPaths.empty() ? withSeparator (moduleFolder).append (path)
                                            : alternativeDataPaths.front();

    given->setBaseFolder (fileFolder (path));
    given->load (path, texts::none, true);
    if (namesContainer (path))
        resourceFileSystem = given;
}

void DataPaths::derive (const ProcessorSettings& settings, std::string_view moduleFolder)
{
    const auto& dataPath = settings.dataPath;
    isContainer = namesContainer (dataPath);

    chosenSkin = settings.skinName.isEmpty()
                     ? skinByChance (CoreString::concat (dataPath, settings.skinSubPath))
                     : settings.skinName;
    if (isContainer)
        alternateSkinFile = settings.alternateSkinName.isEmpty()
                                ? insertBeforeExtension (dataPath, texts::skinSuffix)
                                : fileFolder (dataPath).append (settings.alternateSkinName);
    mergeSkinAddons = findMergeSkinAddons (settings, isContainer);

    if (! settings.addonSubPath.isEmpty())
        addonFolder = forwardSlashes (CoreString::concat (moduleFolder, settings.addonSubPath));
}
} // namespace vorlan
