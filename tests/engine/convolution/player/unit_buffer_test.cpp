// A unit's settings, changed by one thread while another plays.
#include "tests/engine/convolution/unit_rig.h"

#include <gtest/gtest.h>

#include <thread>

using namespace test;

TEST (UnitBuffer, letsKernelsFadeWhileAnotherThreadChangesTheRate)
{
    UnitRig rig (nodeWith (both ({ 1.0 })));
    std::atomic<bool> isDone { false };
    std::thread host (
        [&]
        {
            for (int round = 0; round < 300; ++round)
                rig.settings->setSampleRate (round % 2 ? 44100 : 192000);
            isDone = true;
        });

    for (int round = 0; round < 100 || ! isDone; ++round)
    {
        rig.node->mix (both ({ round % 3 ? 0.5 : 1.0 }));
        const auto [lowest, highest] = std::ranges::minmax (rig.play (both (Samples (300, 1.0)), 128)[0]);
        EXPECT_TRUE (lowest > 0.499 && highest < 1.001);
    }
    host.join();

    rig.node->mix (both ({ 0.0 }));
    EXPECT_EQ (rig.play (both (Samples (3000, 1.0)), 128)[0].back(), 0);
}
