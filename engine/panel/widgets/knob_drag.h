// How far a drag with the mouse moves a value of the panel.
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>

namespace vorlan
{
// From 0 to 1. Upwards is coarse and to the right is fine. The last position becomes the new one.
constexpr double dragKnobValue (double value, std::int32_t& lastX, std::int32_t& lastY, std::int32_t x,
                                std::int32_t y)
{
    const auto pixelsUp = double (std::exchange (lastY, y)) - y;
    const auto pixelsRight = x - double (std::exchange (lastX, x));
    return std::clamp (value + pixelsUp * 0.012 + pixelsRight * 0.0012, 0.0, 1.0);
}
} // namespace vorlan
