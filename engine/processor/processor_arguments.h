// What a processor is built from.
#pragma once

#include "engine/convolution/sync_bus/sync_bus_bank.h"
#include "engine/storage/file_system.h"

namespace vorlan
{
struct ProcessorArguments
{
    CoreRef<CorePool> pool = {};
    CoreString moduleFolder = ""; // with its separator
    std::int32_t sampleRate = 44100;

    // The configuration is configText. Without a text, it is the file configFileName in the module folder,
    // with the extension ".xml".
    CoreString configFileName = texts::none;
    CoreString configText = texts::none;

    bool cacheOff = false; // the program library keeps no cache files
    bool quiet = false;    // the engine log is left as it is, unless FORCELOG says otherwise

    CoreRef<CoreFsys> container = {}; // may be empty; it is opened when the data path names a ".V2S"

    std::int32_t setupNumber = 1; // picks the section SETUPn and the routing cell; only 1 has presets
    CoreRef<SyncBusBank> syncBusBank = {}; // may be empty
};
} // namespace vorlan
