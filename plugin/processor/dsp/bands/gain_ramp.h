// Leads into every gain reduction with a straight line, at the price of delaying the gains.
#pragma once

#include <cstddef>
#include <span>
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
    void drawRamps (std::size_t newCount);

    // Positions count on for ever and wrap here: the ring's size is a power of two.
    float& at (std::size_t position) { return ring[position & (ring.size() - 1)]; }

    std::vector<float> ring;
    std::size_t length = 0, writePosition = 0;
};
} // namespace orvanthelium
