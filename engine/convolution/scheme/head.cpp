// The first partitions of a kernel, each one block long.
#include "engine/convolution/scheme/head.h"

namespace vorlan
{
Head::Head (const ConvolverSetup& setup, const LevelPlan& plan)
    : partitions (setup, plan, 0), instructionSet (setup.instructionSet),
      history (std::max (setup.blockLength, kLongestDirectKernel)),
      window (setup.pool, history + setup.blockLength), spectrum (setup.pool, partitions.spectrumLength())
{
    for (auto& kernel : kernels)
        kernel.tapStore = SampleArray (setup.pool, history);
}

void Head::setKernel (int slot, std::span<const double> kernel)
{
    auto& own = kernels[slot];
    own.isShort = kernel.size() <= kLongestDirectKernel;
    own.tailIsInRing = false;
    setDirectTaps (own, kernel);

    partitions.dropKernel (slot);
    for (int partition = 0; partition < partitionsFor (kernel); ++partition)
        partitions.addPartition (slot, kernel, partition);
}

void Head::setDirectTaps (Kernel& kernel, std::span<const double> taps) const
{
    const auto partition = std::size_t (partitions.size());
    const auto direct = kernel.isShort ? taps : taps.first (std::min (taps.size(), partition));

    kernel.tapStore.zero();
    kernel.firstTap = direct.empty() ? 0.0 : direct.front();
    const auto later = direct.subspan (direct.empty() ? 0 : 1);
    std::ranges::copy (later, kernel.tapStore.all().rbegin());

    // Zeros pad the later taps of a long kernel to a whole number of registers.
    kernel.laterTaps = kernel.tapStore.all().last (kernel.isShort ? later.size() : partition);
}

void Head::write (const double* input, int count)
{
    std::copy_n (input, count, block() + filled);
    filled += count;
    if (count == partitions.size())
        transformBlock();
}

void Head::render (int slot, OutputRing& ring, double* output, int count)
{
    if (blockIsTransformed && ! kernels[slot].isShort)
    {
        const auto result = makeResult (slot, 0);
        std::transform (result.begin(), result.end(), ring.currentBlock(), output, std::plus());
        return;
    }

    for (int i = 0; i < count; ++i)
        output[i] = renderSample (slot, ring, filled - count + i);
}

// What all partitions but the first give in this block depends on earlier blocks alone.
void Head::addTail (int slot, OutputRing& ring)
{
    ring.add (ring.now(), makeResult (slot, -1));
    kernels[slot].tailIsInRing = true;
}

void Head::finishBlock()
{
    if (! blockIsTransformed)
        transformBlock();

    std::shift_left (window.all().begin(), window.all().end(), partitions.size());
    filled = 0;
    blockIsTransformed = false;
    for (auto& kernel : kernels)
        kernel.tailIsInRing = false;
}

void Head::zeroSignal()
{
    window.zero();
    partitions.zeroInputs();
}

int Head::partitionsFor (std::span<const double> kernel) const
{
    return kernel.size() <= kLongestDirectKernel ? 0 : partitions.countFor (kernel);
}

void Head::transformBlock()
{
    partitions.pushInput (block() - partitions.size());
    blockIsTransformed = true;
}

std::span<const double> Head::makeResult (int slot, int age)
{
    partitions.multiply (slot, age, 0, partitions.groupCount(), spectrum.data());
    return partitions.toSamples (spectrum.data());
}
} // namespace vorlan
