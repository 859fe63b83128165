// The engine's own loudness meter: the weighted power of blocks of 50 ms, and what follows from them.
#pragma once

#include "engine/stages/followers/detectors/detector.h"
#include "engine/stages/followers/detectors/level_histogram.h"

namespace vorlan
{
class CoreEvf8 final : public CoreEvfb
{
public:
    enum class Reading
    {
        shortWindow, // 400 ms
        longWindow,  // 3 s
        integrated,  // gated; silence for the first 5 s
        relativeGate,
        range // as the gain from its top down to its bottom; 1 for the first 10 s
    };

    CoreEvf8 (float sampleRate, Reading);

    void process (Block) override;
    double level() override;

private:
    static constexpr float kFloorDb = -200;

    // A high shelf, and two integrators whose feedback makes a high-pass.
    class WeightingFilter
    {
    public:
        explicit WeightingFilter (float sampleRate);
        float energyOf (std::span<const float> samples);

    private:
        float b0, b1, b2, a1, a2, k1, k2;
        float w1 = 0, w2 = 0, firstIntegral = 0, secondIntegral = 0;
    };

    void endBlock();
    float windowLevel (int blocks) const;
    void fillHistograms();

    Reading reading;
    WeightingFilter filter;

    int blockLength, remaining;
    float energy = 0;
    std::array<float, 64> blockPowers {};
    std::uint64_t blockCount = 0;

    LevelHistogram shortHistogram, longHistogram;
    float shortLevel = kFloorDb, longLevel = kFloorDb;
    float integrated = kFloorDb, relativeGate = kFloorDb;
    LevelHistogram::Range range { kFloorDb, kFloorDb };
};
} // namespace vorlan
