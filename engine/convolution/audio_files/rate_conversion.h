// Sample-rate conversion of whole signals at load time, and the rates that the engine knows by name.
#pragma once

#include "engine/runtime/containers/counted_handle.h"
#include "engine/runtime/memory/memory_pool.h"

#include <span>
#include <string_view>

namespace vorlan
{
// In Hz, both above 0.
struct RateChange
{
    std::int32_t from = 1, to = 1;

    double ratio() const { return double (to) / from; }

    // floor (frames x ratio), without the ratio's rounding error.
    std::int64_t convertedFrames (std::int32_t frames) const { return std::int64_t (frames) * to / from; }

    // Within a factor of 256. Further apart, a few bytes of a damaged file would ask for gigabytes.
    bool isPossible() const { return ratio() <= 256 && ratio() >= 1.0 / 256; }
};

// Output sample m is the input at time m / ratio, with silence before and after the input. The level of a
// signal stays, so the gain of a kernel changes by the ratio. Up to 0.455 of the lower rate the error is
// below -140 dB, and from 0.545 on as little is left. It allocates.
// The filter's pre-ringing is cut off at time 0: a kernel keeps its exact response only with 64 samples of
// silence, at the lower rate, before its attack.
void convertRate (std::span<const double> input, std::span<double> output, RateChange);

// The rates for which the processor reloads a program.
struct RateConversionTable
{
    // The rate as decimal text.
    static bool holds (std::string_view rateName);
};
} // namespace vorlan
