// One channel of a player at 44.1 kHz, beside zita-convolver. The fastest of ten passes of a second counts.
#include "bench/support/goal.h"
#include "tests/engine/convolution/unit_rig.h"

#include <zita-convolver.h>

#include <chrono>
#include <sched.h>
#include <thread>

namespace
{
using namespace test;
using Clock = std::chrono::steady_clock;

// A block lasts 128 / 44100 s, about 2.90 ms.
constexpr int kRate = 44100, kBlock = 128, kPasses = 10;

// The work repeats every 32 blocks; a pass is eleven such patterns, just over a second.
constexpr int kPatternBlocks = 32, kPassSamples = 11 * kPatternBlocks * kBlock;

// Relates computing time to the time the samples last: 2 ms for the 45056 samples of a pass, which
// last 1.02 s, give about 0.2 percent.
double percentOfRealTime (double seconds, int samples)
{
    return 100 * seconds * kRate / samples;
}

// A mono player with a noise kernel, already played in, so that measured passes start from a
// filled state.
struct MonoUnit
{
    explicit MonoUnit (int taps) : rig (nodeWith (both (noise (taps, 1))), { .mono = true })
    {
        // Plays at least as many samples as the kernel has taps: one pass for 44100 taps, five for
        // 220500.
        for (int played = 0; played < taps; played += kPassSamples)
            playPass (kBlock);
    }

    void playPass (int callLength)
    {
        // The lambda gives the same length for every call, so a pass is cut into calls of 128
        // samples or of a single one.
        rig.play (input, output, 0, kPassSamples, [=] { return callLength; });
    }

