// KERNELPROGRAMRATE: how often the players get to see a program's moving kernels.
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>

namespace vorlan
{
class KernelTimer
{
public:
    // In samples; with a negative period every tick hands the kernels over.
    explicit KernelTimer (int periodSamples = -1) : period (periodSamples) {}

    // Whether this tick hands the kernels over. With SMOOTH, ticks write to two sets of kernels in turn, so
    // the next tick that advances time hands over the other set. Otherwise a period of two ticks would always
    // hand over the same set.
    bool advance (int elapsedSamples, bool hasTwoSets)
    {
        if (period < 0)
            return true;

        countdown -= elapsedSamples;
        if (countdown >= 0)
            return elapsedSamples > 0 && std::exchange (otherSetIsDue, false);

        countdown = std::max<std::int64_t> (countdown + period, 0);
        otherSetIsDue = hasTwoSets;
        return true;
    }

private:
    int period;
    std::int64_t countdown = 1;
    bool otherSetIsDue = false;
};
} // namespace vorlan
