// Which taps of a kernel go into partitions of which size.
#include "engine/convolution/scheme/level_plan.h"

#include <algorithm>
#include <limits>

namespace vorlan
{
namespace
{
struct Run
{
    int count, size, spreadSamples = 0;
};

// Found by measuring. Partitions of N whose work is spread over s samples must not begin before tap N + s.
std::vector<Run> runsFor (int blockLength)
{
    constexpr Run middle { 9, 512 }, rest { std::numeric_limits<int>::max(), 4096, 1024 };
    switch (blockLength)
    {
        case 16:
            return { { 6, 16 }, { 9, 64 }, middle, rest };
        case 32:
            return { { 6, 32 }, { 6, 128 }, middle, rest };
        case 64:
            return { { 12, 64 }, middle, rest };
        default:
            return { { 6, 128 }, middle, rest };
    }
}
} // namespace

std::vector<LevelPlan> planLevels (int blockLength, int capacity)
{
    if (capacity <= kLongestDirectKernel)
        return { { .partitionSize = blockLength } };

    std::vector<LevelPlan> levels;
    int firstTap = 0;
    for (const auto& run : runsFor (blockLength))
    {
        const auto needed = (capacity - firstTap - 1) / run.size + 1;
        levels.push_back ({ firstTap, run.size, std::min (needed, run.count),
                            std::max (1, run.spreadSamples / blockLength) });
        if (needed <= run.count)
            break;
        firstTap += run.count * run.size;
    }
    return levels;
}
} // namespace vorlan
