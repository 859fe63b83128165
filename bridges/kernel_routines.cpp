// Mixing, fading and flushing of kernels, and one step of an FIR filter: plain loops, which the compiler
// vectorises.
#include "bridges/kernel_routines.h"

#include "bridges/vector_dispatch.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace bridges
{
namespace
{
template <typename Step>
void forEachIndex (InstructionSet set, int count, Step step)
{
    runOn (set,
           [=]<int>
           {
#pragma GCC ivdep
               for (int i = 0; i < count; ++i)
                   step (i);
           });
}

void addScaled (InstructionSet set, int count, double* sum, const double* samples, double weight)
{
    forEachIndex (set, count, [=] (int i) { sum[i] += weight * samples[i]; });
}
} // namespace

void flushSubnormals (int count, double* samples, InstructionSet set)
{
    constexpr auto smallestNormal = std::numeric_limits<double>::min();
    // A NaN does not compare as less, so it stays as it is. Every sample is written back, changed
    // or not, which keeps the loop free of branches.
    forEachIndex (set, count,
                  [=] (int i)
                  { samples[i] = std::isless (std::abs (samples[i]), smallestNormal) ? 0.0 : samples[i]; });
}

void fadeOutEnd (int length, int fadeLength, double* left, double* right, const double* curve,
                 InstructionSet set)
{
    // A cut fade uses the start of the curve: with a length of 100 and a fade of 150, all samples
    // are multiplied by curve[0] to curve[99].
    const auto count = std::min (fadeLength, length);
    if (count <= 0)
        return;

    for (auto* end : { left + length - count, right + length - count })
        forEachIndex (set, count, [=] (int i) { end[i] *= curve[i]; });
}

void applyGain (int count, double* left, double* right, double gain, InstructionSet set)
{
    for (auto* side : { left, right })
        forEachIndex (set, count, [=] (int i) { side[i] *= gain; });
}

void addWeighted (int count, MixOutputs outputs, MixInputs inputs, double weight, InstructionSet set)
{
    addScaled (set, count, outputs[0], inputs[0], weight);
    addScaled (set, count, outputs[1], inputs[1], weight);
}

void addPanned (int count, MixOutputs outputs, MixInputs inputs, double leftToLeft, double leftToRight,
                double rightToRight, double rightToLeft, InstructionSet set)
{
    forEachIndex (set, count,
                  [=] (int i)
                  {
                      const auto left = inputs[0][i], right = inputs[1][i];
                      outputs[0][i] += leftToLeft * left + rightToLeft * right;
                      outputs[1][i] += leftToRight * left + rightToRight * right;
                  });
}

// Nothing here clears a sum or moves the position. The caller has to take the finished output,
// zero its place and advance before the next sample.
void stepFir (int length, int position, const double* sample, const double* kernel, double* accumulation,
              InstructionSet set)
{
    // The position must lie from length to 2 * length - 1. With length 8 and position 13, the
    // first 3 taps go to accumulation[13] to [15] and the other 5 to [8] to [12].
    const auto beforeWrap = 2 * length - position;
    const auto value = *sample;
    addScaled (set, beforeWrap, accumulation + position, kernel, value);
    addScaled (set, length - beforeWrap, accumulation + length, kernel + beforeWrap, value);
}
} // namespace bridges
