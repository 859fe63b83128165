// The gain of a program that has no kernels.
#include "engine/stages/gainpad/gain_pad_holder.h"

#include <gtest/gtest.h>

namespace vorlan
{
namespace
{
TEST (GainPadHolder, multipliesItsItems)
{
    struct Case
    {
        GainPadSettings settings;
        double left, right;
    };
    GainPadHolder holder (SignalTableRef::make());
    for (auto& c : { Case { { .items = { { 0.5 }, { 0.25 } } }, 0.125, 0.125 },
                     { {}, 1, 1 },
                     { { .items = { { 0.5, "OFF" }, { 3, "LFO1" } } }, 2, 2 },
                     { { .muteLeft = true, .items = { { 0.5 } } }, 0, 0.5 },
                     { { .muteRight = true }, 1, 0 },
                     { { .mute = true }, 0, 0 },
                     { { .items = { { HUGE_VAL, "0" } } }, 0.5, 0.5 },
                     { { .items = { { 1e300 }, { 1e300 } } }, 0, 0 } })
    {
        holder.configure (c.settings);
        EXPECT_EQ (holder.leftGain(), 1);
        holder.update();
        EXPECT_EQ (holder.leftGain(), c.left);
        EXPECT_EQ (holder.rightGain(), c.right);
    }
}
} // namespace
} // namespace vorlan
