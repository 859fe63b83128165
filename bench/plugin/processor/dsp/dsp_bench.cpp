// The linear-phase crossovers beside the framework's FIR filters, and what the other stages cost.
#include "bench/support/goal.h"
#include "plugin/processor/dsp/bands/band_processor.h"
#include "plugin/processor/dsp/crossovers/band_splitter.h"
#include "plugin/processor/dsp/meter_sums.h"
#include "tests/plugin/processor/dsp/signals.h"

#include <juce_dsp/juce_dsp.h>

namespace orvanthelium
{
namespace
{
using bridges::InstructionSet;

// Times the crossovers, the bands and the meters on stereo noise, in float and double. Every
// benchmark passes its work to `measure`, which owns the loop and the input, so that both sides of
// a comparison carry the same overhead. Registration happens in code while static objects are
// built, because the AVX2 forms exist only on machines that have it. Each goal divides the
// framework's time by ours, both taken from the same run.
constexpr double sampleRate = 48000;

// Runs `process` on one block of noise after another. 10 ms per second of audio are 1 % of a core.
template <typename Sample, typename Process>
void measure (benchmark::State& state, Process process)
{
    // Arithmetic on denormal numbers can be many times slower and would blur the figures. The
    // destructor restores the floating-point mode, so this has to live as long as the loop.
    const juce::ScopedNoDenormals noDenormals;
    const auto blockSize = std::size_t (state.range (0));
    std::mt19937 random;
    const auto noise = Signal<Sample>::noise (blockSize * 128, random); // more than a branch predictor learns
    Signal<Sample> block (blockSize);
    std::size_t position = 0;

    for (auto _ : state)
    {
        // The block is filled anew each time, since `process` may work in place and would
        // otherwise get its own output back.
        std::copy_n (&noise.left[position], blockSize, block.left.data());
        std::copy_n (&noise.right[position], blockSize, block.right.data());
        // The noise is exactly 128 blocks long, so the position returns to 0 after the last whole
        // block and no copy runs past the end.
        position = (position + blockSize) % noise.size();

        process (block.block());
        // Makes the compiler treat the block as read by someone, so that it can't drop the writes
        // to it.
        benchmark::ClobberMemory();
    }

    using benchmark::Counter;
    // The rate is seconds of audio per second of work, and the inversion turns it round. A block
    // of 512 lasts 10.67 ms; if it takes 0.1067 ms, the rate is 100 and the counter shows 0.01,
    // which is 10 ms per second of audio.
    state.counters["perSecondOfAudio"] =
        Counter (double (blockSize) / sampleRate, Counter::kIsIterationInvariantRate | Counter::kInvert);
}

// The six filters alone: neither their design nor the delays count against the framework.
template <typename Sample>
void frameworkFir (benchmark::State& state)
{
    std::vector<juce::dsp::FIR::Filter<Sample>> filters;
    filters.reserve (6);
    // A filter remembers the past of one channel, so each cutoff needs two. They are stored as
    // left, right, left, right, which the `i % 2` below relies on.
    for (const auto& [cutoffHz, order] : { std::pair { 200, 1439u }, { 1000, 256u }, { 10000, 128u } })
        for (int channel = 0; channel < 2; ++channel)
            filters.emplace_back (juce::dsp::FilterDesign<Sample>::designFIRLowpassWindowMethod (
                Sample (cutoffHz), sampleRate, order, juce::dsp::WindowingFunction<Sample>::hamming));

    measure<Sample> (state,
                     [&] (StereoBlock<Sample> block)
                     {
                         // Each filter overwrites its channel, so the next one on that channel
                         // gets filtered samples. That doesn't change the cost: a FIR filter does
                         // the same work for any ordinary input.
                         for (std::size_t i = 0; i < filters.size(); ++i)
                         {
                             auto* samples = (i % 2 == 0 ? block.left : block.right).data();
                             // The audio block only refers to the samples through an array of
                             // channel pointers, here an array of one.
                             juce::dsp::AudioBlock<Sample> channel (&samples, 1, block.size());
                             filters[i].process (juce::dsp::ProcessContextReplacing (channel));
                         }
                     });
}

template <typename Sample>
void linearPhaseSplit (benchmark::State& state, InstructionSet instructions)
{
    BandSplitter splitter;
    // Preparing comes before the loop, so the design of the filters isn't timed.
    splitter.prepare (sampleRate, int (state.range (0)), instructions);
    measure<Sample> (state, [&] (auto block)
                     { splitter.splitIntoBands (block, { .bandCount = 4, .linearPhase = true }); });
}

// The signal processing of a whole block: the split, the bands and the meters.
void splitBandsAndMeters (benchmark::State& state, int bandCount, BandSettings settings)
{
    const auto blockSize = int (state.range (0));
    BandSplitter splitter;
    std::vector<BandProcessor> bands { std::size_t (bandCount) };
    GainMatchMeter meters;
    std::atomic<float> splitDb, outputDb;

    splitter.prepare (sampleRate, blockSize);
    meters.prepare (sampleRate);
    for (auto& band : bands)
        band.prepare (sampleRate, blockSize);

    measure<float> (state,
                    [&] (auto block)
                    {
                        const auto split = splitter.splitIntoBands (block, { .bandCount = bandCount });
                        for (std::size_t i = 0; i < bands.size(); ++i)
                        {
                            // Handing over the settings is repeated for every block, so its cost
                            // is part of the figure even though they never change here.
                            bands[i].updateParameters (settings);
                            bands[i].process (split[i]);
                        }
                        meters.measure (split[0], splitDb, block, outputDb);
                        // The result isn't used otherwise, and the compiler could then leave the
                        // computation out.
                        benchmark::DoNotOptimize (computeCorrelation (block, 2));
                    });
}

// The first of the arguments is the function, and the rest are passed to it after the state. The
// block size becomes part of the name, as in "threeNeutralBands/64".
template <typename... Arguments>
void add (const std::string& name, Arguments... arguments)
{
    benchmark::RegisterBenchmark (name.c_str(), arguments...)
        ->Arg (64)
        ->Arg (512)
        ->MinTime (0.1)
        ->Repetitions (3);
}

// Registers the framework's filters once per precision, then each form of ours with a goal per
// block size. If the framework takes 50 µs and ours 10 µs, the figure is 5, which just meets a
// goal of 5.
template <typename Sample>
void addLinearPhase (const std::string& precision, double sse2Goal, double avx2Goal)
{
    const auto framework = "frameworkFir/" + precision;
    add (framework, frameworkFir<Sample>);

    const auto addForm = [&] (InstructionSet instructions, const std::string& form, double goal)
    {
        const auto ours = "linearPhaseSplit/" + form + "/" + precision;
        add (ours, linearPhaseSplit<Sample>, instructions);

        // The goal can be a temporary, because its constructor puts a copy on the list that is
        // judged later. The lambda captures the names by value for the same reason: it runs long
        // after this function has returned.
        for (const std::string blockSize : { "64", "512" })
            bench::Goal (
                "Four linear-phase bands, " + precision + ", " + form + ", blocks of " + blockSize,
                bench::Bound::atLeast, goal, "times the framework's speed",
                [=] (const bench::Measurements& run)
                { return run.seconds (framework + "/" + blockSize) / run.seconds (ours + "/" + blockSize); });
    };

    addForm (InstructionSet::sse2, "SSE2", sse2Goal);
    // Without AVX2 the goals are left out together with the benchmarks. A goal whose benchmark
    // never runs would count as not met.
    if (bridges::bestInstructionSet() == InstructionSet::avx2)
        addForm (InstructionSet::avx2, "AVX2", avx2Goal);
}

[[maybe_unused]] const auto registered = []
{
    addLinearPhase<float> ("float", 5, 8);
    addLinearPhase<double> ("double", 3, 4);

    add ("threeNeutralBands", splitBandsAndMeters, 3, BandSettings {});
    add ("fourBusyBands", splitBandsAndMeters, 4,
         BandSettings { .spreadMilliseconds = 10,
                        .mode1 = true,
                        .mode3 = true,
                        .gainOn = true,
                        .widthPercent = 150,
                        .depthPercent = 50,
                        .limit = true });
    return true;
}();
} // namespace
} // namespace orvanthelium
