// All that a processor takes from its configuration document.
#include "engine/processor/configuration/configuration.h"

#include "bridges/processor_state.h"
#include "engine/documents/formats/xml_text.h"
#include "engine/documents/keywords/keywords.h"
#include "engine/processor/configuration/setting_keys.h"
#include "engine/processor/configuration/setup_writer.h"
#include "engine/runtime/files/folders.h"
#include "engine/runtime/files/paths.h"
#include "engine/runtime/log/engine_log.h"
#include "engine/runtime/numbers/foreign_numbers.h"
#include "engine/runtime/numbers/integers.h"
#include "engine/runtime/text/text_editing.h"
#include "engine/stages/modulators/midi_controller_map.h"

namespace vorlan
{
namespace
{
constexpr int kMagicLength = 4;

void readMidiKeys (const CoreNode& section, MidiControllerMap& midiMap)
{
    for (int slot = 0; slot < MidiControllerMap::slotCount; ++slot)
    {
        const auto statusKey = CoreString::concat (keyword::midiStsMix, intToText (slot + 1));
        const auto controllerKey = CoreString::concat (keyword::midiCtrMix, intToText (slot + 1));
        if (section.hasValue (controllerKey))
            midiMap.editSlot (slot, section.getIntOr (statusKey, MidiMappingSlot().status),
                              section.getIntOr (controllerKey, 0));
    }
}

void logConfiguration (const ProcessorArguments& arguments, const ProcessorSettings& settings,
                       const BlockSizes& sizes)
{
    if (! engineLogWants (3))
        return;

    engineLog ({ arguments.moduleFolder, " - ", arguments.configFileName }, 0, 3);
    engineLog ({ texts::engineName, " ", texts::engineVersion }, 0, 3);
    if (settings.magic != texts::none)
        engineLog ({ keyword::magic, ":", settings.magic }, 0, 3);

    logSettings (settings, sizes, arguments.sampleRate);
    engineLog ({ "DELAY COMPENSATION:", intToText (sizes.delayCompensation) }, 0, 3);
    engineLog ({ "getNumThreads:", intToText (bridges::threadCount()) }, 0, 3);
}
} // namespace

Configuration::Configuration (const ProcessorArguments& arguments, MidiControllerMap& midiMap)
    : pool (arguments.pool), setupNumber (arguments.setupNumber), source (arguments)
{
    if (const auto* master = source.master())
    {
        settings.magic = master->getTextOr (keyword::magic, texts::none).view().substr (0, kMagicLength);
        paths.resolveDataPath (*master, settings, source.moduleFolder, arguments.container,
                               arguments.configText != texts::none);
    }
    for (const auto* section : sections())
        readSection (*section, midiMap);

    reconcileSettings (arguments.sampleRate);
    paths.derive (settings, source.moduleFolder);
    if (settings.ippThreads > 0)
        bridges::setThreadCount (settings.ippThreads);

    // The log shows none of the implied settings, so it is written before they are applied.
    setUpLog (arguments.quiet);
    logConfiguration (arguments, settings, sizes);
    applyImpliedSettings();

    rateForced = settings.forceInitRate != arguments.sampleRate;
    lookahead = sizes.lookAheadSamples;
    if (settings.routingRomName != texts::nullKeyword)
        routingFound = loadRouting() != ChannelFunctions::kNoDocument;
    savedEntries = setupEntries (*this, midiMap, settings.bpmDefault);
}

std::vector<const CoreNode*> Configuration::sections() const
{
    const auto* master = source.master();
    if (master == nullptr)
        return {};

    if (const auto* own = master->findChild (ownSectionName()))
        return { master, own };
    return { master };
}

bool Configuration::wasGiven (std::string_view key) const
{
    return std::ranges::any_of (sections(), [&] (auto* section) { return section->hasValue (key); });
}

CoreString Configuration::ownSectionName() const
{
    return CoreString::concat (keyword::setup, intToText (setupNumber));
}

bool Configuration::belongsToOwnSection (std::string_view key) const
{
    return hasOwnSection() && (sections().back()->hasValue (key) || ! source.master()->hasValue (key));
}

void Configuration::readSection (const CoreNode& section, MidiControllerMap& midiMap)
{
    readSettings (section, settings);
    readMidiKeys (section, midiMap);
    channelFunctions.readChannelFunctions (section);

    if (const auto* patch = section.findChild (keyword::patch))
        if (const auto text = writeXmlText (patch); readTreeOrNull (text) != nullptr)
            patchList.load (text);
}

void Configuration::reconcileSettings (std::int32_t givenSampleRate)
{
    if (! isUsableSampleRate (settings.forceInitRate))
        settings.forceInitRate =
            isUsableSampleRate (givenSampleRate) ? givenSampleRate : ProcessorArguments().sampleRate;

    settings.exportAudioQuality = maxInt (settings.exportAudioQuality, 1);
    settings.hDimMax = std::max<std::int16_t> (settings.hDimMax, 0);
    if (settings.zeroLatency && ! settings.preserveOffset)
        settings.forceOffset = 0;
    if (settings.pexoraServer || settings.pexoraClient)
        settings.vendor = texts::alternativeVendor;

    sizes = deriveBlockSizes (settings);
    settings.hostBuffer = sizes.hostBlockLength;
    settings.workBuffer = sizes.workRingLength;
    settings.partitionedLatency = sizes.partitioned;
}

void Configuration::setUpLog (bool quiet) const
{
    if (! settings.forceLog && (quiet || settings.logLevel < 0))
        return;

    if (paths.isContainer)
        engineLogSetFileName (fileName (settings.dataPath, true).append (texts::logExtension));

    const auto& folder = paths.isContainer ? source.moduleFolder : settings.dataPath;
    engineLogSetFolder (folder);
    engineLogSetLevel (paths.isConfigured && directoryExists (folder) ? settings.logLevel.load() : -1);
}

void Configuration::applyImpliedSettings()
{
    if (settings.chunkType == 0)
        settings.chunkType = paths.isContainer ? 2 : 1;
    if (settings.ghost && ! settings.disableGhostOptimizations)
        settings.disableEvf = true;

    const std::pair<std::string_view, ProcessorSettings::Flag&> onInContainers[] = {
        { keyword::keepSequence, settings.keepSequence },
        { keyword::freezeResources, settings.freezeResources },
        { keyword::legacyStereoChannel, settings.legacyStereoChannel },
        { keyword::extPresetDisable, settings.extPresetDisable },
    };
    for (auto& [key, flag] : onInContainers)
        if (! wasGiven (key))
            flag = paths.isContainer;

    // The presets of a container are in a container beside it.
    const auto presets = insertBeforeExtension (settings.dataPath, texts::presetsSuffix);
    if (paths.isContainer && fileExists ("", presets))
        settings.presetSubPath = fileName (presets);
}

std::int16_t Configuration::loadRouting()
{
    auto files = paths.resourceFileSystem;
    if (! files.isSet())
        files = CoreRef<CoreFsys>::make (pool, settings.dataPath);

    const auto text =
        files->readItemText (CoreString::concat (settings.routingSubPath, settings.routingRomName));
    const auto root = text ? readTreeOrNull (*text) : nullptr;
    if (root == nullptr)
        return routingCell = ChannelFunctions::kNoDocument;

    const auto cell = channelFunctions.applyRouting (*root, setupNumber);
    if (cell.number != ChannelFunctions::kNoCell)
    {
        settings.row = cell.row;
        settings.col = cell.column;
    }
    return routingCell = cell.number;
}

void Configuration::setLookahead (double microseconds, std::int32_t sampleRate)
{
    settings.aheadLength = saturatedInteger (microseconds);
    lookahead = saturatedInteger (microseconds > 0 ? sampleRate * microseconds / 1e6 : microseconds);
}
} // namespace vorlan
