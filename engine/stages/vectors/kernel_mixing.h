// A pair of kernels, and how vector nodes mix, scale and fade such pairs.
#pragma once

#include "engine/convolution/player/channel_pair.h"
#include "engine/convolution/scheme/sample_array.h"

namespace vorlan
{
// The left and the right kernel, of one length. Only construction and `fitTo` allocate.
struct KernelPair
{
    KernelPair() = default;
    KernelPair (const CoreRef<CorePool>& pool, int length) : left (pool, length), right (pool, length) {}

    // Takes as much of the other as fits, and clears the rest.
    void copyFrom (const KernelPair&);

    // Keeps the samples: cut, or padded with zeros.
    void fitTo (const CoreRef<CorePool>&, int length);

    void scale (double gain);

    // Multiplies the start of the first `length` samples by one curve, and their end by the other.
    void fade (int length, std::span<const double> fadeIn, std::span<const double> fadeOut);

    int size() const { return left.size(); }
    OutputPair pointers() { return { left.data(), right.data() }; }

    SampleArray left, right;
};

struct MixParameters
{
    double gain = 1;   // of every input, outside vector mode
    double liquid = 0; // how much of the old output stays

    // The pan matrix: left to left, left to right, right to left, right to right.
    double a = 1, b = 0, c = 0, d = 1;

    // In vector mode: the two inputs around the position; -1 where there is none.
    double lowerWeight = 1, upperWeight = 0;
    int lowerIndex = 0, upperIndex = -1;
};

struct MixJob
{
    bool vectorMode = false, pan = false;
    MixParameters parameters;
    int length = 0;
    std::span<const double*const> inputLefts, inputRights;
    OutputPair output {};
};

// Output = liquid x output + the weighted inputs.
void mixKernels (const MixJob&);

// The same for the first left sample alone, and without pan: for nodes that mix single values.
void mixFirstValue (const MixJob&);
} // namespace vorlan
