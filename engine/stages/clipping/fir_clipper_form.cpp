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
class DirectChannel final : public FirChannel
{
public:
    DirectChannel (const CoreRef<CorePool>& pool, KernelPair kernels, const FirFormSettings& settings)
        : factor (settings.factor), phases { factor, roundedUp (std::ssize (kernels.up), factor) / factor },
          upTaps (pool, bridges::PhaseTaps::sizeFor (factor, phases.length)),
          downTaps (pool, roundedUp (std::ssize (kernels.down), 4)),
          base (pool, phases.length - 1, settings.blockLength, bridges::kOutputsAtOnce),
          raised (pool, downTaps.size() - 1, settings.blockLength * factor, bridges::kOutputsAtOnce * factor)
    {
        phases.taps = upTaps.data();
        for (int i = 0; i < std::ssize (kernels.up); ++i)
            upTaps.data()[phases.indexOf (i % factor, i / factor)] = kernels.up[i];
        std::ranges::copy (kernels.down, downTaps.all().rbegin());
    }

    double* interpolate (std::span<const double> samples) override
    {
        const auto count = int (samples.size());
        std::ranges::copy (samples, base.makeRoom());
        auto* output = raised.makeRoom();
        if (base.findSilence (count))
            std::fill_n (output, count * factor, 0.0);
        else
            bridges::raiseRate (phases, base.block(), count, output, instructionSet);
        base.advance (count);
        return output;
    }

    void decimate (std::span<double> samples) override
    {
        const auto raisedCount = int (samples.size()) * factor;
        if (raised.findSilence (raisedCount))
            std::ranges::fill (samples, 0.0);
        else
            bridges::lowerRate (downTaps.all(), factor, raised.block(), samples, instructionSet);
        raised.advance (raisedCount);
    }

    int latency() const override { return 0; }

private:
    const int factor;
    const bridges::InstructionSet instructionSet = bridges::bestInstructionSet();
    bridges::PhaseTaps phases;
    SampleArray upTaps, downTaps;
    History base, raised;
};

class BatchedChannel final : public FirChannel
{
public:
    BatchedChannel (const CoreRef<CorePool>& pool, KernelPair kernels, const FirFormSettings& settings)
        : factor (settings.factor), singlePhase (settings.singlePhase),
          raised (pool, std::int64_t (settings.blockLength) * factor), raiseFilter (pool), returnFilter (pool)
    {
        const auto phases = singlePhase ? 1 : factor;
        if (std::int64_t (settings.batchLength) * phases > kMostBatchedSamples)
            throw CoreAnsx ("The batches of a FIR form are too long");

        delay = phases
                * (raiseFilter.setKernel (kernels.up, phases, settings.batchLength)
                   + returnFilter.setKernel (kernels.down, phases, settings.batchLength));
    }

    double* interpolate (std::span<const double> base) override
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
    void decimate (std::span<double> base) override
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

    int latency() const override { return delay; }

private:
    const int factor;
    const bool singlePhase;
    SampleArray raised;
    CoreOvpz raiseFilter, returnFilter;
    double nextOutput = 0;
    int delay = 0;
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
    for (auto& channel : channels)
        if (settings.batchLength < 1)
            channel = std::make_unique<DirectChannel> (pool, KernelPair { up.all(), down.all() }, settings);
        else
            channel = std::make_unique<BatchedChannel> (pool, KernelPair { up.all(), down.all() }, settings);

    delay = int ((channels[0]->latency() + 2 * highestTapOf (kernel)) / factor);
}

void FirClipperForm::process (bridges::StereoChannels samples, int count)
{
    if (factor == 1)
        return function (samples, count);

    const std::span left (samples[0], std::size_t (count)), right (samples[1], std::size_t (count));
    function ({ channels[0]->interpolate (left), channels[1]->interpolate (right) }, count * factor);
    channels[0]->decimate (left);
    channels[1]->decimate (right);
}
} // namespace vorlan
