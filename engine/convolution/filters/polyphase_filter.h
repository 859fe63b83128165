// An FIR filter split into phases, with which the FIR clipper forms raise and lower their sample rate.
#pragma once

#include "engine/convolution/filters/batched_convolver.h"

#include <vector>

namespace vorlan
{
class CoreOvpz
{
public:
    explicit CoreOvpz (CoreRef<CorePool> memoryPool) : pool (std::move (memoryPool)) {}

    // Phase l takes the samples l, l + phases and so on; what does not go round all phases is dropped.
    // A batch length below 1 asks for the direct form; any other is raised to a power of two.
    // Returns the latency: 0, or that batch length. After a CoreAnsx the filter is transparent.
    int setKernel (std::span<const double> kernel, int phases, int batchLength);

    // Feeds one sample into a phase, and returns that phase's next output. It allocates nothing.
    double step (int phase, double input);

    // Without a tap for every phase, each phase passes its input on: a caller's gains that make up for a
    // kernel's level do not apply then.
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
