// Windows the newest samples, transforms them and reads bins as levels.
#include "plugin/editor/display/spectrum_fft.h"

#include <juce_dsp/juce_dsp.h>

#include <algorithm>
#include <cmath>

namespace orvanthelium
{
SpectrumFft::SpectrumFft()
{
    using Window = juce::dsp::WindowingFunction<float>;
    Window::fillWindowingTables (window.data(), window.size(), Window::hamming, true);
}

void SpectrumFft::produce (std::span<const float> block)
{
    const auto count = std::min (std::ssize (block), std::ssize (history));
    std::shift_left (history.begin(), history.end(), count);
    std::copy_n (block.begin(), count, history.end() - count);

    std::ranges::transform (history, window, windowed.begin(), std::multiplies());
    transform.forward (windowed.data(), spectrum.data());
}

float SpectrumFft::levelDb (int bin, float floorDb) const
{
    const double re = spectrum[2 * bin], im = spectrum[2 * bin + 1];
    const auto power = (re * re + im * im) / (double (kNumBins) * kNumBins);
    if (! std::isfinite (power) || power <= 0)
        return floorDb;
    return std::max (float (10 * std::log10 (power)), floorDb);
}
} // namespace orvanthelium
