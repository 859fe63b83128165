// Convolution of one channel without latency.
#include "engine/convolution/scheme/convolver.h"

#include <cstring>

namespace vorlan
{
namespace
{
OutputRings ringsFor (const ConvolverSetup& setup, const LevelPlan& lastLevel)
{
    const auto ring = [&] { return OutputRing (setup.pool, setup.blockLength, lastLevel.firstTap); };
    return { ring(), ring() };
}
} // namespace

Convolver::Convolver (const ConvolverSetup& setup, int capacity)
    : Convolver (setup, capacity, planLevels (setup.blockLength, capacity))
{
}

Convolver::Convolver (const ConvolverSetup& setup, int capacity, std::span<const LevelPlan> plans)
    : instructionSet (setup.instructionSet), head (setup, plans.front()),
      rings (ringsFor (setup, plans.back())), kernelStore (setup.pool, capacity)
{
    for (const auto& plan : plans.subspan (1))
        levels.emplace_back (setup, plan);
}

void Convolver::process (const double* input, double* output, int count)
{
    for (int done = 0, length = 0; done < count; done += length)
    {
        length = std::min (count - done, samplesLeftInBlock());
        head.write (input + done, length);
        head.render (playing, rings[playing], output + done, length);
        if (samplesLeftInBlock() == 0)
            finishBlock();
    }
}

void Convolver::processBoth (const double* input, double* output, double* newOutput, int count)
{
    head.write (input, count);
    head.render (playing, rings[playing], output, count);
    head.render (spare(), rings[spare()], newOutput, count);
    if (samplesLeftInBlock() == 0)
        finishBlock();
}

void Convolver::finishBlock()
{
    for (auto& ring : rings)
        ring.finishBlock();
    for (auto& level : levels)
        level.takeBlock (head.completeBlock(), rings);
    head.finishBlock();
}

void Convolver::zeroSignal()
{
    head.zeroSignal();
    for (auto& level : levels)
        level.zeroSignal();
    for (auto& ring : rings)
        ring.zero();
}

void Convolver::setKernel (std::span<const double> kernel)
{
    beginChange (kernel);
    rushChange();
}

bool Convolver::holds (std::span<const double> kernel) const
{
    const auto taps = playablePart (kernel);
    return taps.size() == latestKernel.size()
           && (taps.empty() || std::memcmp (taps.data(), latestKernel.data(), taps.size_bytes()) == 0);
}

int Convolver::beginChange (std::span<const double> kernel)
{
    const auto taps = playablePart (kernel);
    std::ranges::copy (taps, kernelStore.data());
    latestKernel = kernelStore.all().first (taps.size());
    unprepared = 1 + levels.size();
    return int (taps.size()) / kCopiesPerTap;
}

int Convolver::costOfChange() const
{
    auto cost = head.costOf (latestKernel);
    for (const auto& level : levels)
        cost += level.costOf (latestKernel);
    return cost;
}

int Convolver::continueChange()
{
    if (unprepared == 1)
    {
        head.setKernel (spare(), latestKernel);
        unprepared = 0;
        return head.costOf (latestKernel);
    }

    auto& level = levels[unprepared - 2];
    const auto cost = level.prepareKernel (spare(), latestKernel, rings[spare()]);
    if (level.isReady (spare()))
        --unprepared;
    return cost;
}

void Convolver::finishChange()
{
    for (auto& level : levels)
        level.dropKernel (playing);
    rings[playing].zero();
    playing = spare();
}

void Convolver::rushChange()
{
    while (! isChangeReady())
        continueChange();
    finishChange();
}

std::span<const double> Convolver::playablePart (std::span<const double> kernel) const
{
    const auto room = std::min (kernel.size(), std::size_t (kernelStore.size()));
    return bridges::withoutTrailingZeros (kernel.first (room), instructionSet);
}
} // namespace vorlan
