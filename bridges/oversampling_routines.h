// The inner loops of a FIR oversampler: polyphase interpolation and decimation. Neither allocates.
#pragma once

#include "bridges/instruction_set.h"

#include <array>
#include <cstdint>
#include <span>

namespace bridges
{
// Both loops compute this many outputs side by side, also when fewer are left. So they read beyond the newest
// sample, as far as the last of these outputs would reach: the caller's memory must go on that far, and may
// hold any numbers there. Only a call for a single output computes that alone, and gives the same to the bit.
inline constexpr int kOutputsAtOnce = 8;

// A kernel's phases in groups of four, with the last taps first: tap j of phase p stands at
// ((p / 4) * length + length - 1 - j) * 4 + p % 4.
struct PhaseTaps
{
    static constexpr int kPhasesPerGroup = 4;

    static std::int64_t sizeFor (int factor, int length)
    {
        return std::int64_t (factor + kPhasesPerGroup - 1) / kPhasesPerGroup * kPhasesPerGroup * length;
    }
    int indexOf (int phase, int tap) const
    {
        return (phase / kPhasesPerGroup * length + length - 1 - tap) * kPhasesPerGroup
               + phase % kPhasesPerGroup;
    }

    int factor = 1, length = 0; // taps in each phase
    const double* taps = nullptr;
};

// Writes `factor` raised samples for each of `count` samples. The first output meets the samples from
// samples[0] to samples[length - 1].
void raiseRate (const PhaseTaps&, const double* samples, int count, double* raised, InstructionSet);

// Writes every factor-th output of a filter. The taps stand in reverse, and their number is a multiple of
// four. The first output meets the samples from raised[0] on.
void lowerRate (std::span<const double> taps, int factor, const double* raised, std::span<double> outputs,
                InstructionSet);

// The same for a single output of two signals, which takes no longer than for one of them.
std::array<double, 2> lowerPair (std::span<const double> taps, std::array<const double*, 2> raised,
                                 InstructionSet);
} // namespace bridges
