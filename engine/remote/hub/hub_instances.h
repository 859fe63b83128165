// The engines of a server, and how many sessions use each.
#pragma once

#include "engine/remote/hub/deferred_release.h"
#include "engine/remote/hub/served_instance.h"

namespace vorlan
{
// An index is never given twice. Any number may be passed for one: most stand for no instance.
// It has no lock of its own.
class HubInstances
{
public:
    std::int32_t add (CoreRef<ServedInstance> instance);
    std::int32_t count() const { return std::int32_t (records.size()); }

    // Empty, and nothing is counted, when there is no such instance or it has been released.
    CoreRef<ServedInstance> attach (std::int32_t index);

    // True when that was its last user. It is then released, and destroyed in the background.
    bool detach (std::int32_t index);

    // The same for an instance that nobody has attached to. True when there was one.
    bool releaseUnused (std::int32_t index);

    std::int32_t attachCount (std::int32_t index) const;

    // Null once released; the second also for an engine that could not be opened.
    ServedInstance* find (std::int32_t index) const;
    EngineVariables* engine (std::int32_t index) const;

private:
    struct HubInstance
    {
        CoreRef<ServedInstance> effect;
        std::int32_t attachCount = 0;
    };

    std::vector<HubInstance> records;
    CoreDfsm<ServedInstance> releaseThread;
};
} // namespace vorlan
