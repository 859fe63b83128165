// The phase limiter's ramp: fades every gain reduction in by a straight line in dB.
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

// Scans backwards in time and holds each gain below a line, which rises from the last reduction found towards
// 0 dB. A gain below the line starts a new one. The older gains have their ramps already, so the first of
// them that lies below the line ends the scan.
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
