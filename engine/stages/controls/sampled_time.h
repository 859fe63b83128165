// A time as the engine uses it, in samples.
#pragma once

#include <cstdint>

namespace vorlan
{
// The count stays as it is when the sample rate changes, so only the rate at which it was set tells which
// time was meant. A save needs that. It writes a time that came from a document as it was there: counts are
// truncated, so a short time would shrink with each save at another rate.
struct SampledTime
{
    constexpr SampledTime (std::int32_t count = 0, std::int32_t hertz = 0) : samples (count), rate (hertz) {}
    constexpr operator std::int32_t() const { return samples; }

    std::int32_t samples, rate;
    double storedMicroseconds = 0; // 0 for a time that was set or edited here
};
} // namespace vorlan
