// Writes the settings that can be edited back into the configuration file.
#include "engine/processor/configuration/setup_writer.h"

#include "engine/documents/keywords/keywords.h"
#include "engine/processor/configuration/setting_keys.h"
#include "engine/runtime/log/save_failures.h"
#include "engine/runtime/text/text_editing.h"
#include "engine/stages/modulators/midi_controller_map.h"

#include <cmath>

namespace vorlan
{
namespace
{
// Each is an entry by itself.
constexpr std::string_view kSingleKeys[] = {
    keyword::meterType,      keyword::oTimed,     keyword::oFreqd,     keyword::exportAudioQuality,
    keyword::forceOffset,    keyword::lTimed,     keyword::lFreqd,     keyword::guiRate,
    keyword::hDim,           keyword::scanBoot,   keyword::autoThread, keyword::fastBoot,
    keyword::rateConversion, keyword::fontColour, keyword::skinName,   keyword::noDrop,
    keyword::loaderPriority, keyword::mode,       keyword::dspBuffer
};

// The processors of one process share their file.
constinit CoreLock fileLock;

void removeKey (CoreNode& section, std::string_view key)
{
    while (section.takeChild (key) != nullptr)
    {
    }
}

void replaceEntry (CoreNode& section, const SetupEntry& entry)
{
    removeKey (section, entry.key);
    for (const auto& line : entry.lines)
        removeKey (section, line.key);

    for (const auto& line : entry.lines)
        section.addChild (line.key).addChild (line.text);
}

void writeEntries (CoreNode& master, const Configuration& configuration,
                   const std::vector<SetupEntry>& entries)
{
    const auto ownName = configuration.ownSectionName();
    auto* own = master.findChild (ownName);
    const auto isThere = [&] (const SetupEntry::Line& line)
    { return master.hasValue (line.key) || (own != nullptr && own->hasValue (line.key)); };

    for (std::size_t i = 0; i < entries.size(); ++i)
    {
        const auto& entry = entries[i];
        if (entry == configuration.savedEntries[i] && std::ranges::all_of (entry.lines, isThere))
            continue;

        if (entry.inOwnSection && own == nullptr)
            own = &master.addChild (ownName);
        replaceEntry (entry.inOwnSection ? *own : master, entry);
    }
}
} // namespace

std::vector<SetupEntry> setupEntries (const Configuration& configuration, const MidiControllerMap& midiMap,
                                      double tempo)
{
    using Line = SetupEntry::Line;
    std::vector<SetupEntry> entries;
    const auto add = [&] (const CoreString& key, std::vector<Line> lines) {
        entries.push_back ({ key, configuration.belongsToOwnSection (key), std::move (lines) });
    };
    const auto setting = [&] (std::string_view key)
    { return Line (key, settingAsText (configuration.settings, key)); };

    for (const auto key : kSingleKeys)
        add (key, { setting (key) });
    add (keyword::bpmDefault,
         { { keyword::bpmDefault, CoreString::constructFromDouble (std::floor (tempo * 1000)) } });

    // The status counts only in the section that has the controller.
    for (int index = 0; index < MidiControllerMap::slotCount; ++index)
    {
        const auto slot = midiMap.slot (index);
        const auto number = intToText (index + 1);
        const auto controllerKey = CoreString::concat (keyword::midiCtrMix, number);
        add (controllerKey, { { CoreString::concat (keyword::midiStsMix, number), intToText (slot.status) },
                              { controllerKey, intToText (slot.controller) } });
    }

    // A section that lacks one of these two takes it from the other, so each section sets both.
    entries.push_back ({ keyword::programRate,
                         configuration.hasOwnSection(),
                         { setting (keyword::programRate), setting (keyword::aheadLength) } });

    // These are read in MASTER only.
    auto& folders = entries.emplace_back (keyword::alternativeDataPath).lines;
    configuration.paths.dataFolders.forEach (
        [&] (const CoreString& folder) { folders.emplace_back (keyword::alternativeDataPath, folder); });
    return entries;
}

bool saveSetup (Configuration& configuration, const MidiControllerMap& midiMap, double tempo)
{
    auto& source = configuration.source;
    if (! source.configRead || ! source.cameFromFile)
        return false;

    auto entries = setupEntries (configuration, midiMap, tempo);
    const CoreLock::Hold hold (fileLock);
    if (const auto document = source.readAgain())
    {
        writeEntries (*document->root()->findChild (keyword::master), configuration, entries);
        if (document->saveFile (source.path, true, false, document->isJson()))
        {
            source.deleteOverlay();
            configuration.savedEntries = std::move (entries);
            return true;
        }
    }

    reportFailedSave ({ "The settings could not be saved to ", source.path });
    return false;
}
} // namespace vorlan
