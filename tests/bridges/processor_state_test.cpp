// The thread count and the floating-point modes.
#include "bridges/processor_state.h"

#include <gtest/gtest.h>

TEST (ProcessorState, keepsAThreadCountOfAtLeastOne)
{
    bridges::setThreadCount (4);
    EXPECT_EQ (bridges::threadCount(), 4);
    bridges::setThreadCount (0);
    EXPECT_EQ (bridges::threadCount(), 1);
}

TEST (ProcessorState, setsEachDenormalModeAndLeavesTheRoundingAlone)
{
    constexpr unsigned towardZero = 0x7F80;
    const auto saved = _mm_getcsr();

    _mm_setcsr (towardZero);
    bridges::setFlushToZero (true);
    const auto withFlush = _mm_getcsr();
    bridges::setDenormalsAreZero (true);
    const auto withBoth = _mm_getcsr();
    _mm_setcsr (saved);

    EXPECT_EQ (withFlush, 0xFF80u);
    EXPECT_EQ (withBoth, 0xFFC0u);
}
