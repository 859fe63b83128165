// All that an engine instance consists of below its effect object: core, skin and panel.
#include "engine/instance/effect/engine_context.h"

#include "engine/documents/keywords/constant_texts.h"
#include "engine/documents/merging/patch_list.h"
#include "engine/instance/bridge/start_record.h"
#include "engine/instance/core/hosted_setup.h"
#include "engine/panel/pages/common/engine_lists.h"
#include "engine/runtime/files/paths.h"
#include "engine/runtime/files/system_places.h"
#include "engine/runtime/log/engine_log.h"

namespace vorlan
{
namespace
{
ProcessorArguments originOf (const ContextArguments& arguments)
{
    ProcessorArguments origin { .pool = CoreRef<CorePool>::make(), .sampleRate = arguments.sampleRate };
    origin.container = CoreRef<CoreFsyt>::make (origin.pool);

    if (arguments.documentPath != texts::none)
    {
        origin.moduleFolder = fileFolder (arguments.documentPath);
        origin.configFileName = fileName (arguments.documentPath);
    }
    else if (const auto* record = arguments.startRecord;
             record != nullptr && record->engineFolder != texts::none)
    {
        origin.moduleFolder = record->engineFolder;
        origin.configFileName = record->configurationName;
        if (record->sampleRate > 0)
            origin.sampleRate = record->sampleRate;
    }
    else
        origin.configFileName = moduleNameAndFolder (origin.moduleFolder);
    return origin;
}

std::vector<CoreString> skinAddOns (EngineVariables& core)
{
    const auto count = std::min (core.getbi (IntId::mergeSkinCount), kLongestList);

    std::vector<CoreString> paths;
    for (std::int32_t index = 0; index < count; ++index)
    {
        auto path = core.getbs (TextId::mergeSkin, element (index));
        if (path.isEmpty() || path == texts::none) // beyond the last one, or from a broken link
            break;
        paths.push_back (std::move (path));
    }
    return paths;
}
} // namespace

EngineContext::EngineContext (const ContextArguments& arguments, PanelHost& host)
    : origin (originOf (arguments)),
      sharesCore (arguments.startRecord != nullptr && arguments.startRecord->engineCore.isSet()),
      engineCore (sharesCore ? arguments.startRecord->engineCore : makeCore (arguments.factory)),
      dataInContainer (engineCore->getbb (BoolId::dataInContainer))
{
    if (arguments.mayConnect && ! sharesCore && origin.sampleRate != 0)
        connectIfConfigured();

    const auto* record = arguments.startRecord;
    loadedSkin = loadSkin (record != nullptr ? record->skinFileName.view() : texts::none);

    const auto lastFontSet = std::int16_t (skin().description.fontSetCount() - 1);
    if (lastFontSet < engineCore->getbh (ShortId::fontColour))
        engineCore->setbh (ShortId::fontColour, lastFontSet);

    ownPanel = std::make_unique<CoreDsif> (*engineCore, host, loadedSkin,
                                           BlinkTiming { platform::millisecondClock() },
                                           ! dataInContainer && ! sharesCore);

    // Description and images have been read from these two.
    loadedSkin->document.freeTree();
    loadedSkin->container.reset();

    panel().notifyHost (EngineOpcode::open);
    handSkinToCore();
}

EngineContext::~EngineContext()
{
    ownPanel.reset();
    engineCore->sharedSlotObject()->logStatistics();
}

CoreRef<EngineCore> EngineContext::makeCore (const ProcessorFactory& factory) const
{
    const auto made = CoreRef<EngineCore>::make (origin, factory);

    // All read the one configuration, each its own SETUP section and its own list of programs.
    const auto firstListName = made->getbs (TextId::setupRomName);
    for (int number = 2, count = made->getbh (ShortId::setupCount); number <= count; ++number)
        made->addProcessor()->setbs (TextId::setupRomName, numberedListName (firstListName, number));

    made->getbb (BoolId::applyGridOrder);
    if (made->getbb (BoolId::routingFound))
    {
        made->setbb (BoolId::routingFound, false);
        made->getbb (BoolId::reorderSlots);
    }
    return made;
}

// From here on every variable is the server's, the paths of skin and add-ons too.
void EngineContext::connectIfConfigured()
{
    // A processor whose construction has failed answers every text as empty.
    const auto port = engineCore->getbs (TextId::engineServerPort);
    if (port == texts::nullKeyword || port.isEmpty())
        return;

    const auto address = engineCore->getbs (TextId::engineServerAddress).trimmed();
    const auto path = forwardSlashes (engineCore->getbs (TextId::configurationPath));
    const bool asksForRack = engineCore->getbb (BoolId::pexoraClient);
    const Registration registration { fileFolder (path), fileName (path), asksForRack };

    if (engineCore->connectToServer (address, port.toInt(), registration))
        serverLink = asksForRack ? ServerLink::rackClient : ServerLink::client;
    else
        engineLogError ({ "No engine server answers at ", address, ":", port, "; working locally" }, 1);
}

CoreRef<Skin> EngineContext::loadSkin (const CoreString& otherSkinName)
{
    auto& variables = engineCore->variables();
    const auto lastSlot = inInstance (std::int16_t (engineCore->slotCount() - 1));

    auto path = variables.getbs (TextId::skinPath, lastSlot);
    auto files = variables.getbb (BoolId::dataInContainer, lastSlot) ? origin.container : CoreRef<CoreFsys>();
    bool standsAlone = false;

    if (otherSkinName != texts::none)
    {
        const auto dataPath = variables.getbs (TextId::dataPath);
        const bool reloadsLibrary = dataInContainer && variables.getbb (BoolId::libraryReload, lastSlot);
        standsAlone = ! (otherSkinName.isEmpty() || reloadsLibrary)
                      || fileExtension (dataPath) != texts::setupExtension;

        if (standsAlone)
        {
            path = fileFolder (path).append (otherSkinName);
            files.reset();
            dataInContainer = false;
        }
        else
        {
            const auto reopened = CoreRef<CoreFsyt>::make (origin.pool);
            reopened->open (fileFolder (dataPath), fileName (dataPath));
            path = variables.getbs (TextId::skinName);
            files = reopened;
        }
    }

    const auto loaded = CoreRef<Skin>::make (
        origin.pool, path, files, CoreRef<PatchList>::make (variables.getbs (TextId::patchText)),
        standsAlone ? CoreString ("") : variables.getbs (TextId::alternateSkinFile),
        standsAlone ? std::vector<CoreString>() : skinAddOns (variables),
        variables.getbb (BoolId::enableAltShortcut));

    return dataInContainer && ! sharesCore && loaded->hasButtons ? CoreRef<Skin>::make() : loaded;
}

void EngineContext::handSkinToCore()
{
    engineCore->setControlMap (skin().description.routing);

    const auto& items = skin().description.slotMap;
    if (! items.anyGroup)
        return;

    for (int index = 0; index < items.itemCount; ++index)
        if (const auto& item = items.slots[index]; item.seqMapGroup >= 0)
            engineCore->setbi (IntId::combinationEntry, index, element (item.seqMapOffset, item.seqMapGroup));
    engineCore->setbv (CommandId::rebuildCombinations);
}
} // namespace vorlan
