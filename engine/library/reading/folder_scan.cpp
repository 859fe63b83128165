// Finds the programs that lie in a library's folders and containers.
#include "engine/library/reading/folder_scan.h"

#include "engine/documents/keywords/constant_texts.h"
#include "engine/library/library_names.h"
#include "engine/library/reading/list_loader.h"
#include "engine/runtime/files/paths.h"
#include "engine/runtime/files/text_files.h"
#include "engine/runtime/log/engine_log.h"
#include "engine/runtime/text/text_editing.h"
#include "engine/storage/container_tools.h"
#include "platform/letter_case.h"

#include <set>
#include <unordered_set>

namespace vorlan
{
namespace
{
constexpr int kLogLevel = 3;

std::string upperCased (std::string_view text)
{
    return CoreString (text).toUpper().text();
}

std::string stemOf (std::string_view name, std::string_view extension)
{
    return upperCased (name.substr (0, name.size() - extension.size()));
}

// The program folder may also be that of the lists or the caches, whose own files are no programs.
bool isOneOfOurLists (std::string_view name)
{
    return platform::equalsIgnoringCase (name, texts::bootScanCacheFile)
           || platform::equalsIgnoringCase (name, texts::secondLevelCacheFile);
}

// Gathers names of four forms: "FOO", "PRE 1.5.xml", "BANK.V2S/LEAD.V2P" and "SYNTH.vcp".
class Scan
{
public:
    Scan (const LibrarySettings& settingsToUse, FileFinder& finderToUse)
        : settings (settingsToUse), finder (finderToUse)
    {
    }

    std::set<std::string> run() &&
    {
        for (const auto& dataFolder : dataFoldersOf (settings))
        {
            noteProgramFiles (CoreString::concat (dataFolder, settings.programSubPath));
            if (! settings.virelSubPath.isEmpty())
                addSetupContainers (CoreString::concat (dataFolder, settings.virelSubPath));
            if (! settings.virelPluginSubPath.isEmpty())
                addPlugins (CoreString::concat (dataFolder, settings.virelPluginSubPath),
                            keyword::virelPluginSubPath);
        }
        if (settings.virelPluginPath != texts::none)
            addPlugins (settings.virelPluginPath, keyword::virelPluginPath);

        addProgramFiles();
        return std::move (found);
    }

private:
    void noteProgramFiles (std::string_view folder)
    {
        for (const auto& name : finder.namesIn (folder, texts::xmlExtension))
            if (! isOneOfOurLists (name))
                extensionByStem.try_emplace (stemOf (name, texts::xmlExtension), texts::xmlExtension);
        for (const auto& name : finder.namesIn (folder, texts::programExtension))
            extensionByStem[stemOf (name, texts::programExtension)] = texts::programExtension;
    }

    // Without its extension "Pre 1.5" would seem to have one, and a list would drop the blank of "Pre ".
    void addProgramFiles()
    {
        for (const auto& [stem, extension] : extensionByStem)
        {
            const bool needsExtension = stem.find ('.') != stem.npos || stem.ends_with (' ');
            if (! stem.empty())
                found.insert (needsExtension ? stem + CoreString (extension).toLower().text() : stem);
        }
    }

    void addSetupContainers (const CoreString& folder)
    {
        for (const auto& container : listAndLog (folder, texts::setupExtension, keyword::virelSubPath))
        {
            CoreNodeList<CoreString> items;
            listContainerItemsOfType (settings.pool, CoreString::concat (folder, container),
                                      texts::programExtension, items);
            items.forEach ([&] (const CoreString& item)
                           { found.insert (upperCased (container + '/' + item.text())); });
        }
    }

    void addPlugins (std::string_view folder, std::string_view key)
    {
        const auto extension = CoreString (texts::pluginProgramExtension).toLower();
        for (const auto& name : listAndLog (folder, texts::xmlExtension, key))
            found.insert (stemOf (name, texts::xmlExtension) + extension.text());
    }

    std::vector<std::string> listAndLog (std::string_view folder, std::string_view extension,
                                         std::string_view key)
    {
        auto names = finder.namesIn (folder, extension);
        engineLog (
            { key, ":", forwardSlashes (folder), "-", intToText (int (names.size())), "-*", extension }, 0,
            kLogLevel);
        return names;
    }

    const LibrarySettings& settings;
    FileFinder& finder;
    std::map<std::string, std::string_view> extensionByStem;
    std::set<std::string> found;
};

std::unordered_set<std::string> baseNamesIn (const ProgramEntryList& locations)
{
    std::unordered_set<std::string> names;
    locations.forEachUsed ([&] (int, const ProgramEntry& entry)
                           { names.insert (upperCased (splitPath (entry.originalFileName).name)); });
    return names;
}

void saveIfChanged (const CoreXml_& list, const CoreString& path)
{
    const auto text = list.toText (true, false);
    const auto head = CoreString::concat (texts::xmlDeclaration, texts::generatorLine);
    if (readWholeFile (path) != CoreString::concat (head, text))
        writeDocumentFile (path, text, false);
}
} // namespace

CoreString scanForPrograms (const LibrarySettings& settings, const ProgramEntryList& locations,
                            FileFinder& finder)
{
    const auto known = baseNamesIn (locations);
    const auto found = Scan (settings, finder).run();

    CoreXml_ list;
    list.resetToElement (keyword::setup);

    int sequence = 0;
    std::string_view previous;
    for (const std::string_view path : found)
    {
        if (path.find (texts::tagOpen) != path.npos)
            continue;

        const auto folder = platform::folderPartOf (path), name = path.substr (folder.size());

        // A second "LEAD.V2P" in a row, from another container, is left out. This must stay so: projects
        // store the numbers of locations, and a longer list would move the programs behind it.
        if (name != std::exchange (previous, name) && name != texts::nullKeyword
            && ! known.contains (std::string (splitPath (name).name)))
            appendListEntry (list,
                             { .program = { .fileName = name, .setup = folder }, .sequence = sequence++ });
    }

    saveIfChanged (
        list,
        CoreString (settings.dataPath).append (settings.setupSubPath).append (texts::bootScanCacheFile));
    return list.toText (false, false);
}
} // namespace vorlan
