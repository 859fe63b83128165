// Partitions of one size behind the head, and the timetable of their work.
#include "engine/convolution/scheme/level.h"

namespace vorlan
{
namespace
{
// About this many products of two bins take as long as transforming one tap.
constexpr int kProductsPerTap = 4;

// Catching up multiplies in steps of about this cost.
constexpr int kCatchUpStepCost = 1024;

// How many results can have been begun and not yet been played to their end.
int resultsUnderWay (const LevelPlan& plan)
{
    return (plan.firstTap + plan.partitionSize - 1) / plan.partitionSize;
}
} // namespace

Level::Level (const ConvolverSetup& setup, const LevelPlan& levelPlan)
    : plan (levelPlan), blockLength (setup.blockLength), partitions (setup, plan, resultsUnderWay (plan) - 1),
      window (setup.pool, 2 * plan.partitionSize)
{
    for (auto& kernel : kernels)
        kernel.spectrum = SampleArray (setup.pool, partitions.spectrumLength());
    catchUp.spectrum = SampleArray (setup.pool, partitions.spectrumLength());
}

void Level::takeBlock (const double* block, OutputRings& rings)
{
    auto* secondHalf = window.data() + plan.partitionSize;
    std::copy_n (block, blockLength, secondHalf + filled);
    filled += blockLength;
    ++blocksIntoResult;

    if (filled == plan.partitionSize)
    {
        partitions.pushInput (window.data());
        std::copy_n (secondHalf, plan.partitionSize, window.data());
        filled = blocksIntoResult = 0;
        ++latestResult;
    }

    for (int slot = 0; slot < kKernelSlots; ++slot)
        if (latestResult >= kernels[slot].firstRegularResult)
            followTimetable (slot, rings[slot]);
}

// When the work is spread, the first block does the forward transform and the last one the inverse.
void Level::followTimetable (int slot, OutputRing& ring)
{
    auto* spectrum = kernels[slot].spectrum.data();
    const auto isSpread = plan.spreadBlocks > 1;
    const auto slices = isSpread ? plan.spreadBlocks - 2 : 1;
    const auto slice = isSpread ? blocksIntoResult - 1 : blocksIntoResult;
    const auto groups = partitions.groupCount();

    if (slice >= 0 && slice < slices)
        partitions.multiply (slot, 0, groups * slice / slices, groups * (slice + 1) / slices, spectrum);
    if (blocksIntoResult == plan.spreadBlocks - 1)
        ring.add (timeOf (latestResult), partitions.toSamples (spectrum));
}

int Level::prepareKernel (int slot, std::span<const double> kernel, OutputRing& ring)
{
    return kernels[slot].stage == Stage::transforming ? transformPartition (slot, kernel)
                                                      : catchUpOneStep (slot, ring);
}

int Level::transformPartition (int slot, std::span<const double> kernel)
{
    auto& own = kernels[slot];
    const auto audibleBefore = partitions.audibleCount (slot);

    if (own.nextPartition < partitions.countFor (kernel))
    {
        partitions.addPartition (slot, kernel, own.nextPartition++);
        const auto wasOnlyZeros = partitions.audibleCount (slot) == audibleBefore;
        return wasOnlyZeros ? plan.partitionSize / kCopiesPerTap : plan.partitionSize;
    }

    if (audibleBefore == 0)
    {
        own.stage = Stage::ready;
        return 0;
    }

    own.stage = Stage::catchingUp;
    own.firstRegularResult = latestResult + 1;
    catchUp.result = latestResult;
    catchUp.nextGroup = 0;
    return 0;
}

int Level::catchUpOneStep (int slot, OutputRing& ring)
{
    // A result can run out while it is being made; its oldest input is then no longer there.
    if (catchUp.result < 0 || timeOf (catchUp.result + 1) <= ring.now())
    {
        kernels[slot].stage = Stage::ready;
        return 0;
    }

    if (catchUp.nextGroup == partitions.groupCount())
    {
        ring.add (timeOf (catchUp.result), partitions.toSamples (catchUp.spectrum.data()));
        --catchUp.result;
        catchUp.nextGroup = 0;
        return plan.partitionSize;
    }

    const auto costPerGroup = partitions.audibleCount (slot) * bridges::kBinsPerGroup / kProductsPerTap;
    const auto begin = catchUp.nextGroup;
    catchUp.nextGroup = std::min (begin + 1 + kCatchUpStepCost / costPerGroup, partitions.groupCount());
    partitions.multiply (slot, int (latestResult - catchUp.result), begin, catchUp.nextGroup,
                         catchUp.spectrum.data());
    return (catchUp.nextGroup - begin) * costPerGroup;
}

int Level::costOf (std::span<const double> kernel) const
{
    const auto taps = partitions.countFor (kernel) * plan.partitionSize;
    if (taps == 0)
        return 0;

    const auto missedResults = int (std::min<std::int64_t> (latestResult + 1, resultsUnderWay (plan)));
    return taps + missedResults * (taps / kProductsPerTap + plan.partitionSize);
}

void Level::dropKernel (int slot)
{
    auto& own = kernels[slot];
    own.stage = Stage::transforming;
    own.nextPartition = 0;
    own.firstRegularResult = kNever;
    partitions.dropKernel (slot);
}

void Level::zeroSignal()
{
    window.zero();
    partitions.zeroInputs();
    catchUp.spectrum.zero();
    for (auto& kernel : kernels)
        kernel.spectrum.zero();
}
} // namespace vorlan
