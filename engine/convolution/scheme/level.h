// Partitions of one size behind the head, and the timetable of their work.
#pragma once

#include "engine/convolution/scheme/output_ring.h"
#include "engine/convolution/scheme/partitions.h"

#include <limits>

namespace vorlan
{
using OutputRings = std::array<OutputRing, kKernelSlots>;

// The work on a new kernel is counted in taps: transforming a partition of N taps costs N. Copying or
// comparing this many takes about as long as transforming one.
inline constexpr int kCopiesPerTap = 8;

// With partitions of N, result r answers the input from r N to (r + 1) N. It is begun when that input is
// complete, and is due firstTap samples after r N.
class Level
{
public:
    Level (const ConvolverSetup&, const LevelPlan&);

    // Takes a complete block and does the work that falls to it, for every kernel that has its spectra.
    void takeBlock (const double* block, OutputRings&);

    // Takes one step with a new kernel: first its partitions, one by one, then the results that were begun
    // without it. Returns the step's cost.
    int prepareKernel (int slot, std::span<const double> kernel, OutputRing&);
    bool isReady (int slot) const { return kernels[slot].stage == Stage::ready; }

    // What all the steps cost at most, roughly.
    int costOf (std::span<const double> kernel) const;

    void dropKernel (int slot);
    void zeroSignal();

private:
    static constexpr auto kNever = std::numeric_limits<std::int64_t>::max();

    enum class Stage
    {
        transforming,
        catchingUp,
        ready
    };

    struct Kernel
    {
        Stage stage = Stage::transforming;
        int nextPartition = 0;
        std::int64_t firstRegularResult = kNever; // the timetable makes this one and all later ones
        SampleArray spectrum;                     // of the result that it is making
    };

    // The results before a new kernel's first regular one, made from the latest back to the oldest still due.
    struct CatchUp
    {
        std::int64_t result = -1;
        int nextGroup = 0;
        SampleArray spectrum;
    };

    void followTimetable (int slot, OutputRing&);
    int transformPartition (int slot, std::span<const double> kernel);
    int catchUpOneStep (int slot, OutputRing&);
    std::int64_t timeOf (std::int64_t result) const { return result * plan.partitionSize + plan.firstTap; }

    LevelPlan plan;
    int blockLength;
    Partitions partitions;
    SampleArray window; // the last complete N samples, and the N that are being filled
    int filled = 0;
    std::int64_t latestResult = -1;
    int blocksIntoResult = 0;
    std::array<Kernel, kKernelSlots> kernels;
    CatchUp catchUp;
};
} // namespace vorlan
