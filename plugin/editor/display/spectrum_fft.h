// The spectrum of the newest 4096 samples of a signal.
#pragma once

#include "bridges/real_fft.h"

#include <array>
#include <span>

namespace orvanthelium
{
class SpectrumFft
{
public:
    static constexpr int kSize = 4096, kNumBins = kSize / 2;

    SpectrumFft();

    // Of a block longer than kSize only the start counts.
    void produce (std::span<const float> block);

    // A full-scale sine reads 0 dB. What is not a finite number reads as the floor.
    float levelDb (int bin, float floorDb) const;

private:
    bridges::RealFft transform { kSize };
    std::array<float, kSize> history {}, window {};
    alignas (16) std::array<double, kSize> windowed {};
    alignas (16) std::array<double, kSize + 2> spectrum {};
};
} // namespace orvanthelium
