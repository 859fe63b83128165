// The complex spectrum of a block of samples, for analysis.
#include "bridges/block_spectrum.h"

#include <algorithm>

namespace bridges
{
// Each call runs one real transform from a member buffer into another, both sized at construction.
static_assert (__STDCPP_DEFAULT_NEW_ALIGNMENT__ >= 16, "RealFft needs the vectors aligned");

BlockSpectrum::BlockSpectrum (int order) : fft (1 << order), samples (fft.size()), bins (fft.size() / 2 + 1)
{
}

std::span<const std::complex<double>> BlockSpectrum::of (std::span<const double> block)
{
    const auto padding =
        std::copy_n (block.begin(), std::min (block.size(), samples.size()), samples.begin());
    // Without this, a block shorter than the one before would be followed by that one's old
    // samples.
    std::fill (padding, samples.end(), 0.0);
    fft.forward (samples.data(), reinterpret_cast<double*> (bins.data()));
    return bins;
}
} // namespace bridges
