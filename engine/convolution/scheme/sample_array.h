// An array of doubles from the engine's memory pool.
#pragma once

#include "engine/runtime/memory/pool_buffer.h"

#include <algorithm>

namespace vorlan
{
// It starts as zeros, aligned as RealFft needs it. Construction throws CoreAnsx when memory is short.
class SampleArray
{
public:
    SampleArray() = default;
    SampleArray (const CoreRef<CorePool>& pool, std::int64_t count)
    {
        buffer.allocate (pool, ElementType::float64, count);
    }

    double* data() { return static_cast<double*> (buffer.data()); }
    const double* data() const { return static_cast<const double*> (buffer.data()); }
    int size() const { return buffer.count(); }

    std::span<double> all() { return buffer.as<double>(); }
    std::span<const double> all() const { return buffer.as<double>(); }

    void zero() { std::ranges::fill (all(), 0.0); }

private:
    CoreBuffer buffer;
};
} // namespace vorlan
