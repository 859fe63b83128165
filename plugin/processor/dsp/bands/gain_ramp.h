// The phase limiter's ramp: fades every gain reduction in by a straight line in dB, and delays the gains by
// the line's length. The gain of a band moves in smoothed_gain.h.
#pragma once

#include "bridges/sliding_buffer.h"

#include <vector>

namespace orvanthelium
{
class GainRamp
{
public:
    void prepare (int rampLength, int maximumBlockSize);
    void clear();

    // Gains in dB, none above 0. Each comes out a ramp's length later, at the end of a ramp from 0.
    void process (std::span<float> gainsDb);

private:
    void drawRamps (std::span<float> pastAndNew);

    std::size_t length = 0;
    std::vector<float> memory;
    bridges::SlidingBuffer<float> gains;
};
} // namespace orvanthelium
