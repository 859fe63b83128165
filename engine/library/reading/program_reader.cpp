// Fills a location from its program's file, after a look at what the file is.
#include "engine/library/reading/program_reader.h"

#include "engine/documents/formats/xml_text.h"
#include "engine/documents/keywords/constant_texts.h"
#include "engine/library/library_names.h"
#include "engine/runtime/files/paths.h"
#include "engine/runtime/files/text_files.h"
#include "engine/runtime/log/engine_log.h"

namespace vorlan
{
namespace
{
constexpr int kFileErrorLevel = 2;

const CoreNode* sectionOf (const CoreNode::Owned& root, std::string_view key)
{
    return root != nullptr ? root->findChild (key) : nullptr;
}

// "Hall [Reverbs]" gives "Reverbs".
std::optional<std::string_view> bracketedPartOf (std::string_view name)
{
    const auto open = name.find ('[');
    if (open == name.npos)
        return {};

    name.remove_prefix (open + 1);
    return name.substr (0, name.find (']'));
}
} // namespace

ProgramReader::ProgramReader (const LibrarySettings& settingsToUse, FileFinder& finderToUse,
                              const DataFolders& foldersToUse, LocationCaches& cachesToUse)
    : settings (settingsToUse), finder (finderToUse), dataFolders (foldersToUse), caches (cachesToUse)
{
}

bool ProgramReader::readProgramFile (ProgramEntry& entry, ListedProgram listed, bool bracketCategory)
{
    entry.originalFileName = dataFolders.completeProgramName (listed.fileName);
    entry.setup = std::move (listed.setup);
    entry.patch = std::move (listed.patch);
    entry.vectorFileName = texts::none;
    entry.programText.reset();

    const bool isPlugin =
        hasExtension (entry.originalFileName, texts::pluginProgramExtension) && findPluginDocument (entry);
    const auto pluginDocument = entry.containerPath;

    const bool wasRead = readDocument (entry, bracketCategory) || isPlugin;

    // Which file a name without an extension stands for can't be told while that file is away.
    if (! wasRead)
        entry.originalFileName = std::move (listed.fileName);
    if (entry.vectorFileName == texts::none)
        entry.vectorFileName = entry.originalFileName;
    if (! wasRead)
        return false;

    entry.used = true;
    entry.cached = false;
    entry.pluginProgram = isPlugin;
    if (isPlugin)
        entry.containerPath = pluginDocument;
    else
        caches.writeLocationCache (entry);
    return true;
}

void ProgramReader::registerLazyLocation (ProgramEntry& entry, const ListedProgram& listed)
{
    entry.used = entry.cached = true;
    entry.name = fileName (listed.fileName, true);
    entry.originalFileName = entry.vectorFileName = listed.fileName;
    entry.programPath = texts::none;
    entry.setup = listed.setup;
    entry.patch = listed.patch;
}

void ProgramReader::readIfDeferred (ProgramEntry& entry)
{
    if (entry.used && entry.cached)
        readProgramFile (entry, { entry.originalFileName, entry.setup, entry.patch });
}

void ProgramReader::readIfContainerUnknown (ProgramEntry& entry)
{
    const bool mayHaveOne = setupContainerOf (settings, entry.setup)
                            || hasExtension (entry.originalFileName, texts::pluginProgramExtension);
    if (mayHaveOne && entry.containerPath.isEmpty())
        readIfDeferred (entry);
}

void ProgramReader::findContainer (ProgramEntry& entry)
{
    const auto& name = entry.originalFileName;
    const bool mayLieInOne = hasExtension (name, texts::programExtension) && ! settings.fileSystem.isSet();
    const auto container = mayLieInOne ? setupContainerFor (entry) : CoreRef<CoreFsys>();

    const auto holds = [&] (const CoreString& file)
    { return container.isSet() && container->hasItem (fileName (file)); };

    // A renamed program is still recognised by its vector file. A loose program goes before one in a
    // container.
    const bool isContained =
        holds (name) || holds (replaceExtension (entry.vectorFileName, texts::vectorExtension));
    if (! isContained || dataFolders.findProgram (name))
        entry.containerPath = "";
}

// The document only has to be there: nothing is read from it.
bool ProgramReader::findPluginDocument (ProgramEntry& entry)
{
    const auto name = fileName (entry.originalFileName, true);
    const auto document = CoreString::concat (name, texts::xmlExtension);
    const auto inDataFolder = CoreString::concat (settings.virelPluginSubPath, document);
    const auto elsewhere = CoreString::concat (settings.virelPluginPath, document);

    if (const auto found = dataFolders.find (inDataFolder))
        entry.containerPath = CoreString::concat (found->folder, inDataFolder);
    else if (settings.virelPluginPath != texts::none && finder.find (elsewhere))
        entry.containerPath = elsewhere;
    else
        return false;

    entry.originalFileName = fileName (entry.originalFileName);
    entry.name = name;
    entry.category[0] = texts::vrpTag;
    return true;
}

// One file that is too large for memory must not end the list, and with it the boot.
bool ProgramReader::readDocument (ProgramEntry& entry, bool bracketCategory)
{
    try
    {
        const bool isPacked = hasExtension (entry.originalFileName, texts::programExtension);
        return orOutOfMemory ([&]
                              { return isPacked ? readPacked (entry) : readLoose (entry, bracketCategory); });
    }
    catch (const CoreAnsx&)
    {
        return false;
    }
}

bool ProgramReader::readPacked (ProgramEntry& entry)
{
    auto path = CoreString::concat (settings.programSubPath, entry.originalFileName);
    auto parent = settings.fileSystem;
    const auto loose = parent.isSet() ? std::nullopt : dataFolders.find (path);

    const bool isInSetupContainer = ! parent.isSet() && ! loose;
    if (isInSetupContainer)
    {
        parent = setupContainerFor (entry);
        path = fileName (path);
        if (! parent.isSet())
            return false;
    }

    const auto programPath = loose ? CoreString::concat (loose->folder, path) : path;
    if (settings.programContainer.isSet() && settings.programContainer->hasItem (fileName (path)))
        parent = settings.programContainer;
    else if (parent.isSet() && ! parent->hasItem (path))
        return false;

    CoreFsys container (settings.pool);
    const auto item = replaceExtension (path, texts::xmlExtension);
    if (! container.load (loose ? loose->pathOnDisk : path, item, false, parent))
        return false;

    const auto root = readTreeOrNull (container.readItemText (item).value_or (texts::none));
    const auto* program = sectionOf (root, keyword::program);
    if (program == nullptr)
    {
        engineLogFileError (programPath, kFileErrorLevel);
        return false;
    }

    describe (entry, *program);
    if (isInSetupContainer)
        entry.category = { texts::vruTag, entry.category[0], entry.category[1] };
    else
        entry.containerPath = "";
    entry.vectorFileName = program->getTextOr (keyword::vectorFileName, texts::none);
    entry.programPath = programPath;
    entry.setDocument (writeXmlText (root.get()));
    return true;
}

bool ProgramReader::readLoose (ProgramEntry& entry, bool bracketCategory)
{
    auto path = CoreString::concat (settings.programSubPath, entry.originalFileName);
    std::optional<CoreString> text;
    if (const auto found = dataFolders.find (path))
    {
        text = readFileText (found->pathOnDisk);
        path = CoreString::concat (found->folder, path);
    }
    else if (settings.fileSystem.isSet())
        text = settings.fileSystem->readItemText (path);
    if (! text)
        return false;

    const auto root = readTreeOrNull (*text);
    if (const auto* program = sectionOf (root, keyword::program))
        describe (entry, *program);
    else
    {
        engineLogFileError (path, kFileErrorLevel);
        if (sectionOf (root, keyword::setup) == nullptr)
            return false;

        // A setup document, which is how a preset is stored, has only its file's name to go by.
        entry.name = fileName (entry.originalFileName, true);
        if (const auto category = bracketedPartOf (entry.name); category && bracketCategory)
            entry.category[0] = *category;
    }

    entry.programPath = path;
    entry.containerPath = "";
    entry.setDocument (writeXmlText (root.get()));
    return true;
}

void ProgramReader::describe (ProgramEntry& entry, const CoreNode& program) const
{
    entry.name = program.getText (keyword::name);
    entry.description = program.getText (keyword::description);
    entry.vendor = program.getText (keyword::vendor);
    entry.category = categoriesOf (settings, program);
}

// The setup container that the entry's sub-folder names, else the one that the program was read from before.
CoreRef<CoreFsys> ProgramReader::setupContainerFor (ProgramEntry& entry)
{
    if (const auto named = setupContainerOf (settings, entry.setup))
        if (const auto found = dataFolders.find (*named))
            entry.containerPath = CoreString::concat (found->folder, *named);
    return entry.containerPath.isEmpty() ? CoreRef<CoreFsys>() : openSetupContainer (entry.containerPath);
}

CoreRef<CoreFsys> ProgramReader::openSetupContainer (const CoreString& path)
{
    const auto [known, isNew] = setupContainers.try_emplace (path.text());
    if (const auto onDisk = isNew ? finder.find (path) : std::nullopt)
    {
        // With the file itself as its base folder, no loose file can pass for one of its items.
        const auto container = CoreRef<CoreFsys>::make (settings.pool, *onDisk + '/');
        if (container->loadFile (*onDisk))
            known->second = container;
    }
    return known->second;
}
} // namespace vorlan
