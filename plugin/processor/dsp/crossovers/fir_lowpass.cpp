// A linear-phase low-pass for a stereo signal: a sinc under a Hamming window, convolved in the time domain.
#include "plugin/processor/dsp/crossovers/fir_lowpass.h"

#include <juce_dsp/juce_dsp.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

namespace orvanthelium
{
namespace
{
// The most samples that are filtered before the history is moved up. A multiple of the groups in `convolve`.
constexpr std::size_t longestRun = 512;

constexpr std::size_t cutoffFadeLength = 512;

// Each lane of each register sums one output sample, tap by tap, so the result doesn't depend on how the
// signal is cut into blocks. Whole groups of outputs are computed: both `input` and `sums` need room up to
// the next multiple, and `input` has its history before it.
template <std::size_t registerBytes, typename Sample>
[[gnu::always_inline]] inline void convolve (std::span<const Sample> taps, const Sample* input, Sample* sums,
                                             std::size_t count)
{
    typedef Sample Register
        [[gnu::vector_size (registerBytes), gnu::aligned (sizeof (Sample)), gnu::may_alias]];
    constexpr std::size_t lanes = registerBytes / sizeof (Sample);
    constexpr std::size_t registers = 8; // enough independent sums to hide an addition's latency
    static_assert (longestRun % (lanes * registers) == 0);

    for (std::size_t start = 0; start < count; start += lanes * registers)
    {
        Register group[registers] {};
        auto* samples = input + start + 1;

        for (const auto tap : taps)
        {
            --samples;
#pragma GCC unroll 8
            for (std::size_t r = 0; r < registers; ++r)
                group[r] += tap * *reinterpret_cast<const Register*> (samples + r * lanes);
        }

#pragma GCC unroll 8
        for (std::size_t r = 0; r < registers; ++r)
            *reinterpret_cast<Register*> (sums + start + r * lanes) = group[r];
    }
}

template <typename Sample>
[[gnu::target ("avx2,fma")]] void convolveWithAvx2 (std::span<const Sample> taps, const Sample* input,
                                                    Sample* sums, std::size_t count)
{
    convolve<32> (taps, input, sums, count);
}

// The formula of juce::dsp::FilterDesign, whose own function allocates.
template <typename Sample>
void writeWindowedSinc (std::span<Sample> taps, std::span<const Sample> window, double cutoffOverRate)
{
    const auto order = taps.size() - 1;

    for (std::size_t i = 0; i <= order; ++i)
    {
        const auto angle = std::numbers::pi * (double (i) - 0.5 * double (order));
        const auto sinc = i == order / 2 ? 2 * cutoffOverRate : std::sin (2 * angle * cutoffOverRate) / angle;
        taps[i] = Sample (sinc) * window[i];
    }
}
} // namespace

template <typename Sample>
void FirLowpass<Sample>::prepare (double newSampleRate, int order, bridges::InstructionSet newInstructions)
{
    using Window = juce::dsp::WindowingFunction<Sample>;

    sampleRate = newSampleRate;
    cutoffHz = 0; // the taps depend on the rate
    instructions = newInstructions;
    cutoffFade.prepare (cutoffFadeLength);

    const auto tapCount = std::size_t (order) + 1;
    for (auto* kernel : { &taps, &oldTaps, &window })
        kernel->resize (tapCount);
    Window::fillWindowingTables (window.data(), tapCount, Window::hamming, false);

    for (auto* results : { &sums, &oldSums })
        results->resize (longestRun);
    for (auto& history : histories)
        history.resize (std::size_t (order) + longestRun);
    clear();
}

template <typename Sample>
void FirLowpass<Sample>::clear()
{
    for (auto& history : histories)
        std::ranges::fill (history, Sample (0));
    finishFade();
}

template <typename Sample>
void FirLowpass<Sample>::setCutoff (float hertz)
{
    const bool holdsAtOnce = std::exchange (nextHoldsAtOnce, false);
    if (holdsAtOnce)
        cutoffFade.finish();
    if (hertz == cutoffHz || ! cutoffFade.isOn())
        return;

    cutoffHz = hertz;
    std::swap (taps, oldTaps);
    writeWindowedSinc<Sample> (taps, window, cutoffHz / sampleRate);
    if (! holdsAtOnce)
        cutoffFade.restartFromOff();
}

template <typename Sample>
void FirLowpass<Sample>::process (StereoBlock<Sample> input, StereoBlock<Sample> output)
{
    filter (histories[0], input.left, output.left);
    filter (histories[1], input.right, output.right);
    cutoffFade.advance (input.size());
}

template <typename Sample>
void FirLowpass<Sample>::filter (std::vector<Sample>& history, std::span<const Sample> input,
                                 std::span<Sample> output)
{
    const auto order = taps.size() - 1;
    auto* const run = history.data() + order;
    auto fade = cutoffFade;

    for (std::size_t done = 0; done < input.size(); done += longestRun)
    {
        const auto count = std::min (longestRun, input.size() - done);
        const auto result = output.subspan (done, count);
        std::copy_n (&input[done], count, run);

        convolveRun (taps, run, std::span (sums).first (count));
        std::copy_n (sums.data(), count, result.begin());
        if (! fade.isOn())
        {
            convolveRun (oldTaps, run, std::span (oldSums).first (count));
            fade.mix (std::span (oldSums), result, result);
            fade.advance (count);
        }

        std::copy (history.data() + count, run + count, history.data());
    }
}

template <typename Sample>
void FirLowpass<Sample>::convolveRun (std::span<const Sample> kernel, const Sample* run,
                                      std::span<Sample> results) const
{
    if (instructions == bridges::InstructionSet::avx2)
        convolveWithAvx2<Sample> (kernel, run, results.data(), results.size());
    else
        convolve<16, Sample> (kernel, run, results.data(), results.size());
}

template class FirLowpass<float>;
template class FirLowpass<double>;
} // namespace orvanthelium
