// The way into an envelope follower.
#include "engine/stages/followers/follower_input.h"

#include "engine/runtime/numbers/foreign_numbers.h"
#include "engine/runtime/numbers/levels.h"

namespace vorlan
{
void FollowerInput::configure (const EvfSettings& settings, const CoreRef<CorePool>& pool,
                               std::optional<CoreEvfb::BlockSpec> spec)
{
    *this = {};

    const auto balance = finiteOrZero (settings.outputBalance);
    outputWeight = balance >= 0 ? balance * 0.5 : 1;
    inputWeight = balance >= 0 ? (1 - balance) * 0.5 : 1;

    const auto stereoBalance = finiteOrZero (settings.stereoBalance);
    const auto gain = dbToGain (finiteOrZero (settings.inputAdjust));
    leftWeight = 2 * (1 - stereoBalance) * gain;
    rightWeight = 2 * stereoBalance * gain;

    if (! spec)
        return;

    floatMemory.allocate (pool, ElementType::float32, spec->length * (spec->twoChannels ? 2 : 1));
    floats = { floatMemory.as<float>().first (spec->length), floatMemory.as<float>().subspan (spec->length) };
    blockLength = spec->length;
    granularity = spec->granularity;
}

std::optional<double> FollowerInput::passFloatsTo (CoreEvfb& detector)
{
    const auto rest = fill % granularity, count = fill - rest;
    if (count == 0)
        return {};

    const auto [samples, second] = floats;
    detector.process ({ samples.first (count), second.first (second.empty() ? 0 : count) });
    const auto last = samples[count - 1];

    // Only one channel can have a rest: the detector of two channels takes blocks of any length.
    for (int i = 0; i < rest; ++i)
        samples[i] = std::clamp (samples[count + i], -1.0f, 1.0f);
    fill = rest;
    return last;
}
} // namespace vorlan
