// Clippers, meters and vector nodes at 44.1 kHz. The fastest of ten passes counts.
#include "bench/support/goal.h"
#include "bridges/convolution_routines.h"
#include "bridges/effects/oversampler.h"
#include "engine/stages/followers/evf_modulator.h"
#include "tests/engine/stages/clipping/external_rig.h"
#include "tests/engine/stages/vectors/node_rig.h"

#include <chrono>
#include <cstring>

namespace
{
using namespace vorlan;
using namespace test;

// Each benchmark runs one piece of the audio path, or a yardstick for it, over noise. Clippers go
// through playStage, meters are fed sample by sample and ticked, and a vector node is stepped at
// rest or moving. An empty oversampler, a run of dot products and a memory copy serve as
// yardsticks. The goals look results up by name and arguments, so a changed registration needs a
// changed goal.
constexpr int kRate = 44100, kFirTaps = 512, kFramesPerTick = 128;

// A second of frames.
void playStage (benchmark::State& state, const ExternalSettings& settings, bool isStereo,
                int framesPerCall = kRate)
{
    ExternalRig rig;
    auto kernel = noise (kFirTaps, 3);
    for (auto& tap : kernel)
        tap /= 16;
    rig.setKernel (kernel);
    rig.start (settings);

    const auto lefts = noise (kRate, 1), rights = isStereo ? noise (kRate, 2) : Samples (kRate);
    auto left = lefts, right = rights;
    for (auto _ : state)
    {
        // The stage works in place, so a pass has to begin with fresh input, or it would process
        // its own output again. This copying is part of the time.
        left = lefts;
        right = rights;
        // Calls of kRate frames make one a pass, calls of 1 make 44100. The minimum shortens the
        // last call when the length does not divide a second.
        for (int done = 0; done < kRate; done += framesPerCall)
            rig.stage.process ({ &left[done], &right[done] }, std::min (framesPerCall, kRate - done));
    }
}

void clipper (benchmark::State& state)
{
    playStage (state, preamp ("basicclipper", int (state.range (0)), int (state.range (1))), true);
}

void firClipper (benchmark::State& state)
{
    playStage (state, preamp ("basicclipperfir", 1, 8), state.range (0) == 2);
}

// As a program with feedback calls it.
void firClipperInSingleFrames (benchmark::State& state)
{
    playStage (state, preamp ("basicclipperfir", 1, 16), true, 1);
}

void emptyOversampler (benchmark::State& state)
{
    bridges::Oversampler oversampler (64, 8, [] (bridges::StereoChannels, int) {});
    auto left = noise (kRate, 1), right = noise (kRate, 2);
    for (auto _ : state)
        oversampler.process ({ left.data(), right.data() }, kRate);
}

void fourDotProducts (benchmark::State& state)
{
    const auto taps = noise (kFirTaps, 1), samples = noise (2 * kFirTaps, 2);
    const auto set = bridges::bestInstructionSet();
    // The start cycles through 512 places. From the last, 511, the taps reach sample 511 + 511 =
    // 1022, within the 1024 there are.
    for (auto _ : state)
        for (int i = 0; i < 4 * kRate; ++i)
            benchmark::DoNotOptimize (bridges::dotProduct (taps, &samples[i % kFirTaps], set));
}

void sixMeters (benchmark::State& state)
{
    // Multiplied before it is divided, to stay exact in whole numbers: 132300 / 10 = 13230 frames,
    // or 0.3 s.
    constexpr int time = kRate * 3 / 10;
    const auto pool = CoreRef<CorePool>::make();
    std::array<std::optional<EvfModulator>, 6> meters;
    for (auto& meter : meters)
        meter.emplace (pool).configure ({ .detectorType = 4, .minAttack = time, .minRelease = time }, kRate);

    // The meters read 100 samples apart, so the sixth gets as far as 44099 + 500 = 44599. The
    // extra 600 cover that.
    const auto samples = noise (kRate + 600, 1);
    for (auto _ : state)
        for (int i = 0; i < kRate; ++i)
            for (int index = 0; index < 6; ++index)
            {
                meters[index]->pushSample (samples[i + 100 * index]);
                // The first tick comes with sample 0, which makes 345 in a second for each meter.
                if (i % kFramesPerTick == 0)
                    meters[index]->tick();
            }
}

// The slowest callback of four seconds at 192 kHz, with one meter or with the four of METERTYPE. Of ten
// passes the fastest counts, callback by callback.
void slowestCallback (benchmark::State& state)
{
    constexpr int rate = 192'000, framesPerCallback = 64, passes = 10;
    const auto pool = CoreRef<CorePool>::make();
    std::vector<std::unique_ptr<EvfModulator>> meters;
    for (int count = 0; count < state.range (1); ++count)
        meters.emplace_back (std::make_unique<EvfModulator> (pool))
            ->configure ({ .detectorType = int (state.range (0)) }, rate);

    const auto samples = noise (4 * rate, 1);
    for (auto _ : state)
    {
        // One entry for each of the 768000 / 64 = 12000 callbacks. They start at a whole second,
        // far above a real callback, so the first pass replaces them.
        std::vector<double> seconds (samples.size() / framesPerCallback, 1);
        for (int pass = 0; pass < passes; ++pass)
            for (auto callback = samples.begin(); auto& fastest : seconds)
            {
                const auto start = std::chrono::steady_clock::now();
                for (auto& meter : meters)
                {
                    for (int frame = 0; frame < framesPerCallback; ++frame)
                        meter->pushSample (callback[frame]);
                    meter->tick();
                }
                const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - start;
                fastest = std::min (fastest, taken.count());
                callback += framesPerCallback;
            }
        // The fastest pass is taken for each callback first, and the slowest callback after that.
        // An interruption in one pass drops out, while a peak that comes back at the same place
        // stays.
        state.SetIterationTime (std::ranges::max (seconds));
    }
}

void nodeTick (benchmark::State& state)
{
    const NodeRig rig;
    const auto node = rig.root ({ noise (kRate, 1), noise (kRate, 2) }, { .source = "MIX1" });
    node->buildFadeOut (kRate / 10);
    // Building the fade-out and settling are done beforehand, so the loop does not time them.
    settled (*node);

    for (double position = 0.5; auto _ : state)
    {
        // The sign flips each time, from -0.5 to 0.5 and back, so the position differs at every
        // step. With Arg 0 it is never moved.
        if (state.range (0) != 0)
            rig.move (position = -position);
        step (*node);
    }
}

void copyPair (benchmark::State& state)
{
    const auto from = noise (2 * kRate, 1);
    auto to = from;
    for (auto _ : state)
    {
        // Two channels of a second in doubles, 705600 bytes: as many samples as the two kernels
        // given to the node.
        std::memcpy (to.data(), from.data(), from.size() * sizeof (double));
        benchmark::DoNotOptimize (to.data());
    }
}

void passesOfASecond (benchmark::internal::Benchmark* benchmark)
{
    benchmark->Unit (benchmark::kMicrosecond)->Iterations (1)->Repetitions (10);
}

BENCHMARK (clipper)->Args ({ 64, 1 })->Args ({ 64, 8 })->Args ({ 1, 1 })->Apply (passesOfASecond);
BENCHMARK (firClipper)->Arg (2)->Arg (1)->Apply (passesOfASecond);
BENCHMARK (firClipperInSingleFrames)->Apply (passesOfASecond);
BENCHMARK (emptyOversampler)->Apply (passesOfASecond);
BENCHMARK (fourDotProducts)->Apply (passesOfASecond);
BENCHMARK (sixMeters)->Apply (passesOfASecond);
BENCHMARK (slowestCallback)
    ->ArgsProduct ({ { 48, 49, 53, 55, 57 }, { 1, 4 } })
    ->UseManualTime()
    ->Iterations (1);
BENCHMARK (nodeTick)->Arg (1)->Arg (0)->Iterations (100)->Repetitions (10);
BENCHMARK (copyPair)->Iterations (100)->Repetitions (10);

bench::Goal::Figure percentOfACore (const char* benchmark)
{
    // This holds for benchmarks whose pass covers a second of sound: 0.6 ms is then 0.06 % of a
    // core.
    return [=] (auto& run) { return 100 * run.seconds (benchmark); };
}

bench::Goal::Figure ratio (const char* benchmark, const char* yardstick)
{
    return [=] (auto& run) { return run.seconds (benchmark) / run.seconds (yardstick); };
}

constexpr auto atMost = bench::Bound::atMost;

const bench::Goal goals[] {
    { "stereo clipper stage", atMost, 0.06, "% of a core", percentOfACore ("clipper/64/1") },
    { "the same at factor 8", atMost, 2.2, "x the empty oversampler",
      ratio ("clipper/64/8", "emptyOversampler") },
    { "FIR clipper, factor 8, 512 taps", atMost, 0.7, "x four dot products",
      ratio ("firClipper/2", "fourDotProducts") },
    { "the same with one side silent", atMost, 0.45, "x four dot products",
      ratio ("firClipper/1", "fourDotProducts") },
    { "FIR clipper in single frames, factor 16", atMost, 2, "x four dot products",
      ratio ("firClipperInSingleFrames", "fourDotProducts") },
    { "six RMS meters", atMost, 0.22, "% of a core", percentOfACore ("sixMeters") },
    { "slowest callback of four loudness meters, 192 kHz", atMost, 20, "us",
      [] (auto& run) { return 1e6 * run.seconds ("slowestCallback/55/4"); } },
    { "a moving node of one second", atMost, 12, "x a copy", ratio ("nodeTick/1", "copyPair") },
    { "the same at rest", atMost, 0.02, "x a copy", ratio ("nodeTick/0", "copyPair") },
};
} // namespace
