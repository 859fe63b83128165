// SMOOTH's crossfade weights: two units take turns at playing a node's two sets of kernels.
#pragma once

#include "engine/convolution/player/channel_pair.h"

#include <cstdint>
#include <span>

namespace vorlan
{
// The processor's two crossfade tables, which change places at every flip of the sets.
struct SmoothTables
{
    std::span<const double> current, previous;
    int snapshot = 0; // the samples from the last flip to the next
};

// Steps through one unit's table, stretched so that it ends at the next flip.
class SmoothWeights
{
public:
    // Once for each call, with tables that are not empty. True when the unit starts to fade in.
    bool follow (std::span<const double> own, std::span<const double> other, int samplesPerTick)
    {
        const auto hasFlipped = own.data() != table.data();
        table = own;
        tickLength = samplesPerTick;
        if (hasFlipped)
            samplesSinceFlip = 0;
        return hasFlipped && own.front() < other.front();
    }

    void apply (OutputPair samples, int count)
    {
        const auto last = std::ssize (table) - 1;
        for (int i = 0; i < count; ++i, ++samplesSinceFlip)
        {
            const auto index = samplesSinceFlip < tickLength ? samplesSinceFlip * last / tickLength : last;
            for (auto* side : samples)
                side[i] *= table[std::size_t (index)];
        }
    }

private:
    std::span<const double> table;
    std::int64_t tickLength = 0, samplesSinceFlip = 0;
};
} // namespace vorlan
