// All that a processor takes from its configuration document.
#pragma once

#include "engine/documents/merging/patch_list.h"
#include "engine/processor/configuration/block_sizes.h"
#include "engine/processor/configuration/channel_functions.h"
#include "engine/processor/configuration/configuration_document.h"
#include "engine/processor/configuration/data_paths.h"
#include "engine/processor/configuration/setup_entry.h"

namespace vorlan
{
class MidiControllerMap;

class Configuration
{
public:
    // Reads MASTER and then the setup's own section, fills the MIDI map, sets the engine log up and writes
    // the settings into it.
    Configuration (const ProcessorArguments&, MidiControllerMap&);

    // Whether one of the sections that were read has the key.
    bool wasGiven (std::string_view key) const;

    // SETUP with the number. A key belongs to that section, if there is one, unless only MASTER has it.
    CoreString ownSectionName() const;
    bool hasOwnSection() const { return sections().size() > 1; }
    bool belongsToOwnSection (std::string_view key) const;

    // Applies the document ROUTINGSUBPATH + ROUTINGROMNAME; the result is routingCell. Under programLock.
    std::int16_t loadRouting();

    // Sets `lookahead`, and AHEADLENGTH with it.
    void setLookahead (double microseconds, std::int32_t sampleRate);

    const CoreRef<CorePool> pool;
    const std::int32_t setupNumber;

    ConfigurationDocument source;
    ProcessorSettings settings;
    DataPaths paths;
    ChannelFunctions channelFunctions;
    PatchList patchList;
    BlockSizes sizes;

    bool rateForced = false; // the initial rate is not the one that was given

    // As they were read or last saved. Under programLock.
    std::vector<SetupEntry> savedEntries;

    std::atomic<std::int32_t> lookahead { 0 }; // samples; an edit is only for the next start
    std::atomic<std::int16_t> routingCell { ChannelFunctions::kNoCell };
    std::atomic<bool> routingFound { false };

private:
    std::vector<const CoreNode*> sections() const;
    void readSection (const CoreNode&, MidiControllerMap&);
    void reconcileSettings (std::int32_t givenSampleRate);
    void setUpLog (bool quiet) const;
    void applyImpliedSettings();
};
} // namespace vorlan
