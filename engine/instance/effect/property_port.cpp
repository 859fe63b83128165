// The property port: records of an effect object, read and written by number from within the same process.
#include "engine/instance/effect/property_port.h"

namespace vorlan
{
void PortListener::post (const PortNotice& notice)
{
    const CoreLock::Hold held (lock);
    pending.push_back (notice);
}

std::vector<PortNotice> PortListener::takeAll()
{
    const CoreLock::Hold held (lock);
    return std::exchange (pending, {});
}

PortResult CorePpwr::getPropertyLocked (PortCode code, int flag, std::span<std::byte> data,
                                        std::int32_t& size)
{
    const CoreLock::Hold held (portLock);
    const auto result = getPropertySize (code, flag, size);
    return result == PortResult::done && ! data.empty() ? getProperty (code, flag, data) : result;
}

PortResult CorePpwr::setPropertyLocked (PortCode code, int flag, std::span<const std::byte> data)
{
    const CoreLock::Hold held (portLock);
    return setProperty (code, flag, data);
}

void CorePpwr::subscribe (PortCode code, CoreRef<PortListener> listener, const void* payload)
{
    const CoreLock::Hold held (queueLock);
    subscriptions.push_back ({ std::move (listener), { code, payload } });
}

void CorePpwr::takeQueuedItem (PortCode code)
{
    const CoreLock::Hold held (queueLock);
    for (const auto& [listener, notice] : subscriptions)
        if (notice.code == code)
            listener->post (notice);
}
} // namespace vorlan
