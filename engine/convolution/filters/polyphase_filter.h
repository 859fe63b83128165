// An FIR filter split into phases, with which the batched FIR clipper forms raise and lower the sample rate.
#pragma once

#include "engine/convolution/filters/batched_convolver.h"

#include <vector>

namespace vorlan
{
class CoreOvpz
{
public:
    explicit CoreOvpz (CoreRef<CorePool> memoryPool) : pool (std::move (memoryPool)) {}

    // Phase l takes the taps l, l + phases and so on. Taps left over at the end are dropped.
    // A batch length below 1 asks for the direct form; any other is raised to a power of two.
    // Returns the latency: 0, or that batch length. After a CoreAnsx the filter is transparent.
    int setKernel (std::span<const double> kernel, int phases, int batchLength);

    // Feeds one sample into a phase, and returns that phase's next output. It allocates nothing.
    double step (int phase, double input);

    // True after a kernel with fewer taps than phases: every phase then passes its input on unchanged, so a
    // caller must not compensate for the kernel's level.
    bool isTransparent() const { return directPhases.empty() && batchedPhases.empty(); }

private:
    class DirectPhase
    {
    public:
        DirectPhase (const CoreRef<CorePool>&, std::span<const double> taps);
        double step (double input);

    private:
        SampleArray kernel, accumulation;
        int position; // from the kernel's length up to twice that
    };

    CoreRef<CorePool> pool;
    std::vector<DirectPhase> directPhases;
    std::vector<Tesk7> batchedPhases;
};
} // namespace vorlan
