// A stereo peak limiter with instant attack and exponential release.
#include "bridges/effects/limiter.h"

#include <algorithm>
#include <cmath>

namespace bridges
{
namespace
{
double peakOf (std::span<const double> samples)
{
    double peak = 0;
    for (const auto sample : samples)
        peak = std::max (peak, std::abs (sample));
    return peak;
}
} // namespace

Limiter::Limiter (int rate, int factor)
    : sampleRate (rate), delay (oversamplingLatency (factor)), filter (factor), raised (filter.factor())
{
    tune ({});
}

void Limiter::tune (const LimiterSettings& settings)
{
    threshold = std::pow (10.0, settings.thresholdDb / 20);
    inputGain = std::pow (10.0, settings.inputGainDb / 20);
    link = std::clamp (settings.link, 0.0, 1.0);

    const auto releaseSamples = settings.releaseMilliseconds * sampleRate / 1000;
    releaseFactor = releaseSamples > 0 ? std::exp (-1 / releaseSamples) : 0;
}

double Limiter::gainDb() const
{
    return 20 * std::log10 (std::min (channels[0].gain, channels[1].gain));
}

double Limiter::delayAndMeasure (Channel& channel, double& sample)
{
    if (delay == 0)
        return std::abs (sample);

    filter.raise (sample, channel.history, raised.data());
    sample = channel.history[delay];

    // The oversampled signal is three samples ahead of the delayed audio. Holding its peaks for seven samples
    // lowers every sample that a peak is interpolated from. The interpolation may miss the sample itself, so
    // that counts too.
    std::shift_right (channel.peaks.begin(), channel.peaks.end(), 1);
    channel.peaks.front() = peakOf (raised);
    return std::max (peakOf (channel.peaks), std::abs (sample));
}

void Limiter::process (StereoChannels samples, int count)
{
    for (int i = 0; i < count; ++i)
    {
        std::array frame { samples[0][i] * inputGain, samples[1][i] * inputGain };
        const std::array peaks { delayAndMeasure (channels[0], frame[0]),
                                 delayAndMeasure (channels[1], frame[1]) };
        const auto higherPeak = std::max (peaks[0], peaks[1]);

        for (int side = 0; side < 2; ++side)
        {
            const auto peak = peaks[side] + link * (higherPeak - peaks[side]);
            const auto target = peak > threshold ? threshold / peak : 1.0;
            auto& gain = channels[side].gain;
            gain = std::min (target, target + (gain - target) * releaseFactor);
            samples[side][i] = frame[side] * gain;
        }
    }
}
} // namespace bridges
