// The rules that keep the three crossover frequencies in order and apart.
#include "plugin/processor/dsp/crossovers/crossover_constraints.h"

#include <algorithm>
#include <cmath>

namespace orvanthelium
{
namespace
{
constexpr float lowest = 30, highest = 13145;
constexpr double spacing = 0.3518;

// Rounds to whole Hz within the parameters' range.
float snapped (double hz)
{
    return std::clamp (float (std::round (hz)), 20.0f, 20000.0f);
}

void keepBelow (float& frequency, float upperNeighbour, double atMost)
{
    const auto limit = upperNeighbour - spacing * upperNeighbour;
    if (frequency > limit)
        frequency = snapped (std::clamp (limit, double (lowest), atMost));
}

double leastAbove (float lowerNeighbour)
{
    return lowerNeighbour + spacing * lowerNeighbour;
}

// When it has to rise, the middle frequency goes further than the spacing asks.
void raiseMiddle (float low, float& middle)
{
    if (middle < leastAbove (low))
        middle = snapped (std::max (44.0, low + 0.59 * low));
}

void raiseHigh (float low, float middle, float& high)
{
    if (high < leastAbove (middle) || high < low)
        high = snapped (std::max (80.0, leastAbove (middle)));
}

CrossoverFrequencies corrected (CrossoverFrequencies frequencies, int bandCount)
{
    auto& [low, middle, high] = frequencies;

    if (bandCount == 2)
    {
        low = std::clamp (low, lowest, highest);
    }
    else if (bandCount == 3)
    {
        keepBelow (low, middle, highest);
        raiseMiddle (low, middle);
        middle = std::min (middle, highest);
        low = std::max (low, lowest);
    }
    else if (bandCount == 4)
    {
        keepBelow (low, middle, 5523);
        keepBelow (middle, high, 8521);
        raiseHigh (low, middle, high);
        raiseMiddle (low, middle);
        high = std::min (high, highest);
        low = std::max (low, lowest);
        raiseHigh (low, middle, high);
    }
    return frequencies;
}
} // namespace

CrossoverFrequencies constrainCrossoverFrequencies (CrossoverFrequencies frequencies, int bandCount)
{
    // A correction may call for another, but the third round leaves nothing to correct.
    for (int round = 0; round < 3; ++round)
        frequencies = corrected (frequencies, bandCount);
    return frequencies;
}
} // namespace orvanthelium
