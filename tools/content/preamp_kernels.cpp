// The audio files that the preamp's programs read.
#include "tools/content/preamp_kernels.h"

#include "bridges/windowed_sinc.h"
#include "engine/convolution/audio_files/wave_image.h"

#include <numeric>

namespace vorlan
{
namespace
{
constexpr int kEngineRate = 44100; // at any other rate the engine would convert the files

// In samples of the base rate. The signal passes a filter twice, so the preamp's latency is twice this. The
// configuration's EXTDELAYCOMPENSATION gives every other program the same latency: change both together.
constexpr int kHalfLength = 32;

// As a share of half the base rate. With this cut-off the two passes together are a plain delay at the base
// rate, with a flat response up to its half.
constexpr double kCutOff = 1.0165;
constexpr double kKaiserBeta = 9;

std::vector<double> oversamplingFilter (int factor)
{
    const int middle = kHalfLength * factor;
    std::vector<double> taps (std::size_t (2 * middle));
    for (int i = 1; i < std::ssize (taps); ++i)
        taps[std::size_t (i)] =
            bridges::windowedSinc (kCutOff * (i - middle) / factor, kCutOff * kHalfLength, kKaiserBeta);

    // The FIR clipper scales the taps of each pass by a gain of its own. With this sum the two passes
    // together have unity gain.
    const double scale = factor / 2.0 / std::accumulate (taps.begin(), taps.end(), 0.0);
    for (auto& tap : taps)
        tap *= scale;
    return taps;
}

std::string waveFile (int channels, const std::vector<double>& samples)
{
    const auto frames = std::int32_t (samples.size());
    WaveImage image (CoreRef<CorePool>::make(), channels, kEngineRate, frames, true);
    image.writeFrames (frames, samples.data(), samples.data());
    return std::string (image.header()).append (image.data());
}
} // namespace

std::vector<KernelFile> makePreampKernels()
{
    std::vector<KernelFile> files { { "Unit.wav", waveFile (2, { 1.0 }) } };
    for (const int factor : { 2, 4, 8, 16 })
        files.push_back (
            { "Filter" + std::to_string (factor) + ".wav", waveFile (1, oversamplingFilter (factor)) });
    return files;
}
} // namespace vorlan
