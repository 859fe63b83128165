// Overlap-save with partitions of one size.
#include "engine/convolution/scheme/partitions.h"

namespace vorlan
{
Partitions::Partitions (const ConvolverSetup& setup, const LevelPlan& levelPlan, int oldestAge)
    : plan (levelPlan), instructionSet (setup.instructionSet), fft (2 * size()),
      inputCount (plan.partitionCount + oldestAge),
      inputs (setup.pool, std::int64_t (inputCount) * spectrumLength()),
      sampleScratch (setup.pool, fft.size()), spectrumScratch (setup.pool, spectrumLength())
{
    for (auto& kernel : kernels)
    {
        kernel.spectra = SampleArray (setup.pool, std::int64_t (plan.partitionCount) * spectrumLength());
        kernel.audible.reserve (std::size_t (plan.partitionCount));
    }
}

void Partitions::pushInput (const double* window)
{
    if (inputCount == 0)
        return;

    latestInput = (latestInput + inputCount - 1) % inputCount;
    fft.forward (window, spectrumScratch.data());
    bridges::storeSpectrum (tableOf (inputs, inputCount), latestInput, spectrumScratch.data(),
                            instructionSet);
}

int Partitions::countFor (std::span<const double> kernel) const
{
    return std::clamp ((int (kernel.size()) - plan.firstTap + size() - 1) / size(), 0, plan.partitionCount);
}

void Partitions::addPartition (int slot, std::span<const double> kernel, int partition)
{
    auto taps = kernel.subspan (std::size_t (plan.firstTap + partition * size()));
    taps = bridges::withoutTrailingZeros (taps.first (std::min (taps.size(), std::size_t (size()))),
                                          instructionSet);
    if (taps.empty())
        return;

    // The FFT's 1/N is folded into the kernel.
    const auto scale = 1.0 / fft.size();
    const auto padded = sampleScratch.all();
    const auto end =
        std::transform (taps.begin(), taps.end(), padded.begin(), [=] (double tap) { return tap * scale; });
    std::fill (end, padded.end(), 0.0);

    auto& target = kernels[slot];
    fft.forward (padded.data(), spectrumScratch.data());
    bridges::storeSpectrum (tableOf (target.spectra, plan.partitionCount), partition, spectrumScratch.data(),
                            instructionSet);
    target.audible.push_back (partition);
}

void Partitions::multiply (int slot, int age, int beginGroup, int endGroup, double* spectrum)
{
    auto& kernel = kernels[slot];
    const std::span partitions (std::ranges::lower_bound (kernel.audible, -age), kernel.audible.end());
    const bridges::SpectrumProducts products { tableOf (kernel.spectra, plan.partitionCount),
                                               tableOf (inputs, inputCount), partitions,
                                               (latestInput + age + inputCount) % inputCount };
    bridges::sumProducts (products, beginGroup, endGroup, spectrum, instructionSet);
}

std::span<const double> Partitions::toSamples (double* spectrum)
{
    fft.inverse (spectrum, sampleScratch.data());
    return sampleScratch.all().last (std::size_t (size()));
}

bridges::SpectrumTable Partitions::tableOf (SampleArray& values, int spectra) const
{
    return { values.data(), groupCount(), spectra };
}
} // namespace vorlan
