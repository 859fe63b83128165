// The way of the host's state chunk into and out of an engine.
#pragma once

#include "engine/runtime/containers/counted_handle.h"
#include "engine/runtime/memory/memory_pool.h"
#include "engine/variables/engine_variables.h"

namespace vorlan
{
// For any thread but the audio thread.
class ChunkStore
{
public:
    // The variables are the core's, and outlive the store. From mode 2 on chunks are lazy: they name the
    // program instead of holding it. Less than 1 counts as 1.
    ChunkStore (EngineVariables& core, CoreRef<CorePool> pool, std::int32_t mode);

    // Always plain text, which keeps host projects readable, and with its terminator. Valid until the next
    // call.
    std::string_view getChunk();

    // A container stands for its first item, also when the user preset path stands in front of it. All else
    // goes to the core as it is. False, and the core gets nothing, for a container that cannot be read.
    bool setChunk (std::string_view chunk) const;

    // Makes the core replay what it noted for a change of the sample rate. It also unsets the META texts.
    void applySetupDocument() const;

private:
    EngineVariables& core;
    const CoreRef<CorePool> pool;
    const std::int32_t mode;
    const CoreString userPresetPath; // normally empty

    CoreLock lock;
    CoreString lastChunk;
};
} // namespace vorlan
