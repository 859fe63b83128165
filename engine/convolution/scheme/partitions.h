// Overlap-save with partitions of one size: the spectra of the latest inputs, and those of two kernels.
#pragma once

#include "bridges/convolution_routines.h"
#include "bridges/real_fft.h"
#include "engine/convolution/scheme/level_plan.h"
#include "engine/convolution/scheme/sample_array.h"

#include <array>
#include <vector>

namespace vorlan
{
// One slot holds the kernel that plays, the other the one that is to replace it.
inline constexpr int kKernelSlots = 2;

// What all parts of one convolver have in common.
struct ConvolverSetup
{
    CoreRef<CorePool> pool;
    int blockLength = kLongestBlock;
    bridges::InstructionSet instructionSet = bridges::bestInstructionSet();
};

// Only the arithmetic: the head and the levels decide when each step is due.
class Partitions
{
public:
    // It remembers enough inputs for results up to `oldestAge` (see multiply).
    Partitions (const ConvolverSetup&, const LevelPlan&, int oldestAge);

    int size() const { return plan.partitionSize; }
    int groupCount() const { return size() / bridges::kBinsPerGroup + 1; }
    int spectrumLength() const { return groupCount() * bridges::kDoublesPerGroup; }

    // Transforms the latest 2 size() samples.
    void pushInput (const double* window);
    void zeroInputs() { inputs.zero(); }

    // How many of the partitions a kernel reaches.
    int countFor (std::span<const double> kernel) const;

    // To be called for a kernel's partitions in rising order. One that holds only zeros is left out.
    void addPartition (int slot, std::span<const double> kernel, int partition);
    void dropKernel (int slot) { kernels[slot].audible.clear(); }
    int audibleCount (int slot) const { return int (kernels[slot].audible.size()); }

    // Writes some groups of bins of a result's spectrum. Age 0 is the result for the latest input, 1 the one
    // before. Age -1 is the next one, as far as it is known: without its first partition.
    void multiply (int slot, int age, int beginGroup, int endGroup, double* spectrum);

    // Destroys the spectrum. The size() samples stay valid until the next transform.
    std::span<const double> toSamples (double* spectrum);

private:
    struct Kernel
    {
        SampleArray spectra;
        std::vector<int> audible;
    };

    bridges::SpectrumTable tableOf (SampleArray& values, int spectra) const;

    LevelPlan plan;
    bridges::InstructionSet instructionSet;
    bridges::RealFft fft;
    int inputCount, latestInput = 0; // older inputs follow the latest
    SampleArray inputs, sampleScratch, spectrumScratch;
    std::array<Kernel, kKernelSlots> kernels;
};
} // namespace vorlan
