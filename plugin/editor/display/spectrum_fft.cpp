// Windows the newest samples, transforms them and reads bins as levels.
#include "plugin/editor/display/spectrum_fft.h"

#include <juce_dsp/juce_dsp.h>

#include <algorithm>
#include <cmath>

namespace orvanthelium
{
namespace
{
constexpr double kShortestWindowSeconds = 0.08;

int windowLengthAt (double sampleRate)
{
    auto length = 4096;
    while (length < kShortestWindowSeconds * sampleRate)
        length *= 2;
    return length;
}
} // namespace

SpectrumFft::SpectrumFft (double sampleRate)
    : transform (2 * windowLengthAt (sampleRate)), binHertz (float (sampleRate / transform.size())),
      history (std::size_t (transform.size() / 2)), window (history.size()),
      windowed (std::size_t (transform.size())), spectrum (windowed.size() + 2),
      missing (int (history.size()))
{
    using Window = juce::dsp::WindowingFunction<float>;
    Window::fillWindowingTables (window.data(), window.size(), Window::hamming, true);
}

bool SpectrumFft::produce (std::span<const float> block)
{
    const auto newest = block.last (std::min (block.size(), history.size()));
    std::shift_left (history.begin(), history.end(), std::ssize (newest));
    std::ranges::copy (newest, history.end() - std::ssize (newest));

    missing = std::max (missing - int (newest.size()), 0);
    if (missing > 0)
        return false;

    // The second half of the transform's input stays silent.
    std::ranges::transform (history, window, windowed.begin(), std::multiplies());
    transform.forward (windowed.data(), spectrum.data());
    return true;
}

float SpectrumFft::highestLevelDb (int first, int end, float floorDb) const
{
    auto highest = 0.0;
    for (auto bin = first; bin < end; ++bin)
    {
        const auto re = spectrum[2 * bin], im = spectrum[2 * bin + 1];
        highest = std::max (highest, re * re + im * im); // a NaN never wins
    }

    const auto fullScale = double (history.size()) / 2;
    const auto power = highest / (fullScale * fullScale);
    if (! std::isfinite (power) || power <= 0)
        return floorDb;
    return std::max (float (10 * std::log10 (power)), floorDb);
}
} // namespace orvanthelium
