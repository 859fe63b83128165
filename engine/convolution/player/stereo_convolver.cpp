// The convolvers of a unit's two channels, and the change of their kernels.
#include "engine/convolution/player/stereo_convolver.h"

#include <utility>

namespace vorlan
{
namespace
{
// CPU budget of a kernel change: 1 % of real time per channel.
constexpr double kShareOfRealTime = 0.01;

// A fixed estimate in place of a measured time, so that the same input gives the same output on every run.
constexpr double kSecondsPerTap = 5e-9;

constexpr int kRateWhileUnknown = 44100;
} // namespace

StereoConvolver::StereoConvolver (const ConvolverSetup& setup, int channelCount, int capacity,
                                  CoreRef<UnitBuffer> unitBuffer)
    : settings (std::move (unitBuffer)), blockLength (setup.blockLength), newOutput (setup.pool, blockLength),
      oldWeights (setup.pool, blockLength)
{
    for (int channel = 0; channel < channelCount; ++channel)
        channels.emplace_back (setup, capacity);
}

void StereoConvolver::setKernels (InputPair kernels, int length)
{
    for (std::size_t side = 0; side < channels.size(); ++side)
        channels[side].setKernel ({ kernels[side], std::size_t (length) });
    hasHadKernels = true;
}

void StereoConvolver::offerKernels (InputPair kernels, int length, int callLength)
{
    const auto areFirst = ! std::exchange (hasHadKernels, true);
    const auto kernel = [&] (std::size_t side) { return std::span (kernels[side], std::size_t (length)); };
    if (channels.front().holds (kernel (0)) && (channels.size() == 1 || channels.back().holds (kernel (1))))
        return;

    allowance = 0;
    double cost = 0;
    for (std::size_t side = 0; side < channels.size(); ++side)
    {
        allowance -= channels[side].beginChange (kernel (side));
        cost += channels[side].costOfChange();
    }

    if (areFirst && cost <= shareOf (std::max (callLength, blockLength)))
    {
        std::ranges::for_each (channels, &Convolver::rushChange);
        return;
    }

    phase = Phase::preparing;
}

void StereoConvolver::swapIfReady()
{
    if (phase == Phase::waiting)
        finishChange();
}

void StereoConvolver::processSamples (const InputPair& input, const OutputPair& output, int count)
{
    if (phase == Phase::preparing)
        prepareShare (count);

    if (phase == Phase::waiting && handover == Handover::fade)
    {
        phase = Phase::fading;
        fade = {};
    }

    int done = 0;
    while (phase == Phase::fading && done < count)
        done += processFade (advanced (input, done), advanced (output, done), count - done);

    for (std::size_t side = 0; side < channels.size(); ++side)
        channels[side].process (input[side] + done, output[side] + done, count - done);

    if (channels.size() == 1)
        std::copy_n (output[0], count, output[1]);
}

void StereoConvolver::zeroSignal()
{
    std::ranges::for_each (channels, &Convolver::zeroSignal);
}

double StereoConvolver::shareOf (int samples) const
{
    const auto rate = settings->sampleRate();
    const auto seconds = double (samples) / (rate > 0 ? rate : kRateWhileUnknown);
    return double (channels.size()) * seconds * kShareOfRealTime / kSecondsPerTap;
}

void StereoConvolver::prepareShare (int samples)
{
    allowance += shareOf (samples);
    for (auto& channel : channels)
        while (! channel.isChangeReady())
        {
            if (allowance <= 0)
                return;
            allowance -= channel.continueChange();
        }

    phase = Phase::waiting;
}

// Goes no further than the end of the block, and returns how far.
int StereoConvolver::processFade (InputPair input, OutputPair output, int count)
{
    const auto length = std::min (count, samplesLeftInBlock());
    const auto weights = oldWeights.all().first (std::size_t (length));
    const auto isOver = fade.advance (*settings, weights);
    auto* incoming = newOutput.data();

    for (std::size_t side = 0; side < channels.size(); ++side)
    {
        auto* result = output[side];
        channels[side].processBoth (input[side], result, incoming, length);
        for (std::size_t i = 0; i < weights.size(); ++i)
            result[i] = weights[i] * result[i] + (1.0 - weights[i]) * incoming[i];
    }

    if (isOver)
        finishChange();
    return length;
}

void StereoConvolver::finishChange()
{
    std::ranges::for_each (channels, &Convolver::finishChange);
    phase = Phase::steady;
}
} // namespace vorlan
