// Pseudo-random numbers of 15 bits, the same sequence on every system.
#pragma once

#include <cstdint>

namespace vorlan
{
class RandomGenerator
{
public:
    static constexpr std::int32_t kLargest = 0x7fff;

    constexpr explicit RandomGenerator (std::uint32_t seed = 1) : state (seed) {}

    constexpr std::int32_t next()
    {
        state = state * 214013 + 2531011;
        return (state >> 16) & kLargest;
    }

private:
    std::uint32_t state;
};

// These use a generator of the calling thread's own. A loaded module's thread-local storage is allocated at
// its first use, so whatever runs on the audio thread keeps a RandomGenerator as a member instead.
void seedRandom (std::uint32_t seed);
std::int32_t nextRandom();

// From 0 to |bound| - 1, and never above RandomGenerator::kLargest. A bound of 0 gives 0.
std::int32_t randomBelow (std::int32_t bound);
} // namespace vorlan
