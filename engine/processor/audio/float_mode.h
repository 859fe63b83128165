// The floating-point mode in which a processor computes.
#pragma once

#include <xmmintrin.h>

namespace vorlan
{
// Subnormals are 0, exceptions are masked, and results round toward zero, so that a feedback always dies
// away. Compilers move sums across a change of mode: do the work in a function that isn't inlined.
class [[nodiscard]] ProcessingFloatMode
{
public:
    ProcessingFloatMode() { _mm_setcsr (kMode); }
    ~ProcessingFloatMode() { _mm_setcsr (callersMode & ~kStatusFlags); }
    ProcessingFloatMode (const ProcessingFloatMode&) = delete;
    ProcessingFloatMode& operator= (const ProcessingFloatMode&) = delete;

private:
    static constexpr unsigned kMode = 0xFFC0, kStatusFlags = 0x3F;

    const unsigned callersMode = _mm_getcsr();
};
} // namespace vorlan
