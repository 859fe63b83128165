// Decibels and control ranges. All of it may run on the audio thread.
#pragma once

#include <algorithm>
#include <cmath>
#include <limits>

namespace vorlan
{
inline constexpr double kSilenceDb = -192.64;

inline double flushSubnormal (double value)
{
    return std::abs (value) < std::numeric_limits<double>::min() ? 0.0 : value;
}

// Never below kSilenceDb, which also answers a negative gain and NaN.
inline double gainToDb (double gain)
{
    return gain > 0.0 ? std::max (20.0 * std::log10 (gain), kSilenceDb) : kSilenceDb;
}

inline double dbToGain (double decibels)
{
    return std::pow (10.0, decibels / 20.0);
}

// A sum with 1 is either 0 or at least 2^-53 in size, so neither of these can give a subnormal.
constexpr double bipolarToUnipolar (double value)
{
    return (value + 1.0) * 0.5;
}

constexpr double unitToBipolar (double value)
{
    return 2.0 * value - 1.0;
}
} // namespace vorlan
