// The routines with which vector nodes allocate, mix and finish their kernels.
#pragma once

#include "engine/runtime/memory/memory_pool.h"

#include <span>

namespace vorlan
{
struct MixParameters
{
    double gain = 1;   // of every input, outside vector mode
    double liquid = 0; // how much of the old output stays

    // Left to left, left to right, right to left, right to right.
    double a = 1, b = 0, c = 0, d = 1;

    // In vector mode: the two inputs around the position; -1 where there is none.
    double lowerWeight = 1, upperWeight = 0;
    int lowerIndex = 0, upperIndex = -1;
};

struct MixJob
{
    bool converged = false; // the output has arrived, and is only flushed
    bool vectorMode = false, pan = false;
    MixParameters parameters;
    int length = 0;
    std::span<const double*const> inputLefts, inputRights;
    double *left = nullptr, *right = nullptr;
};

// Each takes the algorithm table's context first. Only allocate and free are not for the audio thread.
struct BufferRoutines
{
    // Zeros. Throws CoreAnsx when memory is short.
    double* (*allocate) (void* context, CorePool&, int count) = nullptr;
    void (*free) (void* context, CorePool&, double* samples) = nullptr;

    // To destination + offset; without a source it clears. Flushing turns zeros and subnormals into +0.
    void (*copy) (void* context, double* destination, const double* source, int count, int offset,
                  bool flush) = nullptr;

    void (*scale) (void* context, double* left, double* right, int count, double gain) = nullptr;

    // Multiplies the start by the window and the end by the curve: once for each fresh copy of a mix.
    void (*finish) (void* context, int length, double* left, double* right, int fadeInLength,
                    const double* window, int fadeOutLength, const double* curve) = nullptr;

    // Output = liquid x output + the weighted inputs.
    void (*mix) (void* context, const MixJob&) = nullptr;

    // These routines, and the default in place of each that is null.
    BufferRoutines withDefaults() const;
};

// The mix of a node that has no table and mixes single values: of the first left sample only.
void mixScalar (void* context, const MixJob&);
} // namespace vorlan
