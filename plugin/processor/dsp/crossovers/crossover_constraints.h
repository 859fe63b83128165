// The rules that keep the three crossover frequencies in order and apart.
#pragma once

#include <array>

namespace orvanthelium
{
// In Hz: between Low and Mid, between Mid and MidHigh, between MidHigh and High.
using CrossoverFrequencies = std::array<float, 3>;

// One round of corrections, each to whole Hz within 20 to 20000; a frequency that needs none comes back
// as it was. A second round may correct further. One band, or a count that doesn't exist, changes nothing.
CrossoverFrequencies constrainCrossoverFrequencies (CrossoverFrequencies frequencies, int bandCount);
} // namespace orvanthelium
