// Sines, and how much of one a signal holds.
#pragma once

#include "tests/bridges/signals.h"

#include <complex>
#include <numbers>

namespace test
{
inline Samples sine (int count, double hertz, double rate, double phase = 0)
{
    Samples samples (count);
    for (int i = 0; i < count; ++i)
        samples[i] = std::sin (2 * std::numbers::pi * hertz * i / rate + phase);
    return samples;
}

// In dB of a full-scale sine. Exact when the signal holds whole periods of all its tones.
inline double levelAt (std::span<const double> signal, double hertz, double rate)
{
    std::complex<double> sum;
    for (std::size_t i = 0; i < signal.size(); ++i)
        sum += signal[i] * std::polar (1.0, -2 * std::numbers::pi * hertz * double (i) / rate);
    return 20 * std::log10 (2 * std::abs (sum) / double (signal.size()));
}

inline double peakOf (std::span<const double> signal)
{
    return largestDifference (signal, Samples (signal.size()));
}

inline Samples scaled (Samples samples, double gain)
{
    for (auto& sample : samples)
        sample *= gain;
    return samples;
}

// As long as before.
inline Samples delayed (Samples samples, int delay)
{
    samples.insert (samples.begin(), delay, 0.0);
    samples.resize (samples.size() - delay);
    return samples;
}
} // namespace test
