// Mixing, fading and flushing of kernels, and the step of a direct-form FIR filter. None of them allocates.
#pragma once

#include "bridges/instruction_set.h"

#include <array>

namespace bridges
{
// Left and right. The two inputs may be one array; the outputs overlap neither each other nor the inputs.
using MixOutputs = std::array<double*, 2>;
using MixInputs = std::array<const double*, 2>;

// Zeros and subnormals become +0.
void kllad (int count, double* samples, InstructionSet = bestInstructionSet());

// Multiplies the end of both kernels by the curve. A fade longer than the kernels is cut to their length.
void mkefo (int length, int fadeLength, double* left, double* right, const double* curve,
            InstructionSet = bestInstructionSet());

// Both sides *= gain.
void mixr1 (int count, double* left, double* right, double gain, InstructionSet = bestInstructionSet());

// Output += weight x input, side by side.
void mixr2 (int count, MixOutputs, MixInputs, double weight, InstructionSet = bestInstructionSet());

// Adds the inputs through a pan matrix (a, b, c, d), whose weights come in the order a, b, d, c.
void mixr3 (int count, MixOutputs, MixInputs, double leftToLeft, double leftToRight, double rightToRight,
            double rightToLeft, InstructionSet = bestInstructionSet());

// Adds sample x kernel to the ring that accumulation[length] to accumulation[2 length - 1] form, from the
// position on. The element at the position is then the filter's output.
void cnvm4 (int length, int position, const double* sample, const double* kernel, double* accumulation,
            InstructionSet = bestInstructionSet());
} // namespace bridges
