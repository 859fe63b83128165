// The engines of a server.
#include "engine/remote/hub/hub_instances.h"

namespace vorlan
{
std::int32_t HubInstances::add (CoreRef<ServedInstance> instance)
{
    records.push_back ({ std::move (instance) });
    return count() - 1;
}

CoreRef<ServedInstance> HubInstances::attach (std::int32_t index)
{
    if (find (index) == nullptr)
        return {};

    auto& record = records[std::size_t (index)];
    ++record.attachCount;
    return record.effect;
}

bool HubInstances::detach (std::int32_t index)
{
    if (attachCount (index) == 0)
        return false;

    --records[std::size_t (index)].attachCount;
    return releaseUnused (index);
}

bool HubInstances::releaseUnused (std::int32_t index)
{
    if (find (index) == nullptr || attachCount (index) > 0)
        return false;

    releaseThread.queueRelease (std::move (records[std::size_t (index)].effect));
    return true;
}

std::int32_t HubInstances::attachCount (std::int32_t index) const
{
    return find (index) != nullptr ? records[std::size_t (index)].attachCount : 0;
}

ServedInstance* HubInstances::find (std::int32_t index) const
{
    return index >= 0 && index < count() ? records[std::size_t (index)].effect.get() : nullptr;
}

EngineVariables* HubInstances::engine (std::int32_t index) const
{
    auto* instance = find (index);
    return instance != nullptr ? instance->variables() : nullptr;
}
} // namespace vorlan
