// The kernels of a player that listens to the sync bus: the sum of a range of entries.
#pragma once

#include "engine/convolution/sync_bus/sync_bus_bank.h"

namespace vorlan
{
// Only the constructor allocates. Without a bank the kernels are silent.
class BusKernels
{
public:
    BusKernels (const CoreRef<CorePool>&, CoreRef<SyncBusBank>, SyncRange, int capacity);

    // Sums anew when the bus, the latency or the length has changed since the last sum, and says whether it
    // did.
    bool update (int latency, int length, SyncBusBank::WhenBusy);

    InputPair kernels() const { return { sum.channel (0).data(), sum.channel (1).data() }; }
    int length() const { return summed ? summed->length : 0; }

private:
    struct State
    {
        std::uint32_t changeCount;
        int latency, length;

        bool operator== (const State&) const = default;
    };

    CoreRef<SyncBusBank> bank;
    SyncRange range;
    MultiChannelBuffer sum;
    std::optional<State> summed;
};
} // namespace vorlan
