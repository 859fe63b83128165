// Counts the gating blocks of EBU R 128 by their loudness, in steps of 0.1 dB.
#pragma once

#include <array>
#include <cstdint>

namespace vorlan
{
// Levels are in LUFS. Blocks below -70 are not counted, and those above 30 count as 30. A block counts with
// the middle of its step, as it does in libebur128. All readings need at least one block.
class GatingHistogram
{
public:
    GatingHistogram();

    void add (double level);
    bool isEmpty() const { return count == 0; }

    // The level of the mean power, of all blocks or of those from a gate up.
    double meanLevel() const;
    double meanLevelFrom (double gate) const;

    // In dB, between the 10th and the 95th percentile of the blocks from the gate up.
    double rangeFrom (double gate) const;

private:
    static constexpr int kBins = 1000, kBinsPerDb = 10;
    static constexpr double kLowestLevel = -70;

    static int firstBinFrom (double gate);

    std::array<std::int32_t, kBins> bins {};
    std::array<double, kBins> powers; // of the middle of each bin
    std::int64_t count = 0;
    double power = 0; // of all blocks together
};
} // namespace vorlan
