// The low-pass that the oversampler and the limiter share, and the upsampling through it.
#include "bridges/effects/oversampling_filter.h"

#include "bridges/windowed_sinc.h"

#include <algorithm>
#include <numeric>

namespace bridges
{
namespace
{
constexpr int kLargestFactor = 256;

// So few taps give a gentle slope. With the cut-off at 1.1 times the base Nyquist frequency, two passes at
// factor 8 stay within 0.35 dB up to 20 kHz at 44.1 kHz. A flatter filter would let more images through.
constexpr double kCutOff = 1.1, kKaiserBeta = 3;
} // namespace

OversamplingFilter::OversamplingFilter (int factor)
    : raiseFactor (std::clamp (factor, 1, kLargestFactor)), paddedTaps (History().size() * raiseFactor)
{
    const auto step = std::min (kCutOff / raiseFactor, 1.0);
    const auto centre = kDelay * raiseFactor;
    for (int tap = 0; tap <= 2 * centre; ++tap)
        paddedTaps[tap] = windowedSinc ((tap - centre) * step, centre * step, kKaiserBeta);

    const auto sum = std::reduce (paddedTaps.begin(), paddedTaps.end());
    for (auto& tap : paddedTaps)
        tap /= sum;
}

void OversamplingFilter::raise (double sample, History& history, double* raised) const
{
    std::shift_right (history.begin(), history.end(), 1);
    history.front() = sample;

    // Polyphase: the zeros between the input samples are left out of the sums.
    const auto past = history;
    for (int phase = 0; phase < raiseFactor; ++phase)
    {
        double sum = 0;
        for (std::size_t age = 0; age < past.size(); ++age)
            sum += past[age] * paddedTaps[age * raiseFactor + phase];
        raised[phase] = sum * raiseFactor;
    }
}
} // namespace bridges
