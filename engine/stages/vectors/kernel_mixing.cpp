// The mixing, scaling and fading of kernel pairs.
#include "engine/stages/vectors/kernel_mixing.h"

#include "bridges/kernel_routines.h"
#include "engine/runtime/numbers/curves.h"
#include "engine/runtime/numbers/levels.h"

namespace vorlan
{
namespace
{
void flushPair (int length, OutputPair pair)
{
    for (auto* side : pair)
        bridges::flushSubnormals (length, side);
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

void addInput (const MixJob& job, std::size_t input, double weight)
{
    const InputPair inputs { job.inputLefts[input], job.inputRights[input] };
    const auto& pan = job.parameters;

    if (job.pan)
        bridges::addPanned (job.length, job.output, inputs, weight * pan.a, weight * pan.b, weight * pan.d,
                            weight * pan.c);
    else
        bridges::addWeighted (job.length, job.output, inputs, weight);
}
} // namespace

void KernelPair::copyFrom (const KernelPair& other)
{
    copyScaledPadded (left.all(), other.left.all(), 1);
    copyScaledPadded (right.all(), other.right.all(), 1);
}

void KernelPair::fitTo (const CoreRef<CorePool>& pool, int length)
{
    if (length == size())
        return;

    KernelPair fitted (pool, length);
    fitted.copyFrom (*this);
    *this = std::move (fitted);
}

void KernelPair::scale (double gain)
{
    bridges::applyGain (size(), left.data(), right.data(), gain);
    flushPair (size(), pointers());
}

void KernelPair::fade (int length, std::span<const double> fadeIn, std::span<const double> fadeOut)
{
    if (fadeIn.empty() && fadeOut.empty())
        return;

    const auto start = fadeIn.first (std::min (fadeIn.size(), std::size_t (length)));
    for (auto* side : pointers())
        std::transform (start.begin(), start.end(), side, side, std::multiplies());

    bridges::fadeOutEnd (length, int (fadeOut.size()), left.data(), right.data(), fadeOut.data());
    flushPair (length, pointers());
}

void mixKernels (const MixJob& job)
{
    bridges::applyGain (job.length, job.output[0], job.output[1], job.parameters.liquid);
    forEachWeightedInput (job, [&] (std::size_t input, double weight) { addInput (job, input, weight); });
    flushPair (job.length, job.output);
}

void mixFirstValue (const MixJob& job)
{
    auto value = job.output[0][0] * job.parameters.liquid;
    forEachWeightedInput (job, [&] (std::size_t input, double weight)
                          { value += weight * job.inputLefts[input][0]; });
    job.output[0][0] = flushSubnormal (value);
}
} // namespace vorlan
