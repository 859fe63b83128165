// The two channels that a routine works on in place.
#pragma once

#include <array>

namespace bridges
{
using StereoChannels = std::array<double*, 2>;
} // namespace bridges
