// What an engine with the shipped content costs beyond its processor: per block, at rest, and at its end.
#include "bench/support/goal.h"
#include "engine/processor/typed_processor.h"
#include "tests/engine/instance/shipped/shipped_content.h"
#include "tools/engine/running_engine.h"

#include <malloc.h>

#include <ctime>

namespace
{
using namespace vorlan;

// The settling blocks, 32768 frames in all, run before the timing starts.
constexpr int kFrames = 32, kSettlingBlocks = 1024;

// Runs the same input through either processing call, so that the two benchmarks differ only in
// the call.
template <typename Process>
void runBlocks (benchmark::State& state, Process process)
{
    std::array<float, kFrames> side {}, silent {};
    float* channels[] { side.data(), silent.data(), nullptr, nullptr };
    const auto block = [&]
    {
        // Processing is in place and overwrites the channel. Without the refill, each block would
        // be fed the output of the one before.
        side.fill (0.25f);
        process (channels);
        benchmark::DoNotOptimize (side);
    };

    for (int i = 0; i < kSettlingBlocks; ++i)
        block();
    for (auto _ : state)
        block();
}

void bareProcessor (benchmark::State& state)
{
    CorePrct processor ({ .pool = CoreRef<CorePool>::make(),
                          .moduleFolder = test::kShippedFolder,
                          .configFileName = "ORVANTHELIUM.XML" });
    processor.boot (true);
    // The name proves that the content was loaded. After an error the timed loop makes no
    // iterations, though the settling blocks still run.
    if (processor.getbs (TextId::programName) != "Pre Off")
        state.SkipWithError ("the processor has not booted");

    runBlocks (state,
               [&] (float** channels)
               {
                   // The same pointers serve as inputs and outputs, which matches the in-place
                   // call of the effect object.
                   void* const pointers[] { channels[0], channels[1] };
                   processor.process ({ .inputs = pointers, .outputs = pointers, .frames = kFrames });
               });
}

void effectObject (benchmark::State& state)
{
    RunningEngine engine (test::kShippedFolder);
    runBlocks (state,
               [&] (float** channels) { engine.effect().processReplacing (channels, channels, kFrames); });
}

// In mid-load the engine is waiting for a fade that the audio, having stopped, never finishes.
void destruction (benchmark::State& state, bool inMidLoad)
{
    for (auto _ : state)
    {
        // Creating, settling and loading happen in every iteration but stay out of the result,
        // because only the time set by hand counts.
        auto engine = std::make_unique<RunningEngine> (test::kShippedFolder);
        engine->settle();
        // The load is requested only after the engine has settled, so it is the only one under way
        // when the engine is destroyed.
        if (inMidLoad)
            engine->controller().loadProgram ("Pre X8", 1);
        platform::sleepMilliseconds (8);

        const auto start = platform::performanceCounter();
        engine.reset();
        // The tick difference is divided by the tick rate, since the iteration time is given in
        // seconds.
        state.SetIterationTime (double (platform::performanceCounter() - start)
                                / platform::kPerformanceTicksPerSecond);
    }
}

double heapBytes()
{
    const auto heap = mallinfo2();
    return double (heap.uordblks + heap.hblkhd);
}

// Linux lists each thread of the process as one entry of this folder.
double threadCount()
{
    return double (std::distance (std::filesystem::directory_iterator ("/proc/self/task"), {}));
}

// Long enough for a whole round of the controller's ticks. All figures are for one engine.
void idle (benchmark::State& state)
{
    // The cost of one engine at rest is too small to measure well, so 32 rest together and the
    // sums are divided.
    constexpr int kEngines = 32, kSeconds = 4;
    for (auto _ : state)
    {
        // Taken before the first engine exists, so the memory and threads that the process already
        // has are left out.
        const auto heapBefore = heapBytes(), threadsBefore = threadCount();
        std::vector<std::unique_ptr<RunningEngine>> engines;
        for (int i = 0; i < kEngines; ++i)
        {
            engines.push_back (std::make_unique<RunningEngine> (test::kShippedFolder));
            engines.back()->load ("Pre X8");
        }

        // This clock counts the processor time of all threads and not the time that passes, so the
        // sleep itself adds nothing.
        const auto start = std::clock();
        platform::sleepMilliseconds (kSeconds * 1000);
        // For example, 0.064 s of processor time over 4 s and 32 engines gives 0.05 percent, which
        // is just the limit.
        state.counters["percent"] =
            100.0 * double (std::clock() - start) / CLOCKS_PER_SEC / kSeconds / kEngines;
        state.counters["megabytes"] = (heapBytes() - heapBefore) / 1e6 / kEngines;
        // A thread that all engines shared would add only 1/32 here.
        state.counters["threads"] = (threadCount() - threadsBefore) / kEngines;
    }
}

BENCHMARK (bareProcessor);
BENCHMARK (effectObject);
// The second argument becomes part of the name, so the goals find "destruction/idle" and
// "destruction/inMidLoad" apart from the benchmark "idle".
BENCHMARK_CAPTURE (destruction, idle, false)->UseManualTime()->Iterations (10);
BENCHMARK_CAPTURE (destruction, inMidLoad, true)->UseManualTime()->Iterations (5);
BENCHMARK (idle)->Iterations (1);

using bench::Bound;

// The returned function keeps only the pointer, so the name must outlive it, as a string literal
// does.
bench::Goal::Figure milliseconds (const char* name)
{
    return [=] (const bench::Measurements& run) { return 1000 * run.seconds (name); };
}

bench::Goal::Figure whileIdle (const char* counter)
{
    return [=] (const bench::Measurements& run) { return run.counter ("idle", counter); };
}

// The first goal is a ratio of two benchmarks with equal blocks; the others are absolute limits.
const bench::Goal goals[] = {
    { "Effect object, core and rack, blocks of 32", Bound::atMost, 1.5, "x the bare processor",
      [] (auto& run) { return run.seconds ("effectObject") / run.seconds ("bareProcessor"); } },
    { "Destroying an idle engine", Bound::atMost, 20, "ms", milliseconds ("destruction/idle") },
    { "Destroying an engine in mid-load", Bound::atMost, 150, "ms", milliseconds ("destruction/inMidLoad") },
    { "An idle engine", Bound::atMost, 0.05, "% of a core", whileIdle ("percent") },
    { "An idle engine", Bound::atMost, 3, "MB", whileIdle ("megabytes") },
    { "An idle engine", Bound::atMost, 3, "threads, and the bridge's one", whileIdle ("threads") },
};
} // namespace
