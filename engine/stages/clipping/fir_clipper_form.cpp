// Oversamples a stereo signal for a function, with a program's own FIR kernel as the filter up and down.
#include "engine/stages/clipping/fir_clipper_form.h"

#include "bridges/oversampling_routines.h"
#include "bridges/sliding_buffer.h"
#include "engine/convolution/filters/polyphase_filter.h"

namespace vorlan
{
namespace
{
constexpr double kRaiseGain = 2;

// Of all phases of one filter together: a minute and a half at 44.1 kHz.
constexpr std::int64_t kMostBatchedSamples = 1 << 22;

// The kernel for the way up, and the one for the way down.
struct KernelPair
{
    std::span<const double> up, down;
};

// A signal's newest block, behind as much of its past as a filter needs.
class History
{
public:
    History (const CoreRef<CorePool>& pool, int past, int longestBlock, int readAhead)
        : pastLength (past), room (longestBlock + readAhead),
          memory (pool, std::int64_t (past) + std::max (past, longestBlock) + room),
          samples (memory.all(), std::size_t (past)), silence (past)
    {
    }

    double* makeRoom() { return samples.makeRoom (std::size_t (room)); }

    // From the oldest sample that the block's first output needs.
    const double* block() const { return samples.past(); }

    // Once for each block: whether it and its past are all zero.
    bool findSilence (int blockLength)
    {
        const std::span newest (samples.past() + pastLength, std::size_t (blockLength));
        const auto lastSound =
            std::find_if (newest.rbegin(), newest.rend(), [] (double x) { return x != 0; });
        const auto zeros = int (lastSound - newest.rbegin()) + (lastSound == newest.rend() ? silence : 0);
        silence = std::min (zeros, pastLength);
        return zeros >= pastLength + blockLength;
    }

    void advance (int blockLength) { samples.advance (std::size_t (blockLength)); }

private:
    int pastLength, room;
    SampleArray memory;
    bridges::SlidingBuffer<double> samples;
    int silence; // how many samples at the end of the past are zero
};

int roundedUp (std::int64_t count, int multiple)
{
    return int ((count + multiple - 1) / multiple * multiple);
}

// Polyphase in both directions: no product with a stuffed zero, and no output that decimation would drop.
class DirectFilters final : public FirFilters
{
public:
    DirectFilters (const CoreRef<CorePool>& pool, KernelPair kernels, const FirFormSettings& settings)
        : factor (settings.factor), phases { factor, roundedUp (std::ssize (kernels.up), factor) / factor },
          upTaps (pool, bridges::PhaseTaps::sizeFor (factor, phases.length)),
          downTaps (pool, roundedUp (std::ssize (kernels.down), 4)), base { baseHistory (pool, settings),
                                                                            baseHistory (pool, settings) },
          raised { raisedHistory (pool, settings), raisedHistory (pool, settings) }
    {
        phases.taps = upTaps.data();
        for (int i = 0; i < std::ssize (kernels.up); ++i)
            upTaps.data()[phases.indexOf (i % factor, i / factor)] = kernels.up[i];
        std::ranges::copy (kernels.down, downTaps.all().rbegin());
    }

    bridges::StereoChannels interpolate (bridges::StereoChannels samples, int count) override
    {
        return { interpolate (0, samples[0], count), interpolate (1, samples[1], count) };
    }

    void decimate (bridges::StereoChannels samples, int count) override
    {
        const auto raisedCount = count * factor;
        const std::array silent { raised[0].findSilence (raisedCount), raised[1].findSilence (raisedCount) };

        if (count == 1 && ! silent[0] && ! silent[1])
        {
            const auto outputs =
                bridges::lowerPair (downTaps.all(), { raised[0].block(), raised[1].block() }, instructionSet);
            *samples[0] = outputs[0];
            *samples[1] = outputs[1];
        }
        else
        {
            for (std::size_t side = 0; side < 2; ++side)
                if (const std::span outputs (samples[side], std::size_t (count)); silent[side])
                    std::ranges::fill (outputs, 0.0);
                else
                    bridges::lowerRate (downTaps.all(), factor, raised[side].block(), outputs,
                                        instructionSet);
        }

        for (auto& history : raised)
            history.advance (raisedCount);
    }

    int latency() const override { return 0; }

private:
    History baseHistory (const CoreRef<CorePool>& pool, const FirFormSettings& settings) const
    {
        return { pool, phases.length - 1, settings.blockLength, bridges::kOutputsAtOnce };
    }

