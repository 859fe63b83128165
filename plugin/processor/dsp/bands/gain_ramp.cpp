// Leads into every gain reduction with a straight line, at the price of delaying the gains.
#include "plugin/processor/dsp/bands/gain_ramp.h"

#include <algorithm>

namespace orvanthelium
{
void GainRamp::prepare (int rampLength, int maximumBlockSize)
{
    length = std::size_t (rampLength);
    const auto block = std::size_t (maximumBlockSize);
    memory.assign (length + std::max (length, block) + block, 0);
    gains = { memory, length };
}

void GainRamp::clear()
{
    std::ranges::fill (memory, 0.0f);
}

void GainRamp::process (std::span<float> gainsDb)
{
    std::ranges::copy (gainsDb, gains.makeRoom (gainsDb.size()));
    drawRamps ({ gains.past(), length + gainsDb.size() });
    std::copy_n (gains.past(), gainsDb.size(), gainsDb.begin());
    gains.advance (gainsDb.size());
}

// Walks back in time along a line that rises towards 0. A value below the line starts a new line; among the
// older values, which have their ramps already, it ends the walk.
void GainRamp::drawRamps (std::span<float> pastAndNew)
{
    float line = 0, step = 0;

    for (auto i = pastAndNew.size(); i-- > 0;)
    {
        auto& gain = pastAndNew[i];

        if (gain > line)
        {
            gain = line;
            line += step;
        }
        else if (i >= length)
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
