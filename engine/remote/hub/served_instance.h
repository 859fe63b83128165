// The engines that a server hosts for its clients, as the server sees them.
#pragma once

#include "engine/runtime/containers/counted_handle.h"
#include "engine/runtime/threads/locks.h"
#include "engine/variables/engine_variables.h"

namespace vorlan
{
// Its last release destroys the engine, which takes a while.
class ServedInstance
{
public:
    virtual ~ServedInstance() = default;

    // The same for its whole life; null when the engine could not be opened.
    virtual EngineVariables* variables() = 0;

    // Where its effect object lies, for a client in the same process.
    virtual const void* address() const = 0;

    // Any session can attach to any instance, but an engine works on one block at a time.
    CoreLock blockLock;
};

struct InstanceOptions
{
    bool controllerStopped = false; // it only reads its configuration, and never boots
    bool member = false;            // it takes a position among the hub's members
};

// Any thread may call it, several at once.
class InstanceMaker
{
public:
    virtual ~InstanceMaker() = default;

    virtual CoreRef<ServedInstance> make (std::string_view configurationPath, InstanceOptions options) = 0;
};
} // namespace vorlan
