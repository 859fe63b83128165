// A fixed delay of two channels.
#include "engine/stages/delay/delay_line_set.h"

namespace vorlan
{
void DelayLineSet::setLength (std::int32_t samples)
{
    lines = { Line { SampleArray (pool, samples) }, Line { SampleArray (pool, samples) } };
}

void DelayLineSet::clear()
{
    for (auto& line : lines)
        line.ring.zero();
}

void DelayLineSet::process (int channel, std::span<double> samples)
{
    auto& [ring, position] = lines[channel];
    while (ring.size() > 0 && ! samples.empty())
    {
        const auto count = std::min (samples.size(), std::size_t (ring.size() - position));
        std::swap_ranges (samples.data(), samples.data() + count, ring.data() + position);
        position = (position + std::int32_t (count)) % ring.size();
        samples = samples.subspan (count);
    }
}
} // namespace vorlan