    History raisedHistory (const CoreRef<CorePool>& pool, const FirFormSettings& settings) const
    {
        return { pool, downTaps.size() - 1, settings.blockLength * factor, bridges::kOutputsAtOnce * factor };
    }

    double* interpolate (std::size_t side, const double* samples, int count)
    {
        std::copy_n (samples, count, base[side].makeRoom());
        auto* output = raised[side].makeRoom();
        if (base[side].findSilence (count))
            std::fill_n (output, count * factor, 0.0);
        else
            bridges::raiseRate (phases, base[side].block(), count, output, instructionSet);
        base[side].advance (count);
        return output;
    }

    const int factor;
    const bridges::InstructionSet instructionSet = bridges::bestInstructionSet();
    bridges::PhaseTaps phases;
    SampleArray upTaps, downTaps;
    std::array<History, 2> base, raised;
};

class BatchedChannel
{
public:
    BatchedChannel (const CoreRef<CorePool>& pool, KernelPair kernels, const FirFormSettings& settings)
        : factor (settings.factor), singlePhase (settings.singlePhase),
          raised (pool, std::int64_t (settings.blockLength) * factor), raiseFilter (pool), returnFilter (pool)
    {
        const auto phases = singlePhase ? 1 : factor;
        if (std::int64_t (settings.batchLength) * phases > kMostBatchedSamples)
            throw CoreAnsx ("The batches of a FIR form are too long");

        latency = phases
                  * (raiseFilter.setKernel (kernels.up, phases, settings.batchLength)
                     + returnFilter.setKernel (kernels.down, phases, settings.batchLength));
    }

    double* interpolate (std::span<const double> base)
    {
        auto* output = raised.data();
        for (const auto sample : base)
            for (int phase = 0; phase < factor; ++phase)
                *output++ = singlePhase ? raiseFilter.step (0, phase == 0 ? sample : 0.0)
                                        : raiseFilter.step (phase, sample);
        return raised.data();
    }

    // An output is due with the first raised sample of its group. The others belong to the next output,
    // which reaches back to them through its phases.
    void decimate (std::span<double> base)
    {
        const auto* input = raised.data();
        for (auto& sample : base)
        {
            sample = std::exchange (nextOutput, 0.0) + returnFilter.step (0, *input++);
            for (int phase = factor - 1; phase > 0; --phase)
                if (singlePhase)
                    returnFilter.step (0, *input++);
                else
                    nextOutput += returnFilter.step (phase, *input++);
        }
    }

    int latency = 0;

private:
    const int factor;
    const bool singlePhase;
    SampleArray raised;
    CoreOvpz raiseFilter, returnFilter;
    double nextOutput = 0;
};

class BatchedFilters final : public FirFilters
{
public:
    BatchedFilters (const CoreRef<CorePool>& pool, KernelPair kernels, const FirFormSettings& settings)
        : left (pool, kernels, settings), right (pool, kernels, settings)
    {
    }

    bridges::StereoChannels interpolate (bridges::StereoChannels base, int count) override
    {
        const auto length = std::size_t (count);
        return { left.interpolate ({ base[0], length }), right.interpolate ({ base[1], length }) };
    }

    void decimate (bridges::StereoChannels base, int count) override
    {
        left.decimate ({ base[0], std::size_t (count) });
        right.decimate ({ base[1], std::size_t (count) });
    }

    int latency() const override { return left.latency; }

private:
    BatchedChannel left, right;
};

SampleArray scaled (const CoreRef<CorePool>& pool, std::span<const double> kernel, double gain)
{
    SampleArray taps (pool, std::ssize (kernel));
    std::ranges::transform (kernel, taps.data(), [=] (double tap) { return gain * tap; });
    return taps;
}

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

    const auto up = scaled (pool, kernel, kRaiseGain);
    const auto down = scaled (pool, kernel, 1.0 / (factor / 2)); // the inner division cuts: 3 gives 1
    const KernelPair kernels { up.all(), down.all() };
    if (settings.batchLength < 1)
        filters = std::make_unique<DirectFilters> (pool, kernels, settings);
    else
        filters = std::make_unique<BatchedFilters> (pool, kernels, settings);

    delay = int ((filters->latency() + 2 * highestTapOf (kernel)) / factor);
}

void FirClipperForm::process (bridges::StereoChannels samples, int count)
{
    if (factor == 1)
        return function (samples, count);

    function (filters->interpolate (samples, count), count * factor);
    filters->decimate (samples, count);
}
} // namespace vorlan
