// A WAV file of floating-point samples, made in memory.
#include "engine/convolution/audio_files/wave_image.h"

#include <algorithm>

namespace vorlan
{
namespace
{
template <typename Sample>
void interleave (std::span<const double> channel, std::span<Sample> samples, int first, int stride)
{
    for (std::size_t i = 0; i < channel.size(); ++i)
        samples[first + i * stride] = Sample (channel[i]);
}
} // namespace

WaveImage::WaveImage (const CoreRef<CorePool>& pool, int channels, std::int32_t rate, std::int32_t frames,
                      bool doublePrecision)
    : format {
          .isFloat = true, .bytesPerSample = doublePrecision ? 8 : 4, .channels = channels, .rate = rate
      }
{
    format.check();
    frames = std::max (frames, 0);
    headerBytes = makeWaveHeader (format, frames);
    samples.allocateBytes (pool, std::int64_t (frames) * format.bytesPerFrame());
}

std::int32_t WaveImage::writeFrames (std::int32_t count, const double* left, const double* right)
{
    count = std::clamp (count, 0, samples.count() / format.bytesPerFrame() - framesWritten);

    for (int side = 0; side < std::min (format.channels, 2); ++side)
    {
        const std::span channel (side == 0 ? left : right, count);
        const auto first = framesWritten * format.channels + side;
        if (format.bytesPerSample == sizeof (double))
            interleave (channel, samples.as<double>(), first, format.channels);
        else
            interleave (channel, samples.as<float>(), first, format.channels);
    }

    framesWritten += count;
    return count;
}
} // namespace vorlan
