// The inner loops of the convolver, written once for registers of any width.
#include "bridges/convolution_routines.h"

#include "bridges/vector_dispatch.h"
#include "bridges/vector_register.h"

#include <bit>
#include <cstddef>
#include <cstdint>

namespace bridges
{
namespace
{
// Each public routine hands runOn a lambda for the given instruction set, and where the code uses
// registers explicitly, the lambda's template argument sets their width. Spectra come in through
// storeSpectrum, which splits pairs into the table's layout; sumProducts reads two such tables
// through groupOf and turns the sums back into pairs. The routines on plain samples stand apart
// from the tables. No state outlives a call.
double* groupOf (const SpectrumTable& table, int group, int spectrum)
{
    // Widened before the multiplication, so that a large table does not overflow int. With 3
    // spectra, group 2 of spectrum 1 starts at (2 * 3 + 1) * 16 = 112.
    return table.values + (std::ptrdiff_t (group) * table.spectra + spectrum) * kDoublesPerGroup;
}

template <int lanes>
void sumGroup (const SpectrumProducts& products, int group, double* pairs)
{
    using R = Register<lanes>;
    constexpr int registers = kBinsPerGroup / lanes;
    typename R::Value real[registers] = {}, imaginary[registers] = {};

    for (const auto partition : products.partitions)
    {
        const auto input = products.firstInput + partition, inputs = products.inputs.spectra;
        // With 4 inputs, input 5 wraps to 1. A single subtraction is enough only while firstInput
        // + partition stays below twice the number of inputs.
        const auto* x = groupOf (products.inputs, group, input < inputs ? input : input - inputs);
        const auto* h = groupOf (products.kernel, group, partition);

        for (int r = 0; r < registers; ++r, x += lanes, h += lanes)
        {
            real[r] += R::at (x) * R::at (h) - R::at (x + kBinsPerGroup) * R::at (h + kBinsPerGroup);
            imaginary[r] += R::at (x) * R::at (h + kBinsPerGroup) + R::at (x + kBinsPerGroup) * R::at (h);
        }
    }

    for (int bin = 0; bin < kBinsPerGroup; ++bin)
    {
        // With 4 lanes, bin 5 is lane 1 of register 1 and lands in pairs[10] and pairs[11].
        pairs[2 * bin] = real[bin / lanes][bin % lanes];
        pairs[2 * bin + 1] = imaginary[bin / lanes][bin % lanes];
    }
}

template <int lanes>
double sumTaps (std::span<const double> taps, const double* samples)
{
    using R = Register<lanes>;
    constexpr std::size_t stride = 4 * lanes;

    auto sum = -0.0;
    std::size_t k = 0;

    // Too few taps must skip this block, not just its loop: adding the untouched sums, which are
    // +0, would turn the -0 of an empty sum into +0.
    if (taps.size() >= stride)
    {
        // Four sums, so that no addition waits for the one before it.
        typename R::Value sums[4] = {};
        for (; k + stride <= taps.size(); k += stride)
            for (int r = 0; r < 4; ++r)
                sums[r] += R::at (&taps[k] + r * lanes) * R::at (samples + k + r * lanes);

        const auto total = (sums[0] + sums[1]) + (sums[2] + sums[3]);
        for (int lane = 0; lane < lanes; ++lane)
            sum += total[lane];
    }

    for (; k < taps.size(); ++k)
        sum += taps[k] * samples[k];
    return sum;
}

bool areAllZero (std::span<const double> samples)
{
    // Collecting the bits needs no branch for each sample, and subnormals still count as nonzero.
    std::uint64_t bits = 0;
    for (const auto sample : samples)
        bits |= std::bit_cast<std::uint64_t> (sample);
    return bits << 1 == 0; // whatever the signs
}
} // namespace

void storeSpectrum (const SpectrumTable& table, int index, const double* pairs, InstructionSet set)
{
    runOn (set,
           [=]<int>
           {
               for (int group = 0; group < table.groups; ++group)
               {
                   const auto* source = pairs + group * kDoublesPerGroup;
                   auto* parts = groupOf (table, group, index);
#pragma GCC ivdep
                   for (int bin = 0; bin < kBinsPerGroup; ++bin)
                   {
                       parts[bin] = source[2 * bin];
                       parts[kBinsPerGroup + bin] = source[2 * bin + 1];
                   }
               }
           });
}

// pairs belongs to group 0, not to beginGroup, so calls for separate ranges can fill one buffer.
void sumProducts (const SpectrumProducts& products, int beginGroup, int endGroup, double* pairs,
                  InstructionSet set)
{
    runOn (set,
           [=]<int lanes>
           {
               for (int group = beginGroup; group < endGroup; ++group)
                   sumGroup<lanes> (products, group, pairs + group * kDoublesPerGroup);
           });
}

double dotProduct (std::span<const double> taps, const double* samples, InstructionSet set)
{
    return runOn (set, [=]<int lanes> { return sumTaps<lanes> (taps, samples); });
}

std::span<const double> withoutTrailingZeros (std::span<const double> samples, InstructionSet set)
{
    // Long steps first, then single samples: of 200 samples with 130 zeros at the end, two steps
    // of 64 and two of 1 leave 70.
    return runOn (set,
                  [=]<int>
                  {
                      auto rest = samples;
                      for (const std::size_t stride : { 64, 1 })
                          while (rest.size() >= stride && areAllZero (rest.last (stride)))
                              rest = rest.first (rest.size() - stride);
                      return rest;
                  });
}
} // namespace bridges
