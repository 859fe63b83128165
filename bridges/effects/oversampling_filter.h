// The low-pass that the oversampler and the limiter share, and the step up to the raised rate through it.
#pragma once

#include <array>
#include <span>
#include <vector>

namespace bridges
{
// Linear phase, 6 x factor + 1 taps at the raised rate. Only construction allocates.
class OversamplingFilter
{
public:
    // Of one pass, in samples of the base rate.
    static constexpr int kDelay = 3;

    // The last base samples of one channel, newest first.
    using History = std::array<double, 2 * kDelay + 1>;

    // The factor is a program's, and is brought into 1 to 256. With 1 the filter is a plain delay.
    explicit OversamplingFilter (int factor);

    int factor() const { return raiseFactor; }

    // Symmetric, with a sum of 1.
    std::span<const double> taps() const
    {
        return std::span (paddedTaps).first (2 * kDelay * raiseFactor + 1);
    }

    // Takes the channel's next sample and writes `factor` samples, at the same level.
    void raise (double sample, History& history, double* raised) const;

private:
    int raiseFactor;
    std::vector<double> paddedTaps; // `factor` for each sample of a history
};

// What oversampler and limiter delay by. A stage reports this latency for every factor but 1, so a factor
// below 1, which raises nothing, must delay too.
constexpr int oversamplingLatency (int factor)
{
    return factor == 1 ? 0 : 2 * OversamplingFilter::kDelay;
}
} // namespace bridges
