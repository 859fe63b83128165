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

    // Whether this tick hands them over. With SMOOTH the ticks write the two sets in turn, so the next tick
    // that advances time does too: else a period of two ticks would always meet the same set.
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
