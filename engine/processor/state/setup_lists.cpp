// The lists that are laid over a processor's library while it runs.
#include "engine/processor/state/setup_lists.h"

#include "engine/documents/formats/xml_text.h"
#include "engine/documents/keywords/keywords.h"
#include "engine/documents/merging/sequence_merge.h"
#include "engine/runtime/files/folders.h"
#include "engine/runtime/files/paths.h"
#include "engine/runtime/files/text_files.h"

namespace vorlan
{
SetupLists::SetupLists (const Configuration& processorConfiguration, const ProcessorStatus& processorStatus,
                        AudioGate& audioGate, ProgramLibrary& programs)
    : configuration (processorConfiguration), status (processorStatus), gate (audioGate), library (programs)
{
}

bool SetupLists::applySetupText (std::string_view text, bool quiet)
{
    if (text.empty() || text == texts::none)
        return false;

    const AudioGate::ProgramHold hold (gate);
    remember (text);

    const auto& settings = configuration.settings;
    const bool changed = library.applyListText (text, status.currentLocation, settings.defaultRateKhz,
                                                settings.forcedRateKhz, settings.lazyLoading);
    if (quiet)
        return false;

    if (changed)
        reloadPending = true;
    return changed || reloadPending;
}

void SetupLists::remember (std::string_view text)
{
    // Entries are matched by their numbers as raw texts, with all blanks. Once written and read again, the
    // numbers from a file have the same blanks as those from a state chunk.
    auto list = readTreeOrNull (writeXmlText (readTreeOrNull (text).get()));
    if (list == nullptr || list->findChild (keyword::setup) == nullptr)
        return;

    if (document.isSet())
    {
        mergeBySequence (list.get(), document->root(), keyword::setup);
        return;
    }
    document = CoreRef<CoreXml_>::make();
    document->setRoot (std::move (list));
}

bool SetupLists::reloadLibraryList (std::string_view name)
{
    return applySetupText (readList (name), false);
}

CoreString SetupLists::readList (std::string_view name) const
{
    const auto setupFolder =
        CoreString::concat (configuration.settings.dataPath, configuration.settings.setupSubPath);

    for (const auto& folder : { setupFolder, configuration.paths.addonFolder })
    {
        if (folder.isEmpty() || ! fileExists (folder, name))
            continue;

        const auto path = CoreString::concat (folder, name);
        return fileExtension (fileName (name)) == texts::setupExtension ? readListOfContainer (path)
                                                                        : readFileText (path);
    }
    return texts::none;
}

CoreString SetupLists::readListOfContainer (const CoreString& path) const
{
    const auto item = [this]
    {
        const AudioGate::ProgramHold hold (gate);
        return configuration.settings.setupRomName;
    }();

    CoreFsys container (configuration.pool);
    if (! container.load (path, item))
        return texts::none;
    return container.readItemText (item).value_or (texts::none);
}
} // namespace vorlan
