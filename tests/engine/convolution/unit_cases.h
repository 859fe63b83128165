// The block lengths, instruction sets and call lengths that a player is tried with.
#pragma once

#include "tests/engine/convolution/unit_rig.h"

#include <gtest/gtest.h>

namespace test
{
template <typename Check>
void forEachUnit (Check check)
{
    for (const auto set : instructionSets())
        for (int blockLength = vorlan::kShortestBlock; blockLength <= vorlan::kLongestBlock; blockLength *= 2)
        {
            SCOPED_TRACE (testing::Message()
                          << "blocks of " << blockLength << ", instruction set " << int (set));
            check (UnitOptions { blockLength, set });
        }
}

// From 1 to 300, with many single samples among them.
class RandomLengths
{
public:
    explicit RandomLengths (unsigned seed = 1) : random (seed) {}
    int operator()() { return random() % 4 == 0 ? 1 : 1 + int (random() % 300); }

private:
    std::mt19937 random;
};
} // namespace test
