// Mixing, fading and flushing of kernels, and one step of an FIR filter. None of them allocates.
#pragma once

#include "bridges/instruction_set.h"

#include <array>

namespace bridges
{
// Left and right. The two inputs may be one array; the outputs overlap neither each other nor the inputs.
using MixOutputs = std::array<double*, 2>;
using MixInputs = std::array<const double*, 2>;

// Zeros and subnormals become +0.
void flushSubnormals (int count, double* samples, InstructionSet = bestInstructionSet());

// Multiplies the end of both kernels by the curve. A fade longer than the kernels is cut to their length.
void fadeOutEnd (int length, int fadeLength, double* left, double* right, const double* curve,
                 InstructionSet = bestInstructionSet());

// Both sides *= gain.
void applyGain (int count, double* left, double* right, double gain, InstructionSet = bestInstructionSet());

// Output += weight x input, side by side.
void addWeighted (int count, MixOutputs, MixInputs, double weight, InstructionSet = bestInstructionSet());

// Adds the inputs through a 2 x 2 pan matrix.
void addPanned (int count, MixOutputs, MixInputs, double leftToLeft, double leftToRight, double rightToRight,
                double rightToLeft, InstructionSet = bestInstructionSet());

// One sample of an FIR filter in transposed direct form. The ring of partial sums is accumulation[length] to
// accumulation[2 length - 1], and the sum at the position is then the output.
void stepFir (int length, int position, const double* sample, const double* kernel, double* accumulation,
              InstructionSet = bestInstructionSet());
} // namespace bridges
