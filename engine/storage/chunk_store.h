// The way of the host's state chunk into and out of an engine.
#pragma once

#include "engine/runtime/containers/counted_handle.h"
#include "engine/runtime/memory/memory_pool.h"
#include "engine/runtime/text/engine_string.h"
#include "engine/variables/variable_ids.h"

namespace vorlan
{
// What a chunk store needs of the engine core. The variables are those of the core as a whole.
class ChunkCore
{
public:
    virtual ~ChunkCore() = default;

    virtual CoreRef<CorePool> memoryPool() = 0;

    virtual CoreString textVariable (TextId id) = 0;                // "getbs"
    virtual std::int16_t shortVariable (ShortId id) = 0;            // "getbh"
    virtual void setIntVariable (IntId id, std::int32_t value) = 0; // "setbi"

    // "getck", whose bytes are the core's until its next call, and "setck", not delayed.
    virtual std::string_view stateChunk (bool lazy) = 0;
    virtual void applyStateChunk (std::string_view chunk) = 0;
};

// It has no state that changes: threads may call it as they may call the core.
class ChunkStore
{
public:
    // From mode 2 on chunks are lazy: they name the program instead of holding it. Less than 1 counts as 1.
    ChunkStore (CoreRef<ChunkCore> core, std::int32_t mode);

    // The user preset path, which is normally empty.
    const CoreString& text() const { return marker; }

    // Always plain text, which keeps host projects readable. Valid until the next call.
    std::string_view getChunk() const;

    // A container, which may stand behind text(), stands for its first item; all else goes to the core as it
    // is. False, and the core gets nothing, for a container that cannot be read.
    bool setChunk (std::string_view chunk) const;

    // A chunk that sets nothing. It makes the core replay what it noted for a change of the sample rate.
    void applySetupDocument() const;

private:
    const CoreRef<ChunkCore> core;
    const std::int32_t mode;
    const CoreString marker;
};

// A chunk as a string: its C text when its last byte is zero, else exactly its bytes.
CoreString stringFromFixedField (std::string_view field);
} // namespace vorlan
