// The weight by which the output moves between the dry signal and the program's.
#include "engine/processor/audio/bypass_fade.h"

#include <algorithm>

namespace vorlan
{
namespace
{
void copyDry (InputPair dry, OutputPair processed, int begin, int end)
{
    for (std::size_t side = 0; side < 2; ++side)
        std::copy (dry[side] + begin, dry[side] + end, processed[side] + begin);
}
} // namespace

void BypassFade::rise (InputPair dry, OutputPair processed, int count, int preRoll)
{
    int sample = isDry() ? std::clamp (preRoll - preRolled, 0, count) : 0;
    copyDry (dry, processed, 0, sample);
    preRolled += sample;

    for (; sample < count; ++sample)
    {
        weight = std::min (weight + riseStep, 1.0);
        if (isWet())
            return;
        mix (dry, processed, sample);
    }
}

void BypassFade::fall (InputPair dry, OutputPair processed, int count)
{
    for (int sample = 0; sample < count; ++sample)
    {
        weight -= fallStep;
        if (weight <= 0)
        {
            dropToDry();
            return copyDry (dry, processed, sample, count);
        }
        mix (dry, processed, sample);
    }
}

// In this form two equal signals pass bit for bit.
void BypassFade::mix (InputPair dry, OutputPair processed, int sample) const
{
    for (std::size_t side = 0; side < 2; ++side)
        processed[side][sample] = dry[side][sample] + weight * (processed[side][sample] - dry[side][sample]);
}
} // namespace vorlan
