// Conversions between gain and decibels for loops over samples, as exact as single precision allows.
// They have neither calls nor branches, so such a loop is vectorised; the Windows C library's log10 and pow
// would cost more than all the rest of a band.
#pragma once

#include <bit>
#include <cstdint>
#include <numbers>

namespace orvanthelium
{
namespace fastDecibels
{
inline constexpr float perNeper = float (20 / std::numbers::ln10);
inline constexpr float perOctave = float (20 * std::numbers::ln2 / std::numbers::ln10);
inline constexpr int mantissaBits = 23;

// For a gain above 0 that is no denormal.
inline float fromGain (float gain)
{
    // gain = 2^octaves * rest, with the rest between the square roots of a half and of two.
    const auto bits = std::bit_cast<std::uint32_t> (gain);
    const auto octaves = std::int32_t (bits - std::bit_cast<std::uint32_t> (0.70710678f)) >> mantissaBits;
    const auto rest = std::bit_cast<float> (bits - std::uint32_t (octaves << mantissaBits));

    // ln (rest) = 2 artanh (t)
    const auto t = (rest - 1) / (rest + 1), t2 = t * t;
    const auto artanh = t + t * t2 * (1.0f / 3 + t2 * (1.0f / 5 + t2 * (1.0f / 7 + t2 * (1.0f / 9))));
    return float (octaves) * perOctave + artanh * (2 * perNeper);
}

// For -700 to 700 dB.
inline float toGain (float decibels)
{
    // Adding 1.5 * 2^23 rounds to a whole number, and leaves that number in the lowest bits.
    constexpr auto rounder = 12582912.0f;
    const auto shifted = decibels * (1 / perOctave) + rounder;
    const auto x = (decibels - (shifted - rounder) * perOctave) * (1 / perNeper);

    const auto tail = 1.0f / 24 + x * (1.0f / 120 + x * (1.0f / 720 + x * (1.0f / 5040)));
    const auto exponential = 1 + x * (1 + x * (1.0f / 2 + x * (1.0f / 6 + x * tail)));
    return std::bit_cast<float> (std::bit_cast<std::uint32_t> (exponential)
                                 + (std::bit_cast<std::uint32_t> (shifted) << mantissaBits));
}
} // namespace fastDecibels
} // namespace orvanthelium
