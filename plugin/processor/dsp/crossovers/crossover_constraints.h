// The rules that keep the three crossover frequencies in order and apart.
#pragma once

#include <array>

namespace orvanthelium
{
// In Hz: between Low and Mid, between Mid and MidHigh, between MidHigh and High.
using CrossoverFrequencies = std::array<float, 3>;

// The frequencies that are heard and drawn for these parameter values, whose order is free. A frequency that
// has to move does so in whole Hz within 20 to 20000. Near 20000 the upper two may meet. One band, or a count
// that doesn't exist, changes nothing.
CrossoverFrequencies constrainCrossoverFrequencies (CrossoverFrequencies frequencies, int bandCount);
} // namespace orvanthelium
