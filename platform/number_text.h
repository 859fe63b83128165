// Numbers to texts and back as the C locale has them, whatever locale the host has set.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace platform
{
// As printf with one double, at any length: "%G", "%.2f", "%020.10f", "%4.1f dB". It knows the conversions
// f, e and g in both cases, the flags "-+ 0", a width and a precision; any other conversion is copied.
std::string formatDouble (std::string_view format, double value);

// As strtod: white space and a sign may lead, the longest number counts, and there being none gives 0.
double parseDouble (std::string_view text) noexcept;

// As atoi with a 32-bit long: what lies beyond its range is clamped.
std::int32_t parseInt (std::string_view text) noexcept;

// Towards zero. NaN and what doesn't fit give the lowest value, as the processor's conversion does.
constexpr std::int32_t truncateToInt (double value) noexcept
{
    return value > -2147483649.0 && value < 2147483648.0 ? std::int32_t (value) : INT32_MIN;
}
} // namespace platform
