// The inner loops of the convolver. None of them allocates or asks for aligned arrays.
#pragma once

#include "bridges/instruction_set.h"

#include <span>

namespace bridges
{
// A table of spectra keeps the same eight bins of all its spectra side by side, each time as eight real and
// then eight imaginary parts. A sum of products over the spectra then runs through memory in order.
inline constexpr int kBinsPerGroup = 8;
inline constexpr int kDoublesPerGroup = 2 * kBinsPerGroup;

struct SpectrumTable
{
    double* values = nullptr; // groups x spectra x kDoublesPerGroup
    int groups = 0, spectra = 0;
};

// Stores pairs of real and imaginary part, as RealFft makes them and padded to whole groups, as one of the
// table's spectra.
void storeSpectrum (const SpectrumTable&, int index, const double* pairs, InstructionSet);

// Spectrum p of the kernel meets spectrum firstInput + p of the inputs, counted round their end.
struct SpectrumProducts
{
    SpectrumTable kernel, inputs;
    std::span<const int> partitions; // every p that takes part
    int firstInput = 0;
};

// Writes the groups from beginGroup up to endGroup of the products' sum, as pairs for RealFft.
void sumProducts (const SpectrumProducts&, int beginGroup, int endGroup, double* pairs, InstructionSet);

// The sum of taps[k] x samples[k]. Without taps it is -0, which changes no bit of what it is added to.
double dotProduct (std::span<const double> taps, const double* samples, InstructionSet);

std::span<const double> withoutTrailingZeros (std::span<const double>, InstructionSet);
} // namespace bridges
