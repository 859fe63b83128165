// Pointers to a left and a right channel.
#pragma once

#include <array>

namespace vorlan
{
using InputPair = std::array<const double*, 2>;
using OutputPair = std::array<double*, 2>;

template <typename Sample>
std::array<Sample*, 2> advanced (std::array<Sample*, 2> pair, int samples)
{
    return { pair[0] + samples, pair[1] + samples };
}

inline InputPair asInput (OutputPair pair)
{
    return { pair[0], pair[1] };
}
} // namespace vorlan
