// The engine core, as the panel sees it.
#pragma once

#include "engine/runtime/containers/counted_handle.h"
#include "engine/runtime/text/engine_string.h"

#include <cstdint>

namespace vorlan
{
class CorePool;
class EngineVariables;

// Called by whoever runs the cycle, by the batch thread and by the callers of the load actions, also at the
// same time. Once a client's link has broken, gets give their defaults and sets throw.
class PanelCore
{
public:
    virtual ~PanelCore() = default;

    virtual EngineVariables& variables() = 0;

    virtual int slotCount() const = 0;
    virtual void applyPendingReorder() = 0;

    // Changes the meters of every processor whose type differs. A server's processors stay as they are.
    virtual void setMeterTypeAll (std::int16_t type) = 0;

    // Whether the core is the client of a server; only then does the name mean anything.
    virtual bool isRemote() const = 0;
    virtual CoreString serverName() const = 0;

    virtual CoreRef<CorePool> sharedSlotObject() const = 0;
};
} // namespace vorlan
