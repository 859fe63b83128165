// A processor's state as a host keeps it.
#include "engine/processor/state/state_chunk.h"

#include "engine/documents/keywords/keywords.h"
#include "engine/documents/merging/tree_merge.h"
#include "engine/processor/audio/block/block_dispatch.h"
#include "engine/processor/state/parameter_memory.h"
#include "engine/runtime/log/engine_log.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
namespace
{
constexpr int kLazyParameters = 10;
constexpr std::int32_t kModesWithFileName[] = { 4, 6 };

CoreString mixKey (int parameter)
{
    return CoreString::concat (keyword::mix, intToText (parameter + 1));
}

bool isNoChunk (const CoreString& text)
{
    return text.trimmed() == texts::noChunk;
}

bool isUsable (const CoreString& text)
{
    if (isNoChunk (text))
        return true;

    const auto root = readTreeOrNull (text);
    return root != nullptr && root->findChild (keyword::setup) != nullptr;
}

class [[nodiscard]] RaisedFlag
{
public:
    explicit RaisedFlag (std::atomic<bool>& flagToRaise) : flag (flagToRaise) { flag = true; }
    ~RaisedFlag() { flag = false; }
    RaisedFlag (const RaisedFlag&) = delete;
    RaisedFlag& operator= (const RaisedFlag&) = delete;

private:
    std::atomic<bool>& flag;
};
} // namespace

CoreString StateChunk::getChunk (bool lazy)
{
    return takeChunk (lazy, true);
}

CoreString StateChunk::takeChunk (bool lazy, bool withSetupLists)
{
    const AudioGate::ProgramHold hold (parts.gate);
    const auto text = lazy && ! parts.status.booting ? lazyChunk (withSetupLists) : programChunk();
    engineLog ({ "getck:", text }, 0, 7);
    lastChunk.set (text);
    return text;
}

CoreString StateChunk::lazyChunk (bool withSetupLists)
{
    const std::int32_t location = parts.status.currentLocation;
    CoreXml_ chunk;
    chunk.resetToElement (keyword::setup);
    auto& setup = *chunk.root()->findChild (keyword::setup);

    if (recordsSelection)
    {
        if (std::ranges::count (kModesWithFileName, chunkMode.load()) > 0)
            setup.addChild (keyword::originalFileName)
                .addChild (parts.library.locationProgramFile (location).name);
        setup.addChild (keyword::selectedProgram).addChild (CoreNode::fromInt (std::max (location, 0)));
    }
    setup.addChild (lazyValues());
    if (withSetupLists)
        addSetupLists (setup, location);
    return chunk.toText (false, false);
}

// Adds all entries of the setup lists, or with CHUNKADDONSETUP only that of the location.
void StateChunk::addSetupLists (CoreNode& setup, std::int32_t location) const
{
    const auto& lists = parts.setupLists.setupDocument();
    if (! lists.isSet())
        return;

    const auto number = intToText (location);
    if (! parts.settings.chunkAddonSetup)
        copyKeywordTree (*lists->root(), setup.addChild (keyword::patch));
    else if (containsKeyValue (lists->root(), keyword::sequence, number))
        mergeKeywordTree (lists->root(), setup.addChild (keyword::patch), keyword::sequence, number);
}

// The plain values of the active parameters: MIX from -1 to 1, the two gains from 0 to 1.
CoreNode::Owned StateChunk::lazyValues() const
{
    auto values = CoreNode::fromText (keyword::programLazy);
    for (int index = 0; index < kLazyParameters; ++index)
        if (const auto parameter = parts.program.hostParameterRef (index); parameter->isActive())
            values->addChild (mixKey (index))
                .addChild (CoreNode::fromDouble (flushSubnormal (parameter->plain())));

    values->addChild (keyword::forceRate).addChild (CoreNode::fromInt (parts.status.sampleRate));
    return values;
}

CoreString StateChunk::programChunk()
{
    const auto& loads = parts.loader.loads;
    if (! loads.pluginProgram && (parts.status.booting || loads.requestedProgramMissing))
        return texts::noChunk;

    try
    {
        // While a chunk is being set, the location already holds the new program, though the old one still
        // plays.
        if (! inProgress)
            parts.store.storeInLibrary();
        if (parts.status.programChanged)
            return parts.library.locationToProgramTree (parts.status.currentLocation, false,
                                                        parts.setupLists.setupDocument());
    }
    catch (const std::exception& error)
    {
        engineLogError ({ "the state can't be saved: ", error.what() }, 1);
    }
    return texts::noChunk;
}

void StateChunk::setChunk (std::string_view bytes, bool delayed)
{
    const auto text = upToZero (bytes);
    if (text.size() > kLargestChunk || ! isUsable (text))
        return;

    if (delayed)
    {
        delayedChunk.set (text);
        return;
    }

    const CoreLock::Hold hold (chunkLock);
    engineLog ({ "setck:", intToText (std::int32_t (bytes.size())), "-0" }, 0, 7);

    const RaisedFlag raised (inProgress);
    if (! parts.boot.completeBootIfPending())
        apply (text);
}

