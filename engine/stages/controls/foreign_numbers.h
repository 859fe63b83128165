// What makes a number from a program document, or a sum of such numbers, safe to use.
#pragma once

#include <cmath>
#include <concepts>
#include <cstdint>
#include <limits>

namespace vorlan
{
inline double finiteOrZero (double value)
{
    return std::isfinite (value) ? value : 0.0;
}

// The integer part, or the nearest value that the type has. NaN gives 0.
template <std::signed_integral Integer = std::int32_t>
constexpr Integer saturatedInteger (double value)
{
    using Limits = std::numeric_limits<Integer>;
    if (value >= double (Limits::max()))
        return Limits::max();
    if (value <= double (Limits::min()))
        return Limits::min();
    return value == value ? Integer (value) : 0;
}
} // namespace vorlan
