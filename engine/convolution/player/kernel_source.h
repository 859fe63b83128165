// What a player sees of the vector node whose kernels it plays.
#pragma once

#include "engine/convolution/player/channel_pair.h"

#include <cstdint>

namespace vorlan
{
// The base of a vector node. Only the thread of the block step uses it, or others while that is paused.
struct KernelSource
{
    struct Set
    {
        OutputPair kernels {}; // workLength samples each; the second set has them only with SMOOTH
        bool isMixed = false;  // a mix has been written since they were allocated
        bool dirty = false; // set by the tick; cleared by its kernel timer, or by the player that has looked
    };

    std::array<Set, 2> sets;
    int currentSet = 0; // the one that was mixed into last

    int currentLength = 0; // how much of a kernel is played
    int workLength = 0;    // the most that it can become without a reinitAlgorithm

    // Raised whenever a mix, a fade or a resize has written either set, or currentLength has changed.
    std::uint32_t writeCount = 0;
};
} // namespace vorlan
