// The fixed factors of the processing stages.
#pragma once

#include <numbers>

namespace vorlan::constants
{
inline constexpr double sqrt2 = std::numbers::sqrt2;
inline constexpr double inverseLn2 = std::numbers::log2e;

// An envelope follower's time constant is its attack or release time multiplied by one of these.
inline constexpr double timeFactor10To90Percent = 0.45511961331341866; // 1 / ln 9
inline constexpr double timeFactorTo37Percent = 1.0003277665825259;    // -1 / ln 0.368
inline constexpr double timeFactorTo1Percent = 0.21714724095162594;    // -1 / ln 0.01

inline constexpr double halfPiOverSqrt1Point2 = 1.433934302386369;
} // namespace vorlan::constants
