// The complex spectrum of a block of samples, for analysis.
#pragma once

#include "bridges/real_fft.h"

#include <complex>
#include <span>
#include <vector>

namespace bridges
{
// Not for the audio thread.
class BlockSpectrum
{
public:
    // For 2^order points, order from 1 to 30.
    explicit BlockSpectrum (int order);

    // The bins 0 to points / 2, unscaled and valid until the next call. The block is cut, or padded with
    // zeros, to the number of points.
    std::span<const std::complex<double>> of (std::span<const double> block);

private:
    RealFft fft;
    std::vector<double> samples;
    std::vector<std::complex<double>> bins;
};
} // namespace bridges
