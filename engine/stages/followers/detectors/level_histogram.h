// Counts loudness levels in steps of 0.1 dB, for the gated mean and the range of a whole programme.
#pragma once

#include <array>
#include <cstdint>

namespace vorlan
{
// Levels are in dB. Those below -70 are not counted, and those above 5 count as 5.
class LevelHistogram
{
public:
    struct Range
    {
        float low, high;
    };

    LevelHistogram();

    void add (float level);
    std::int64_t count() const { return entries; }

    // The level of the mean power, of all entries or of those from a gate up. At least one entry must count.
    float meanLevel() const { return meanLevelFrom (kLowestLevel); }
    float meanLevelFrom (float gate) const;

    // The 10th and the 95th percentile of the entries from the gate up.
    Range rangeFrom (float gate) const;

private:
    static constexpr int kBins = 751, kBinsPerDb = 10;
    static constexpr float kLowestLevel = -70;

    static int binOf (float level);
    static float levelOf (int bin) { return kLowestLevel + float (bin) / kBinsPerDb; }

    std::array<std::int32_t, kBins> bins {};
    std::array<float, kBins> powers; // of each bin's level
    std::int64_t entries = 0;
};
} // namespace vorlan
