// Leads into every gain reduction with a straight line, at the price of delaying the gains.
#include "plugin/processor/dsp/bands/gain_ramp.h"

#include <algorithm>
#include <bit>

namespace orvanthelium
{
void GainRamp::prepare (int rampLength, int maximumBlockSize)
{
    length = std::size_t (rampLength);
    ring.assign (std::bit_ceil (length + std::size_t (maximumBlockSize)), 0);
    writePosition = 0;
}

void GainRamp::clear()
{
    std::ranges::fill (ring, 0.0f);
}

void GainRamp::process (std::span<float> gainsDb)
{
    auto readPosition = writePosition - length;

    for (const auto gain : gainsDb)
        at (writePosition++) = gain;

    drawRamps (gainsDb.size());

    for (auto& gain : gainsDb)
        gain = at (readPosition++);
}

// Walks back in time along a line that rises towards 0. A value below the line starts a new line; among the
// older values, which have their ramps already, it ends the walk.
void GainRamp::drawRamps (std::size_t newCount)
{
    float line = 0, step = 0;

    for (std::size_t age = 0; age < newCount + length; ++age)
    {
        auto& gain = at (writePosition - 1 - age);

        if (gain > line)
        {
            gain = line;
            line += step;
        }
        else if (age < newCount)
        {
            step = -gain / float (length);
            line = gain + step;
        }
        else
        {
            return;
        }
    }
}
} // namespace orvanthelium
