// The kernels of a player that listens to the sync bus.
#include "engine/convolution/sync_bus/bus_kernels.h"

namespace vorlan
{
BusKernels::BusKernels (const CoreRef<CorePool>& pool, CoreRef<SyncBusBank> bankToRead, SyncRange entries,
                        int capacity)
    : bank (std::move (bankToRead)), range (entries), sum (pool, capacity, 2)
{
}

bool BusKernels::update (int latency, int wantedLength, SyncBusBank::WhenBusy whenBusy)
{
    if (! bank.isSet())
        return false;

    // The count is read first: a write during the sum then leads to another one.
    const State now { bank->changeCount (range), latency, std::clamp (wantedLength, 0, sum.frameCount()) };
    if (summed == now)
        return false;

    summed.reset();
    if (! bank->sumKernels (range, latency, { sum.channel (0).data(), sum.channel (1).data() }, now.length,
                            whenBusy))
        return false;

    summed = now;
    return true;
}
} // namespace vorlan
