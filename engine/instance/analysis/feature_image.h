// A picture of a stereo sound over time and Bark-like bands, flattened for a prediction model.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace vorlan
{
struct ImageGeometry
{
    int rows = 0;                        // bands, the highest first
    int columns = 0;                     // steps in time
    int channels = 0;                    // 1: the mid's level; 2: and the side's; 3: and the mid's phase
    std::int32_t windowMicroseconds = 0; // of one column's spectrum
    int floorDb = 1;                     // the level against the mid's peak that reads 0

    int featureCount() const { return rows * columns * channels; }
};

// Values from 0 to 1: rows outermost, channels innermost. The mid's strongest band reads 1.
std::vector<float> computeFeatures (std::span<const double> left, std::span<const double> right,
                                    std::int32_t sampleRate, const ImageGeometry& geometry);
} // namespace vorlan
