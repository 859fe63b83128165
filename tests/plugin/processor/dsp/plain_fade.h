// The S-curve of all fades, one sample at a time.
#pragma once

#include <algorithm>

namespace orvanthelium
{
struct PlainFade
{
    bool isFinished() const { return position == length; }

    double next (bool on)
    {
        position = std::clamp (position + (on ? 1 : -1), 0, length);
        const auto x = double (position) / length;
        return x * x * (3 - 2 * x);
    }

    int length, position = length;
};
} // namespace orvanthelium
