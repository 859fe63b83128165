// The CPU's denormal modes, its vector instructions, and the configured number of threads.
#pragma once

#include <algorithm>
#include <atomic>

#include <pmmintrin.h>

namespace bridges
{
namespace detail
{
inline std::atomic<int> configuredThreads { 1 };
}

// At least 1. The number is only kept for the log: every routine runs on its caller's thread.
inline void setThreadCount (int count)
{
    detail::configuredThreads = std::max (count, 1);
}

inline int threadCount()
{
    return detail::configuredThreads;
}

// Flush-to-zero and denormals-are-zero for the calling thread. Each changes its own bit alone, so the
// rounding mode and the exception masks stay.
inline void setFlushToZero (bool on)
{
    _MM_SET_FLUSH_ZERO_MODE (on ? _MM_FLUSH_ZERO_ON : _MM_FLUSH_ZERO_OFF);
}

inline void setDenormalsAreZero (bool on)
{
    _MM_SET_DENORMALS_ZERO_MODE (on ? _MM_DENORMALS_ZERO_ON : _MM_DENORMALS_ZERO_OFF);
}

// Whether SSE2 is there, which every x86-64 processor has.
inline bool hasSse2()
{
    return true;
}
} // namespace bridges
