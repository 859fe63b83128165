// Counts the gating blocks of EBU R 128 by their loudness.
#include "engine/stages/followers/detectors/gating_histogram.h"

#include "engine/runtime/numbers/foreign_numbers.h"

#include <algorithm>
#include <numeric>

namespace vorlan
{
GatingHistogram::GatingHistogram()
{
    for (int bin = 0; bin < kBins; ++bin)
        powers[bin] = std::pow (10.0, (kLowestLevel + (bin + 0.5) / kBinsPerDb) / 10);
}

void GatingHistogram::add (double level)
{
    const auto bin =
        std::min (saturatedInteger (std::floor ((level - kLowestLevel) * kBinsPerDb)), kBins - 1);
    if (bin < 0)
        return;

    ++bins[bin];
    ++count;
    power += powers[bin];
}

int GatingHistogram::firstBinFrom (double gate)
{
    return std::clamp (saturatedInteger (std::ceil ((gate - kLowestLevel) * kBinsPerDb - 0.5)), 0, kBins - 1);
}

double GatingHistogram::meanLevel() const
{
    return 10 * std::log10 (power / double (count));
}

double GatingHistogram::meanLevelFrom (double gate) const
{
    double gatedPower = 0, gatedCount = 0;
    for (auto bin = firstBinFrom (gate); bin < kBins; ++bin)
    {
        gatedPower += bins[bin] * powers[bin];
        gatedCount += bins[bin];
    }
    return 10 * std::log10 (gatedPower / gatedCount);
}

double GatingHistogram::rangeFrom (double gate) const
{
    const auto first = bins.begin() + firstBinFrom (gate);
    const auto last = std::accumulate (first, bins.end(), std::int64_t (0)) - 1;

    // The bin of a block, when they are sorted by level.
    const auto binOf = [=] (double share)
    {
        const auto block = std::int64_t (double (last) * share + 0.5);
        auto bin = first;
        for (std::int64_t upToBin = *bin; upToBin <= block;)
            upToBin += *++bin;
        return bin;
    };
    return double (binOf (0.95) - binOf (0.1)) / kBinsPerDb;
}
} // namespace vorlan
