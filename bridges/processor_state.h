// What the number crunching asks of the processor, and the floating-point modes that it sets there.
#pragma once

#include <algorithm>
#include <atomic>

#include <pmmintrin.h>

namespace bridges
{
namespace detail
{
inline std::atomic<int> threadCount { 1 };
}

// The configured number of threads, at least 1. It is only kept: every routine runs on its caller's thread.
inline void astnt (int count)
{
    detail::threadCount = std::max (count, 1);
}

inline int agtnt()
{
    return detail::threadCount;
}

// Flush-to-zero and denormals-are-zero for the calling thread. Each changes its own bit alone: callers have
// chosen a rounding mode and exception masks before.
inline void asftz (bool on)
{
    _MM_SET_FLUSH_ZERO_MODE (on ? _MM_FLUSH_ZERO_ON : _MM_FLUSH_ZERO_OFF);
}

inline void asdaz (bool on)
{
    _MM_SET_DENORMALS_ZERO_MODE (on ? _MM_DENORMALS_ZERO_ON : _MM_DENORMALS_ZERO_OFF);
}

// Whether SSE2 is there, which every x86-64 processor has.
inline bool issm2()
{
    return true;
}
} // namespace bridges
