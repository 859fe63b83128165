// Counts loudness levels in steps of 0.1 dB.
#include "engine/stages/followers/detectors/level_histogram.h"

#include "engine/runtime/numbers/foreign_numbers.h"

#include <algorithm>
#include <numeric>

namespace vorlan
{
LevelHistogram::LevelHistogram()
{
    for (int bin = 0; bin < kBins; ++bin)
        powers[bin] = std::pow (10.0f, levelOf (bin) / 10);
}

int LevelHistogram::binOf (float level)
{
    return std::min (saturatedInteger (std::floor ((level - kLowestLevel) * kBinsPerDb + 0.5f)), kBins - 1);
}

void LevelHistogram::add (float level)
{
    if (const auto bin = binOf (level); bin >= 0)
    {
        ++bins[bin];
        ++entries;
    }
}

float LevelHistogram::meanLevelFrom (float gate) const
{
    double power = 0, counted = 0;
    for (auto bin = std::max (binOf (gate), 0); bin < kBins; ++bin)
    {
        power += double (bins[bin]) * powers[bin];
        counted += bins[bin];
    }
    return float (10 * std::log10 (power / counted));
}

LevelHistogram::Range LevelHistogram::rangeFrom (float gate) const
{
    const auto first = std::max (binOf (gate), 0);
    const auto counted = std::accumulate (bins.begin() + first, bins.end(), 0.0);

    auto low = first;
    for (double upToLow = bins[low]; upToLow < 0.1 * counted;)
        upToLow += bins[++low];

    auto high = kBins - 1;
    for (double belowHigh = counted - bins[high]; belowHigh > 0.95 * counted;)
        belowHigh -= bins[--high];

    return { levelOf (low), levelOf (high) };
}
} // namespace vorlan
