// Runs a function on a stereo signal at a raised rate, up and down through a program's own FIR kernel.
#include "engine/stages/clipping/fir_clipper_form.h"

#include "bridges/convolution_routines.h"
#include "engine/convolution/filters/polyphase_filter.h"

namespace vorlan
{
namespace
{
constexpr double kRaiseGain = 2;

// Of all phases of one filter together: a minute and a half at 44.1 kHz.
constexpr std::int64_t kMostBatchedSamples = 1 << 22;

// The last samples of a signal. Each is stored twice, so that they always lie in one piece.
class History
{
public:
    History (const CoreRef<CorePool>& pool, int count)
        : samples (pool, 2 * std::int64_t (count)), length (count), newestZeros (count)
    {
    }

    void push (double sample)
    {
        samples.data()[oldest] = samples.data()[oldest + length] = sample;
        oldest = oldest + 1 < length ? oldest + 1 : 0;
        newestZeros = sample != 0 ? 0 : std::min (newestZeros + 1, length);
    }

    // The taps stand in reverse: the last one meets the newest sample.
    double filter (const double* taps, bridges::InstructionSet set) const
    {
        return newestZeros == length
                   ? 0.0
                   : bridges::dotProduct ({ taps, std::size_t (length) }, samples.data() + oldest, set);
    }

private:
    SampleArray samples;
    int length, oldest = 0, newestZeros;
};

// Computes only what is needed: no product with the zeros between samples, and no output that is dropped.
class DirectChannel final : public FirChannel
{
public:
    DirectChannel (const CoreRef<CorePool>& pool, std::span<const double> kernel, int raiseFactor)
        : factor (raiseFactor), phaseLength ((int (kernel.size()) + factor - 1) / factor),
          phaseTaps (pool, phaseLength * factor), allTaps (pool, std::ssize (kernel)),
          baseHistory (pool, phaseLength), raisedHistory (pool, allTaps.size())
    {
        std::ranges::reverse_copy (kernel, allTaps.data());
        for (int i = 0; i < allTaps.size(); ++i)
            phaseTaps.data()[(i % factor + 1) * phaseLength - 1 - i / factor] = kernel[i];
    }

    void interpolate (std::span<const double> base, double* raised, double gain) override
    {
        for (const auto sample : base)
        {
            baseHistory.push (sample);
            for (int phase = 0; phase < factor; ++phase)
                *raised++ =
                    gain * baseHistory.filter (phaseTaps.data() + phase * phaseLength, instructionSet);
        }
    }

    void decimate (const double* raised, std::span<double> base, double gain) override
    {
        for (auto& sample : base)
        {
            raisedHistory.push (*raised++);
            sample = gain * raisedHistory.filter (allTaps.data(), instructionSet);
            for (int phase = 1; phase < factor; ++phase)
                raisedHistory.push (*raised++);
        }
    }

    int latency() const override { return 0; }

private:
    const int factor, phaseLength;
    const bridges::InstructionSet instructionSet = bridges::bestInstructionSet();
    SampleArray phaseTaps, allTaps;
    History baseHistory, raisedHistory;
};

class BatchedChannel final : public FirChannel
{
public:
    BatchedChannel (const CoreRef<CorePool>& pool, std::span<const double> kernel,
                    const FirFormSettings& settings)
        : factor (settings.factor), singlePhase (settings.singlePhase), raiseFilter (pool),
          returnFilter (pool)
    {
        const auto phases = singlePhase ? 1 : factor;
        if (std::int64_t (settings.batchLength) * phases > kMostBatchedSamples)
            throw CoreAnsx ("The batches of a FIR form are too long");

        for (auto* filter : { &raiseFilter, &returnFilter })
            delay += filter->setKernel (kernel, phases, settings.batchLength) * phases;
    }

    void interpolate (std::span<const double> base, double* raised, double gain) override
    {
        for (const auto sample : base)
            for (int phase = 0; phase < factor; ++phase)
                *raised++ = gain
                            * (singlePhase ? raiseFilter.step (0, phase == 0 ? sample : 0.0)
                                           : raiseFilter.step (phase, sample));
    }

    // An output is due with the first raised sample of its group. The others belong to the next output,
    // which reaches back to them through its phases.
    void decimate (const double* raised, std::span<double> base, double gain) override
    {
        for (auto& sample : base)
        {
            sample = gain * (std::exchange (nextOutput, 0.0) + returnFilter.step (0, *raised++));
            for (int phase = factor - 1; phase > 0; --phase)
                if (singlePhase)
                    returnFilter.step (0, *raised++);
                else
                    nextOutput += returnFilter.step (phase, *raised++);
        }
    }

    int latency() const override { return delay; }

private:
    const int factor;
    const bool singlePhase;
    CoreOvpz raiseFilter, returnFilter;
    double nextOutput = 0;
    int delay = 0;
};

// The first of equal ones; 0 when no tap is positive.
std::int64_t highestTapOf (std::span<const double> kernel)
{
    const auto highest = std::ranges::max_element (kernel);
    return *highest > 0 ? highest - kernel.begin() : 0;
}
} // namespace

int FirClipperForm::factorFor (const FirFormSettings& settings, std::span<const double> kernel)
{
    const auto factor = std::max (settings.factor, 1);
    return std::ssize (kernel) >= (settings.singlePhase ? 1 : factor) ? factor : 1;
}

FirClipperForm::FirClipperForm (const CoreRef<CorePool>& pool, const FirFormSettings& settings,
                                std::span<const double> kernel, BlockFunction blockFunction)
    : function (std::move (blockFunction)), factor (factorFor (settings, kernel))
{
    if (factor == 1)
        return;

    if (! settings.singlePhase)
        kernel = kernel.first (kernel.size() - kernel.size() % std::size_t (factor));

    for (int side = 0; side < 2; ++side)
    {
        raised[side] = SampleArray (pool, std::int64_t (settings.blockLength) * factor);
        if (settings.batchLength < 1)
            channels[side] = std::make_unique<DirectChannel> (pool, kernel, factor);
        else
            channels[side] = std::make_unique<BatchedChannel> (pool, kernel, settings);
    }

    returnGain = 1.0 / (factor / 2); // the inner division cuts: 3 gives 1
    delay = int ((channels[0]->latency() + 2 * highestTapOf (kernel)) / factor);
}

void FirClipperForm::process (bridges::StereoChannels samples, int count)
{
    if (factor == 1)
        return function (samples, count);

    for (int side = 0; side < 2; ++side)
        channels[side]->interpolate ({ samples[side], std::size_t (count) }, raised[side].data(), kRaiseGain);

    function ({ raised[0].data(), raised[1].data() }, count * factor);

    for (int side = 0; side < 2; ++side)
        channels[side]->decimate (raised[side].data(), { samples[side], std::size_t (count) }, returnGain);
}
} // namespace vorlan
