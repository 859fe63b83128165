// Writes the settings that can be edited back into the configuration file.
#include "engine/processor/configuration/setup_writer.h"

#include "engine/documents/keywords/keywords.h"
#include "engine/processor/configuration/setting_keys.h"
#include "engine/runtime/log/engine_log.h"
#include "engine/runtime/text/text_editing.h"
#include "engine/stages/modulators/midi_controller_map.h"

#include <cmath>

namespace vorlan
{
namespace
{
constexpr std::string_view kWrittenKeys[] = { keyword::meterType,
                                              keyword::oTimed,
                                              keyword::oFreqd,
                                              keyword::programRate,
                                              keyword::exportAudioQuality,
                                              keyword::forceOffset,
                                              keyword::lTimed,
                                              keyword::lFreqd,
                                              keyword::guiRate,
                                              keyword::hDim,
                                              keyword::bpmDefault,
                                              keyword::aheadLength,
                                              keyword::scanBoot,
                                              keyword::autoThread,
                                              keyword::fastBoot,
                                              keyword::rateConversion,
                                              keyword::fontColour,
                                              keyword::skinName,
                                              keyword::noDrop,
                                              keyword::loaderPriority,
                                              keyword::mode,
                                              keyword::dspBuffer };

// The processors of one process share their file.
constinit CoreLock fileLock;

void removeKey (CoreNode& master, std::string_view key)
{
    while (master.takeChild (key) != nullptr)
    {
    }
}

void replaceKey (CoreNode& master, std::string_view key, std::string_view value)
{
    removeKey (master, key);
    master.addChild (key).addChild (value);
}

void writeSetup (Configuration& configuration, const MidiControllerMap& midiMap, double tempo)
{
    auto& master = *configuration.source.master();

    removeKey (master, keyword::alternativeDataPath);
    configuration.paths.dataFolders.forEach (
        [&] (const CoreString& folder) { master.addChild (keyword::alternativeDataPath).addChild (folder); });

    for (const auto key : kWrittenKeys)
        replaceKey (master, key,
                    key == keyword::bpmDefault ? CoreString::constructFromDouble (std::floor (tempo * 1000))
                                               : settingAsText (configuration.settings, key));

    for (int index = 0; index < MidiControllerMap::slotCount; ++index)
    {
        const auto slot = midiMap.slot (index);
        const auto number = intToText (index + 1);
        replaceKey (master, CoreString::concat (keyword::midiStsMix, number), intToText (slot.status));
        replaceKey (master, CoreString::concat (keyword::midiCtrMix, number), intToText (slot.controller));
    }
}
} // namespace

bool saveSetup (Configuration& configuration, const MidiControllerMap& midiMap, double tempo)
{
    const auto& source = configuration.source;
    if (! source.configRead || ! source.cameFromFile)
        return false;

    writeSetup (configuration, midiMap, tempo);

    const CoreLock::Hold hold (fileLock);
    if (source.document->saveFile (source.path, true, false, source.document->isJson()))
        return true;

    engineLogError ({ "The settings could not be saved to ", source.path }, 1);
    return false;
}
} // namespace vorlan
