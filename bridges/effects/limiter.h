// A stereo peak limiter with instant attack and exponential release.
#pragma once

#include "bridges/effects/oversampling_filter.h"
#include "bridges/effects/stereo_channels.h"

namespace bridges
{
// The defaults hold until the first tuning.
struct LimiterSettings
{
    double thresholdDb = 0;
    double link = 1; // 0: each channel follows its own peaks; 1: both follow the higher one
    double inputGainDb = 0;
    double releaseMilliseconds = 50; // time constant
};

// Only construction and destruction touch the heap. One thread at a time.
class Limiter
{
public:
    // With an oversampling factor above 1 the limiter also sees the peaks between samples. The audio itself
    // is then delayed, but never filtered.
    Limiter (int sampleRate, int factor);

    int latency() const { return delay; }

    void tune (const LimiterSettings&);

    // The gain reduction of the channel that is reduced more. The input gain is no part of it.
    double gainDb() const;

    // Blocks may have any length.
    void process (StereoChannels, int count);

private:
    struct Channel
    {
        OversamplingFilter::History history {}; // also the audio's delay line
        OversamplingFilter::History peaks {};   // of the oversampled signal, one for each base sample
        double gain = 1;
    };

    // Delays the sample, and returns the peak that the gain of the delayed sample has to hold down.
    double delayAndMeasure (Channel&, double& sample);

    int sampleRate, delay;
    OversamplingFilter filter;
    std::vector<double> raised;
    std::array<Channel, 2> channels;
    double threshold = 1, link = 1, inputGain = 1, releaseFactor = 0;
};
} // namespace bridges
