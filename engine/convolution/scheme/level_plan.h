// Which taps of a kernel go into partitions of which size. The scheme is explained in convolver.h.
#pragma once

#include <vector>

namespace vorlan
{
// A convolver's block length is a power of two between these.
inline constexpr int kShortestBlock = 16, kLongestBlock = 128;

// Kernels up to this length run in direct form, without any transform.
inline constexpr int kLongestDirectKernel = 64;

struct LevelPlan
{
    int firstTap = 0;
    int partitionSize = 0;
    int partitionCount = 0;
    int spreadBlocks = 1; // over how many blocks the work for one result is spread
};

// The head first, then the levels behind it, as far as kernels of up to `capacity` taps reach.
std::vector<LevelPlan> planLevels (int blockLength, int capacity);
} // namespace vorlan
