// Small sums on integers: sizes, times in samples, flags.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <limits>
#include <utility>

namespace vorlan
{
constexpr std::int32_t minInt (std::int32_t first, std::int32_t second)
{
    return std::min (first, second);
}

constexpr std::int32_t maxInt (std::int32_t first, std::int32_t second)
{
    return std::max (first, second);
}

inline constexpr auto& minOfInts = minInt;
inline constexpr auto& maxOfInts = maxInt;

constexpr void resetIndexPair (std::pair<std::int32_t, std::int32_t>& indexes)
{
    indexes = { -1, -1 };
}

// 0 for a size of 0 or less; otherwise at least 2, and at most 2^30, the last one that fits.
constexpr std::int32_t nextPowerOfTwo (std::int32_t size)
{
    return size <= 0 ? 0 : std::int32_t (std::bit_ceil (std::uint32_t (std::clamp (size, 2, 1 << 30))));
}

// Truncates. A time of 0 or less is passed through.
constexpr std::int32_t microsecondsToSamples (std::int32_t sampleRate, std::int32_t microseconds)
{
    if (microseconds <= 0)
        return microseconds;

    using Limits = std::numeric_limits<std::int32_t>;
    return std::int32_t (
        std::clamp<double> (double (sampleRate) * microseconds / 1e6, Limits::min(), Limits::max()));
}

// Changes one bit of value - base, and adds the base again. By mode, the bit
//   below 0   takes the state's lowest bit
//   0         flips, but is cleared for a state of -1
//   1         flips unless the state is 0
// and for any other mode it stays.
constexpr std::int16_t updateBitFlag (std::int16_t value, std::int16_t state, int bit, std::int16_t base,
                                      std::int16_t mode)
{
    const auto flags = std::uint32_t (value - base);
    const auto mask = std::uint32_t (1) << (bit & 31);
    const bool isSet = (flags & mask) != 0;

    bool flips = false;
    if (mode < 0)
        flips = isSet != ((state & 1) != 0);
    else if (mode == 0)
        flips = state != -1 || isSet;
    else if (mode == 1)
        flips = state != 0;
    return flips ? std::int16_t (base + (flags ^ mask)) : value;
}
} // namespace vorlan