    UnitRig rig;
    // The output starts as a copy of the input only to get its size. It must stay declared after
    // the input, because members are initialised in that order.
    Stereo input = both (noise (kPassSamples, 2)), output = input;
};

void player (benchmark::State& state)
{
    MonoUnit unit (int (state.range (0)));
    for (auto _ : state)
        unit.playPass (int (state.range (1)));
}

// The slowest block of the pattern. Each block counts with its fastest pass, since a shared machine
// interrupts single ones. The kernel is replaced at each block in turn, and played until its fade is long
// over.
void slowestBlock (benchmark::State& state)
{
    const auto replaces = state.range (0) != 0;
    // Two kernels take turns, so each replacement brings one that differs from the kernel before
    // it, also from the last pass of one place to the first of the next.
    const std::array kernels { both (noise (kRate, 3)), both (noise (kRate, 4)) };
    MonoUnit unit (kRate);

    // Times a single block of the shared input. The block number only selects the samples; the
    // player's own place in the pattern advances with every call.
    const auto timeBlock = [&] (int block)
    {
        const auto start = Clock::now();
        unit.rig.player.processBlock (unit.rig.call (unit.input, unit.output, block * kBlock, kBlock));
        return std::chrono::duration<double> (Clock::now() - start).count();
    };

    double slowest = 0;
    for (auto _ : state)
        for (int place = 0; place < kPatternBlocks; ++place)
        {
            // One entry for each block of a pass, two patterns or about 186 ms long. They start at
            // one second, far above a block's cost, so the first pass overwrites them.
            Samples fastest (2 * kPatternBlocks, 1.0);
            for (int pass = 0; pass < kPasses; ++pass)
            {
                // The replacement is requested before the pass and outside the timed calls, so
                // only its effect on the blocks is counted.
                if (replaces)
                    unit.rig.node->mix (kernels[pass % 2]);
                for (int block = 0; block < std::ssize (fastest); ++block)
                    fastest[block] = std::min (fastest[block], timeBlock (block));
            }
            // The minimum is taken per block over the passes, and only then the maximum over
            // blocks. The other order would let one interruption decide the result.
            slowest = std::max (slowest, std::ranges::max (fastest));
            // Ten passes of 64 blocks are exactly twenty patterns. This extra block moves the next
            // round on by one, so the 32 places cover every position of the pattern.
            timeBlock (0);
        }
    state.counters["percent"] = percentOfRealTime (slowest, kBlock);
}

void zita (benchmark::State& state)
{
    const auto taps = int (state.range (0));
    const auto kernel = noise (taps, 1), input = noise (kPassSamples, 2);
    // The convolver takes its kernel in single precision, so the samples are converted before the
    // timed part.
    std::vector<float> floats (kernel.begin(), kernel.end());

    Convproc convolver;
    // The order is required: configuring sizes the convolver, then the kernel is stored, and only
    // then does processing start. Each call returns 0 on success, and the first failure ends the
    // chain.
    if (convolver.configure (1, 1, taps, kBlock, kBlock, Convproc::MAXPART, 0) != 0
        || convolver.impdata_create (0, 0, 1, floats.data(), 0, taps) != 0
        || convolver.start_process (0, SCHED_OTHER) != 0)
        return state.SkipWithError ("zita-convolver does not start");

    // Its threads must be waiting before the first block.
    std::this_thread::sleep_for (std::chrono::milliseconds (50));

    for (auto _ : state)
        for (int position = 0; position < kPassSamples; position += kBlock)
        {
            std::copy_n (input.begin() + position, kBlock, convolver.inpdata (0));
            // With true, the call waits for the results of the convolver's threads that are due,
            // rather than going on without them.
            convolver.process (true);
        }
    convolver.stop_process();
}

const std::vector<std::int64_t> kKernelLengths { 4410, 44100, 220500 };

// The arguments are the taps, then the call length. They form names such as "player/4410/128",
// which the goals below look up.
BENCHMARK (player)->ArgsProduct ({ kKernelLengths, { kBlock, 1 } })->Iterations (1)->Repetitions (kPasses);
// Counts the processor time of the whole process, so that the work in the convolver's own threads
// is included.
BENCHMARK (zita)
    ->ArgsProduct ({ kKernelLengths })
    ->MeasureProcessCPUTime()
    ->Iterations (1)
    ->Repetitions (kPasses);
BENCHMARK (slowestBlock)->Arg (0)->Arg (1)->Iterations (1);

// Three limits for one kernel length. The lambdas copy the taps and the percentage, since they run
// after the constructor has returned.
struct KernelGoals
{
    KernelGoals (const std::string& taps, double percent)
        : share ("convolving with " + taps + " taps", bench::Bound::atMost, percent, "% of a core",
                 [=] (auto& run)
                 { return percentOfRealTime (run.seconds ("player/" + taps + "/128"), kPassSamples); }),
          besideZita ("convolving with " + taps + " taps", bench::Bound::atMost, 1, "times zita-convolver",
                      [=] (auto& run)
                      { return run.seconds ("player/" + taps + "/128") / run.seconds ("zita/" + taps); }),
          singleSamples (
              "calls of one sample with " + taps + " taps", bench::Bound::atMost, 2.5, "times whole blocks",
              [=] (auto& run)
              { return run.seconds ("player/" + taps + "/1") / run.seconds ("player/" + taps + "/128"); })
    {
    }

    bench::Goal share, besideZita, singleSamples;
};

// The percentages are of one core: 0.10 allows about 1.02 ms for a pass of 1.02 s.
const KernelGoals kernelGoals[] { { "4410", 0.10 }, { "44100", 0.20 }, { "220500", 0.35 } };

// Three percent of a block's 2.90 ms is about 87 microseconds.
const bench::Goal steadyBlock ("slowest block with 44100 taps", bench::Bound::atMost, 3, "% of its duration",
                               [] (auto& run) { return run.counter ("slowestBlock/0", "percent"); });
const bench::Goal changingBlock ("slowest block while 44100 taps are replaced", bench::Bound::atMost, 3,
                                 "% of its duration",
                                 [] (auto& run) { return run.counter ("slowestBlock/1", "percent"); });
} // namespace
