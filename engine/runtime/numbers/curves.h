// Fade curves, windows and the scaled copy of a block. Nothing here allocates.
#pragma once

#include <algorithm>
#include <span>

namespace vorlan
{
// A fade-out over the whole table. The types:
//   up to 19   a straight line from 1 to 0, raised to the power of the type from 2 on
//   20 to 30   a straight line from 0 to -100 dB, raised to the power of type - 20 from 22 on
//   from 31    the falling half of the window of type - 31
void makeFadeCurve (std::span<double> curve, int type);

// Multiplies by a symmetric window: 0 Hann, 1 Hamming, 2 flat-top (4.64 at its centre), 3 Blackman-Nuttall,
// 4 Albrecht's with 11 terms. Any other type changes nothing.
void applyWindow (std::span<double> values, int type);

// Turns a fade-out into the fade-in that adds up to 1 with it.
inline void invertCurve (std::span<double> curve)
{
    for (auto& value : curve)
        value = 1.0 - value;
}

// Copies as much as fits and clears the rest of the destination. A gain of 0 means "no gain given": it does
// not silence.
inline void copyScaledPadded (std::span<double> destination, std::span<const double> source, double gain)
{
    const auto count = std::min (source.size(), destination.size());
    const auto factor = gain == 0.0 ? 1.0 : gain;
    for (std::size_t i = 0; i < count; ++i)
        destination[i] = source[i] * factor;
    std::ranges::fill (destination.subspan (count), 0.0);
}
} // namespace vorlan