void StateChunk::apply (CoreString text)
{
    parts.status.programChanged = true;
    if (auto snapshot = rateSnapshot.take(); ! snapshot.isEmpty())
    {
        reloadListedLocation();
        text = std::move (snapshot);
    }

    if (! isNoChunk (text))
    {
        const auto& settings = parts.settings;
        const auto found = import (text);
        const bool ignored =
            found.ignored || settings.chunkIgnore || (found.lazyFound && settings.chunkIgnoreLazy);
        if (! ignored && found.lazyFound)
            recallLazy (text, found.location);
        else if (! ignored && found.location >= 0)
            recallProgram (found.location);
    }
    else if (parts.setupLists.takePendingReload())
    {
        reloadAfterSetupList();
        return;
    }
    engineLog ({ "setck:", text }, 0, 7);
}

void StateChunk::reloadAfterSetupList()
{
    const AudioGate::DryHold dry (parts.gate);
    const auto memory = ParameterMemory::all (parts.program);
    const auto& missing = parts.loader.loads.requestedProgramMissing;

    const bool keepsValues = parts.settings.addonReplaceRecall && ! missing;
    if (keepsValues)
        memory.remember();
    parts.loader.selectProgram (parts.status.currentLocation);
    if (keepsValues && ! missing)
    {
        memory.restore();
        updateStretch();
    }
}

void StateChunk::updateStretch()
{
    const AudioGate::Pause pause (parts.gate);
    parts.program.updateStretch (parts.settings.bpmDefault);
}

ImportResult StateChunk::import (std::string_view text)
{
    const auto fillLocations = [&] (bool stopAtPatch)
    {
        const AudioGate::ProgramHold hold (parts.gate);
        return parts.library.locationFromProgramTree (
            text,
            { .keepSequence = parts.settings.keepSequence, .resolveLazy = true, .stopAtPatch = stopAtPatch });
    };

    auto found = fillLocations (true);
    if (! found.patch.isSet())
        return found;

    // The lists come first: they fill their locations from the files, and the chunk's own program, with its
    // edits, goes on top. Only now does its name lead to its location.
    parts.setupLists.applySetupText (found.patch->toText (false, false), true);
    return fillLocations (false);
}

// The chunk's lists may just have given the location another program.
bool StateChunk::isPlaying (std::int32_t location) const
{
    const AudioGate::ProgramHold hold (parts.gate);
    return location == parts.status.currentLocation && parts.store.playsCurrentLocation();
}

void StateChunk::recallLazy (std::string_view text, std::int32_t location)
{
    const auto root = readTreeOrNull (text);
    const auto* values = root->findChild (keyword::setup)->findChild (keyword::programLazy);
    if (values == nullptr)
        return;

    // The output stays dry until the chunk's values are set, so that the program is never heard with its own.
    const AudioGate::DryHold dry (parts.gate);
    auto& settings = parts.settings;

    if (settings.chunkFirstLazyForcedRate.exchange (false) && values->hasValue (keyword::forceRate))
        parts.sampleRates.forceRate (values->getIntOr (keyword::forceRate, 0));

    if (location >= 0 && ! (settings.lazyOptimization && isPlaying (location)))
        parts.loader.selectProgram (
            location, { .load = { .keepParameters = settings.noMemory }, .tolerateMissing = true });

    for (int index = 0; index < kLazyParameters; ++index)
        if (const auto key = mixKey (index); values->hasValue (key))
            parts.program.hostParameterRef (index)->setPlain (values->getDouble (key), true);
    updateStretch();

    if (settings.lazyOptimization)
    {
        const AudioGate::DryPause pause (parts.gate);
        parts.dispatch.resetBuffers();
    }
}

void StateChunk::recallProgram (std::int32_t location)
{
    const AudioGate::DryHold dry (parts.gate);
    const bool forcesRate = ! parts.settings.disableForceRate;
    const SelectOptions options { .load = { .applyForcedRate = forcesRate },
                                  .tolerateMissing = true,
                                  .evenIfPlaying = true };

    // This call takes the alternative name out of the location until the loads are done. With it, they would
    // look for a file for the sample rate, which would replace the chunk's program.
    const auto alternativeName = parts.library.locationAlternativeFileName (location);

    parts.loader.selectProgram (location, options);
    if (forcesRate && parts.settings.dynamicRateConversionType != 0 && parts.sampleRates.forceProgramsRate())
        parts.loader.selectProgram (location, options);

    parts.library.setLocationAlternativeFileName (location, alternativeName);
}

// The program's edits stay in its location, for a rate without a variant.
void StateChunk::reloadListedLocation()
{
    {
        const AudioGate::ProgramHold hold (parts.gate);
        parts.store.storeInLibrary();
    }
    parts.loader.reloadListedLocation();
}

// The setup lists stay out of both chunks for a new rate: they are in force already, and would read the
// program's file over its edits.
void StateChunk::reloadForRate()
{
    const AudioGate::DryHold dry (parts.gate);
    const auto chunk = takeChunk (true, false);
    reloadListedLocation();
    setChunk (chunk, false);
}

void StateChunk::takeRateSnapshot()
{
    if (! rateReloadPending)
        return;

    rateSnapshot.set (takeChunk (true, false));
    rateReloadPending = false;
}
} // namespace vorlan
