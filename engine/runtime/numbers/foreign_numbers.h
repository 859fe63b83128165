// What makes a number from a document or a file, or a sum of such numbers, safe to use.
#pragma once

#include <cmath>
#include <concepts>
#include <cstdint>
#include <limits>

namespace vorlan
{
// Neither NaN nor an overflow. The audio thread rounds toward zero, where an overflow is not infinite: it is
// the greatest double, or a hair less after the next sum.
inline bool isUsableNumber (double value)
{
    return std::abs (value) < 0.999 * std::numeric_limits<double>::max();
}

inline double finiteOrZero (double value)
{
    return isUsableNumber (value) ? value : 0.0;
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
