// The default routines with which vector nodes allocate, mix and finish their kernels.
#include "engine/convolution/algorithms/buffer_routines.h"

#include "bridges/kernel_routines.h"
#include "engine/runtime/numbers/levels.h"

#include <algorithm>
#include <functional>

namespace vorlan
{
namespace
{
void flushPair (int length, double* left, double* right)
{
    bridges::kllad (length, left);
    bridges::kllad (length, right);
}

template <typename Add>
void forEachWeightedInput (const MixJob& job, Add add)
{
    const auto& parameters = job.parameters;
    if (! job.vectorMode)
    {
        for (std::size_t input = 0; input < job.inputLefts.size(); ++input)
            add (input, parameters.gain);
        return;
    }

    if (parameters.lowerIndex >= 0)
        add (std::size_t (parameters.lowerIndex), parameters.lowerWeight);
    if (parameters.upperIndex >= 0)
        add (std::size_t (parameters.upperIndex), parameters.upperWeight);
}

double* allocateZeros (void*, CorePool& pool, int count)
{
    return static_cast<double*> (pool.allocate (ElementType::float64, count));
}

void freeSamples (void*, CorePool& pool, double* samples)
{
    pool.free (samples);
}

void copyOrClear (void*, double* destination, const double* source, int count, int offset, bool flush)
{
    if (source == nullptr)
        std::fill_n (destination + offset, count, 0.0);
    else
        std::copy_n (source, count, destination + offset);

    if (flush)
        bridges::kllad (count, destination + offset);
}

void scaleKernels (void*, double* left, double* right, int count, double gain)
{
    bridges::mixr1 (count, left, right, gain);
    flushPair (count, left, right);
}

void finishKernels (void*, int length, double* left, double* right, int fadeInLength, const double* window,
                    int fadeOutLength, const double* curve)
{
    if (const auto windowed = std::min (fadeInLength, length); windowed > 0)
        for (auto* side : { left, right })
            std::transform (side, side + windowed, window, side, std::multiplies());

    bridges::mkefo (length, fadeOutLength, left, right, curve);
    if (fadeInLength != 0 || fadeOutLength != 0)
        flushPair (length, left, right);
}

void addInput (const MixJob& job, std::size_t input, double weight)
{
    const bridges::MixOutputs outputs { job.left, job.right };
    const bridges::MixInputs inputs { job.inputLefts[input], job.inputRights[input] };
    const auto& pan = job.parameters;

    if (job.pan)
        bridges::mixr3 (job.length, outputs, inputs, weight * pan.a, weight * pan.b, weight * pan.d,
                        weight * pan.c);
    else
        bridges::mixr2 (job.length, outputs, inputs, weight);
}

void mixKernels (void*, const MixJob& job)
{
    if (! job.converged)
    {
        bridges::mixr1 (job.length, job.left, job.right, job.parameters.liquid);
        forEachWeightedInput (job, [&] (std::size_t input, double weight) { addInput (job, input, weight); });
    }
    flushPair (job.length, job.left, job.right);
}
} // namespace

BufferRoutines BufferRoutines::withDefaults() const
{
    const auto orElse = [] (auto own, auto fallback) { return own != nullptr ? own : fallback; };
    return { orElse (allocate, allocateZeros), orElse (free, freeSamples),     orElse (copy, copyOrClear),
             orElse (scale, scaleKernels),     orElse (finish, finishKernels), orElse (mix, mixKernels) };
}

void mixScalar (void*, const MixJob& job)
{
    auto value = job.left[0];
    if (! job.converged)
    {
        value *= job.parameters.liquid;
        forEachWeightedInput (job, [&] (std::size_t input, double weight)
                              { value += weight * job.inputLefts[input][0]; });
    }
    job.left[0] = flushSubnormal (value);
}
} // namespace vorlan
