// A picture of a stereo sound over time and Bark-like bands, flattened for a prediction model.
#include "engine/instance/analysis/feature_image.h"

#include "bridges/block_spectrum.h"
#include "engine/runtime/numbers/curves.h"
#include "engine/runtime/numbers/integers.h"
#include "engine/runtime/numbers/levels.h"

#include <numbers>

namespace vorlan
{
namespace
{
constexpr int kBarkBands = 24;
constexpr int kHannWindow = 0;

using Picture = std::vector<double>; // row after row
using BinValue = double (*) (std::complex<double>);

double magnitude (std::complex<double> bin)
{
    return std::sqrt (std::norm (bin));
}

double phaseInHalfTurns (std::complex<double> bin)
{
    return bin.real() == 0.0 ? 0.5 : std::arg (bin) / std::numbers::pi;
}

// Traunmüller's formula.
double barkOf (double hertz)
{
    return 26.81 * hertz / (hertz + 1960.0) - 0.53;
}

class Spectrogram
{
public:
    Spectrogram (std::int32_t sampleRate, const ImageGeometry& geometry)
        : rate (sampleRate), rows (geometry.rows), columns (geometry.columns),
          window (nextPowerOfTwo (microsecondsToSamples (rate, geometry.windowMicroseconds)), 1.0),
          binsInRow (rows)
    {
        if (window.empty())
            return;

        applyWindow (window, kHannWindow);
        const int bandsPerBark = rows / kBarkBands;
        for (std::size_t bin = 0; bin <= window.size() / 2; ++bin)
        {
            const int band = int (barkOf (double (bin) * rate / double (window.size())) * bandsPerBark);
            rowOfBin.push_back (rows - 1 - std::clamp (band, 0, rows - 1));
            ++binsInRow[rowOfBin.back()];
        }
    }

    // Each cell is the mean over its band's bins.
    Picture of (std::span<const double> signal, BinValue valueOf) const
    {
        Picture picture (std::size_t (rows) * columns);
        if (window.empty())
            return picture;

        bridges::BlockSpectrum spectrum (std::countr_zero (window.size()));
        const double seconds = double (signal.size()) / rate;
        double time = 0;
        for (int column = 0; column < columns && time < seconds; ++column, time += seconds / columns)
        {
            const auto bins = spectrum.of (windowed (signal, time));
            for (std::size_t bin = 0; bin < bins.size(); ++bin)
                picture[rowOfBin[bin] * columns + column] += valueOf (bins[bin]) / binsInRow[rowOfBin[bin]];
        }
        return picture;
    }

private:
    std::vector<double> windowed (std::span<const double> signal, double startSeconds) const
    {
        const std::size_t start = microsecondsToSamples (rate, std::int32_t (startSeconds * 1e6));
        const auto rest = signal.subspan (std::min (start, signal.size()));

        std::vector<double> block (std::min (rest.size(), window.size()));
        for (std::size_t i = 0; i < block.size(); ++i)
            block[i] = rest[i] * window[i];
        return block;
    }

    const std::int32_t rate;
    const int rows, columns;
    std::vector<double> window;
    std::vector<int> rowOfBin, binsInRow;
};

std::vector<double> halfSum (std::span<const double> left, std::span<const double> right, double rightSign)
{
    std::vector<double> sum (left.size());
    for (std::size_t i = 0; i < sum.size(); ++i)
        sum[i] = (left[i] + rightSign * right[i]) * 0.5;
    return sum;
}
} // namespace

std::vector<float> computeFeatures (std::span<const double> left, std::span<const double> right,
                                    std::int32_t sampleRate, const ImageGeometry& geometry)
{
    const bool withSide = geometry.channels >= 2, withPhase = geometry.channels >= 3;
    const Spectrogram spectrogram (sampleRate, geometry);

    const auto mid = halfSum (left, right, 1.0);
    const auto midLevels = spectrogram.of (mid, magnitude);
    const auto sideLevels = withSide ? spectrogram.of (halfSum (left, right, -1.0), magnitude) : Picture();
    const auto midPhases = withPhase ? spectrogram.of (mid, phaseInHalfTurns) : Picture();

    const double peakDb = gainToDb (std::ranges::max (midLevels));
    const auto scaled = [&] (double level) { return (peakDb - gainToDb (level)) / geometry.floorDb + 1.0; };

    std::vector<float> features;
    features.reserve (geometry.featureCount());
    const auto append = [&] (double value) { features.push_back (float (std::clamp (value, 0.0, 1.0))); };

    for (std::size_t cell = 0; cell < midLevels.size(); ++cell)
    {
        const double midFeature = scaled (midLevels[cell]);
        append (midFeature);
        if (withSide)
            append (scaled (sideLevels[cell]));
        if (withPhase)
            append (midFeature > 0.0 ? std::abs (midPhases[cell]) : 0.0);
    }
    return features;
}
} // namespace vorlan
