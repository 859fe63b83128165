// Test signals, the plain convolution that results are held against, and the instruction sets to try.
#pragma once

#include "bridges/instruction_set.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>
#include <span>
#include <vector>

namespace test
{
using Samples = std::vector<double>;

// Between -1 and 1, the same for the same seed.
inline Samples noise (int count, unsigned seed)
{
    std::mt19937 random (seed);
    std::uniform_real_distribution<double> values (-1.0, 1.0);
    Samples samples (count);
    std::ranges::generate (samples, [&] { return values (random); });
    return samples;
}

// As long as the signal. Sanitizing its one loop would take most of the tests' time.
[[gnu::no_sanitize ("address", "undefined", "thread")]] inline Samples convolved (const Samples& signal,
                                                                                  const Samples& kernel)
{
    Samples result (signal.size());
    auto* sums = result.data();
    const auto* samples = signal.data();
    for (std::size_t tap = 0, length = signal.size(); tap < kernel.size(); ++tap)
        if (const auto weight = kernel[tap]; weight != 0)
            for (auto i = tap; i < length; ++i)
                sums[i] += weight * samples[i - tap];
    return result;
}

// Infinite when the lengths differ or a value is not a number.
inline double largestDifference (std::span<const double> first, std::span<const double> second)
{
    constexpr auto infinite = std::numeric_limits<double>::infinity();
    if (first.size() != second.size())
        return infinite;

    double largest = 0;
    for (std::size_t i = 0; i < first.size(); ++i)
    {
        const auto difference = std::abs (first[i] - second[i]);
        largest = std::isnan (difference) ? infinite : std::max (largest, difference);
    }
    return largest;
}

// Those that this processor runs.
inline std::vector<bridges::InstructionSet> instructionSets()
{
    using enum bridges::InstructionSet;
    return bridges::bestInstructionSet() == avx2 ? std::vector { sse2, avx2 } : std::vector { sse2 };
}
} // namespace test
