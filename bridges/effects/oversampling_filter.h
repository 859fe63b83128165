// The low-pass that the oversampler and the limiter share, and the upsampling through it.
#pragma once

#include <array>
#include <span>
#include <vector>

namespace bridges
{
// Linear phase, 6 x factor + 1 taps at the oversampled rate. Only construction allocates.
class OversamplingFilter
{
public:
    // The latency of one pass, up or down, in samples of the base rate.
    static constexpr int kDelay = 3;

    // The last base samples of one channel, newest first.
    using History = std::array<double, 2 * kDelay + 1>;

    // Programs choose the factor, which is clamped to 1 to 256. With 1 the filter is a plain delay.
    explicit OversamplingFilter (int factor);

    int factor() const { return raiseFactor; }

    // Symmetric, with a sum of 1.
    std::span<const double> taps() const
    {
        return std::span (paddedTaps).first (2 * kDelay * raiseFactor + 1);
    }

    // Upsamples: takes the channel's next sample and writes `factor` samples, at the same level.
    void raise (double sample, History& history, double* raised) const;

private:
    int raiseFactor;
    std::vector<double> paddedTaps; // `factor` for each sample of a history
};

// The latency of oversampler and limiter. A stage reports it for every factor but 1, so a factor below 1,
// which oversamples nothing, must delay as well.
constexpr int oversamplingLatency (int factor)
{
    return factor == 1 ? 0 : 2 * OversamplingFilter::kDelay;
}
} // namespace bridges
