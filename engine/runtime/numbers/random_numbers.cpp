// Each thread's own pseudo-random numbers.
#include "engine/runtime/numbers/random_numbers.h"

namespace vorlan
{
namespace
{
thread_local RandomGenerator generator;
}

void seedRandom (std::uint32_t seed)
{
    generator = RandomGenerator (seed);
}

std::int32_t nextRandom()
{
    return generator.next();
}

std::int32_t randomBelow (std::int32_t bound)
{
    // A remainder has the sign of the dividend, whatever the divisor's.
    return bound == 0 ? 0 : nextRandom() % bound;
}
} // namespace vorlan
