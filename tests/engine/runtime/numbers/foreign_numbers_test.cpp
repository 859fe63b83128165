// Numbers from documents and files.
#include "engine/runtime/numbers/foreign_numbers.h"

#include <gtest/gtest.h>

namespace vorlan
{
namespace
{
// Fractions are cut towards zero and NaN becomes 0. The last case, 2^63, is one more than the
// largest 64 bit integer.
TEST (ForeignNumbers, saturateAsIntegers)
{
    EXPECT_EQ (saturatedInteger (-2.9), -2);
    EXPECT_EQ (saturatedInteger (3e9), INT32_MAX);
    EXPECT_EQ (saturatedInteger (-HUGE_VAL), INT32_MIN);
    EXPECT_EQ (saturatedInteger (std::nan ("")), 0);
    EXPECT_EQ (saturatedInteger<std::int64_t> (0x1p63), INT64_MAX);
}
} // namespace
} // namespace vorlan
