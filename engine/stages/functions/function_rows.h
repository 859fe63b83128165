// The two rows of the function library, for the files that make it up.
#pragma once

#include "engine/stages/functions/function_table.h"

namespace vorlan
{
std::span<const FunctionEntry> waveformRow();
std::span<const FunctionEntry> operatorRow();

// Through 0 at 0 and at both ends, like a sine.
constexpr double triangleWave (double phase)
{
    if (phase > 0.5)
        return (1 - phase) * 2;
    return phase < -0.5 ? (phase + 1) * -2 : phase + phase;
}
} // namespace vorlan
