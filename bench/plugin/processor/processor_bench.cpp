// The cost of whole blocks, and the memory of an instance.
#include "bench/plugin/processor/lv2_peer.h"
#include "bench/support/goal.h"
#include "tests/plugin/support/processor_fixture.h"

#include <malloc.h>
#include <thread>

namespace orvanthelium
{
namespace
{
// Measures whole blocks through the processor in several states, two LV2 plug-ins on the same kind
// of input, and the time and memory that instances need. Most benchmarks set up a host and leave
// the loop to `measureBlocks` or `measurePeer`. The goals at the end turn seconds per block into
// shares of a core, ratios or differences. They find their benchmarks by name, so a renamed
// benchmark or a changed argument needs the same change there, or its goal counts as not measured.
constexpr double kSampleRate = 48000;

// Leaves the preamps alone, so that a benchmark can add one and show its cost separately. Each
// value goes to every control of its family.
void putEverythingToWork (test::ProcessorFixture& host)
{
    host.setBandCount (4);
    for (const auto& [controls, value] : { std::pair { family::width, 140.0f },
                                           { family::spread, 12.0f },
                                           { family::depth, 40.0f },
                                           { family::limit, 1.0f } })
        for (const auto control : controls)
            host.set (parameterId (control), value);
}

enum class Window
{
    closed,
    open // its meters and feeds are at work, and drained as an editor would drain them
};

// The callers change parameters before they come here, so the preparation already sees the
// settings that are measured. The block size is the benchmark's first argument.
template <typename Sample>
void measureBlocks (benchmark::State& state, test::ProcessorFixture& host, Window window = Window::closed)
{
    const int blockSize = int (state.range (0));
    host.processor.isWatched = window == Window::open;
    host.prepare ({ .sampleRate = kSampleRate, .blockSize = blockSize, .offline = true });

    // These are 32768 samples, 512 blocks of 64 or 64 blocks of 512. The block size has to divide
    // this length, or the last copy before the wrap would run past the end.
    const auto music = test::noise<Sample> (1 << 15);
    juce::AudioBuffer<Sample> block (2, blockSize);
    juce::AudioBuffer<float> analysed;
    int position = 0;

    for (auto _ : state)
    {
        // Every pass starts from the music, not from what the last pass left in the block.
        for (const int channel : { 0, 1 })
            block.copyFrom (channel, 0, music, channel, position, blockSize);
        position = (position + blockSize) % music.getNumSamples();

        host.process (block);
        // The feeds are pulled with the window closed as well, so that both cases run the same
        // loop and differ only in `isWatched`.
        host.processor.midFeed.pullBlock (analysed);
        host.processor.sideFeed.pullBlock (analysed);
    }
}

template <typename Sample>
void defaultBlock (benchmark::State& state)
{
    test::ProcessorFixture host;
    measureBlocks<Sample> (state, host);
}

template <typename Sample, Window window = Window::closed>
void busyBlock (benchmark::State& state)
{
    test::ProcessorFixture host;
    putEverythingToWork (host);
    measureBlocks<Sample> (state, host, window);
}

template <Window window>
void busyBlockWithPreamp (benchmark::State& state)
{
    test::ProcessorFixture host;
    putEverythingToWork (host);
    host.set ("PreAmpHQ_On", 1);
    measureBlocks<float> (state, host, window);
}

// Steps through noise just as `measureBlocks` does, so that copying weighs on both sides of a
// ratio. The block size must not exceed `Lv2Peer::kLongestBlock`, the length of the input buffers.
void measurePeer (benchmark::State& state, bench::Lv2Peer& peer)
{
    const int blockSize = int (state.range (0));
    const auto music = test::noise (1 << 15);
    int position = 0;

    for (auto _ : state)
    {
        for (const int channel : { 0, 1 })
            std::copy_n (music.getReadPointer (channel, position), blockSize, peer.input (channel));
        position = (position + blockSize) % music.getNumSamples();
        peer.process (blockSize);
    }
}

// What users would pick instead: a bare crossover, and a multiband widener with saturation.
void peerCrossover (benchmark::State& state)
{
    bench::Lv2Peer peer ("http://lsp-plug.in/plugins/lv2/crossover_ms", kSampleRate);
    measurePeer (state, peer);
}

void peerWidener (benchmark::State& state)
{
    // The four named controls replace their defaults; all others keep them.
    bench::Lv2Peer peer ("http://calf.sourceforge.net/plugins/MultibandEnhancer", kSampleRate,
                         { { "base0", 0.3f }, { "base1", 0.3f }, { "base2", 0.3f }, { "base3", 0.3f } });
    measurePeer (state, peer);
}

// The index is a benchmark argument: 0 leaves both preamps as they are, 1 and 2 switch one on.
constexpr const char* kPreampSwitches[] { nullptr, "PreAmp_On", "PreAmpHQ_On" };

void choosePreamp (test::ProcessorFixture& host, std::int64_t preamp)
{
    if (const auto* id = kPreampSwitches[preamp])
        host.set (id, 1);
}

// The first argument is the block size, which `measureBlocks` reads, and the second picks the
// preamp. The runs with 0 are the baseline that `addedByPreamp` subtracts.
void preampBlock (benchmark::State& state)
{
    test::ProcessorFixture host;
    host.setBandCount (1);
    choosePreamp (host, state.range (1));
    measureBlocks<float> (state, host);
}

template <typename Action>
double millisecondsOf (Action action)
{
    const auto start = juce::Time::getMillisecondCounterHiRes();
    action();
    return juce::Time::getMillisecondCounterHiRes() - start;
}

// A new host in each iteration makes the first call a real first preparation; the second call
// finds the same host already prepared.
void preparation (benchmark::State& state)
{
    for (auto _ : state)
    {
        test::ProcessorFixture host;
        choosePreamp (host, state.range (0));
        state.counters["first"] = millisecondsOf ([&] { host.prepare(); });
        state.counters["later"] = millisecondsOf ([&] { host.prepare(); });
    }
}

// Times a switch between the two preamps in real time. Both saturate a constant side to the same value, and
// between their programs the engine passes the side dry.
void preampSwitch (benchmark::State& state)
{
    constexpr int blockSize = 96;
    // 96 samples at 48 kHz are 2 ms, which is also the finest step in which the switch can be
    // timed.
    const std::chrono::duration<double> period (blockSize / kSampleRate);

    for (auto _ : state)
    {
        test::ProcessorFixture host;
        host.setBandCount (1);
        host.set ("True_Phase", 1);
        host.set ("PreAmpHQ_On", 1);
        host.prepare ({ .blockSize = blockSize });

        // Adding zero periods gives the time point a floating-point duration. A plain one from the
        // clock counts whole ticks and wouldn't accept `+= period`.
        auto due = std::chrono::steady_clock::now() + 0 * period;
        // Plays blocks until the last left sample of one satisfies the condition. Left 0.5 and
        // right -0.5 are pure side. The due times build on each other and not on the time of
        // waking, so one late block doesn't delay all that follow.
        const auto playUntil = [&] (auto isThere)
        {
            while (
                ! isThere (host.render (test::constant (blockSize, 0.5, -0.5)).getSample (0, blockSize - 1)))
                std::this_thread::sleep_until (due += period);
        };
        // The dry side stays at 0.5, about 0.015 away, so the narrow tolerance tells the two
        // states apart clearly.
        const auto saturated = [] (float side) { return std::abs (side - 0.485003f) < 1e-6f; };

        // The first preamp has to be fully in before the clock starts, or its own start would be
        // measured too.
        playUntil (saturated);
        host.set ("PreAmpHQ_On", 0);
        host.set ("PreAmp_On", 1);
        state.counters["ms"] = millisecondsOf (
            [&]
            {
                // The old program still sounds right after the switch and gives the same value.
                // Without waiting for it to go first, the next line would be satisfied at once and
                // the time would be near zero.
                playUntil (std::not_fn (saturated));
                playUntil (saturated);
            });
    }
}

// The cost of one instance's block while many instances play in turn, and of each one's preparation.
void manyInstances (benchmark::State& state)
{
    const auto count = double (state.range (0));
    std::vector<test::ProcessorFixture> hosts (std::size_t (state.range (0)));
    // The time for all hosts divided by their number, so that the figures for 1 and 32 instances
    // can be compared.
    state.counters["preparation"] = millisecondsOf (
                                        [&]
                                        {
                                            for (auto& host : hosts)
                                            {
                                                host.set ("PreAmpHQ_On", 1);
                                                host.prepare();
                                            }
                                        })
                                    / count;

    const auto music = test::noise (512);
    auto block = music;
    // The hosts take turns. With 32 of them and 2048 iterations each plays 64 blocks, and 31
    // others run in between, which can push its data out of the processor's caches.
    for (std::size_t next = 0; auto _ : state)
    {
        // `true` lets the block keep its memory, so no allocation is timed.
        block.makeCopyOf (music, true);
        hosts[next++ % hosts.size()].process (block);
    }
}

// glibc counts large allocations that it maps separately in `hblkhd`; without them, big buffers
// would be missing from the sum. A megabyte is 1,000,000 bytes here.
double heapMegabytes()
{
    const auto heap = mallinfo2();
    return double (heap.uordblks + heap.hblkhd) / 1e6;
}

void instance (benchmark::State& state)
{
    // Created before the first reading, so that it doesn't count as the instance's memory.
    const test::ProductFolder folder;
    for (auto _ : state)
    {
        const auto before = heapMegabytes();
        const auto processor = std::make_unique<OrvantheliumAudioProcessor> (folder.surroundings());
        processor->prepareToPlay (double (state.range (0)), 512);
        // Read while the processor is still alive, so the difference holds what its construction
        // and preparation have kept.
        state.counters["MB"] = heapMegabytes() - before;
    }
}

// Many short repetitions suit the way results are kept: only the lowest counts, so one undisturbed
// repetition out of eight is enough.
void atBothSizes (benchmark::internal::Benchmark* blocks)
{
    blocks->Arg (64)->Arg (512)->MinTime (0.05)->Repetitions (8);
}

BENCHMARK (defaultBlock<float>)->Apply (atBothSizes);
BENCHMARK (defaultBlock<double>)->Apply (atBothSizes);
BENCHMARK (busyBlock<float>)->Apply (atBothSizes);
BENCHMARK (busyBlock<double>)->Apply (atBothSizes);
// The goals look up this name. Without it, the benchmark would go by the template expression in
// the macro.
BENCHMARK (busyBlock<float, Window::open>)->Apply (atBothSizes)->Name ("watchedBlock");
BENCHMARK (busyBlockWithPreamp<Window::closed>)->Apply (atBothSizes)->Name ("busyBlockWithPreamp");
BENCHMARK (busyBlockWithPreamp<Window::open>)->Apply (atBothSizes)->Name ("watchedBlockWithPreamp");
BENCHMARK (peerCrossover)->Apply (atBothSizes);
BENCHMARK (peerWidener)->Apply (atBothSizes);
// Every block size meets every preamp, which gives six benchmarks from "preampBlock/32/0" to
// "preampBlock/512/2".
BENCHMARK (preampBlock)->ArgsProduct ({ { 32, 512 }, { 0, 1, 2 } })->MinTime (0.1)->Repetitions (3);
BENCHMARK (preparation)->Arg (0)->Arg (2)->Iterations (1)->Repetitions (3);
BENCHMARK (preampSwitch)->Iterations (1)->Repetitions (3);
BENCHMARK (manyInstances)->Arg (1)->Arg (32)->Iterations (2048)->Repetitions (2);
BENCHMARK (instance)->Arg (48000)->Arg (192000)->Iterations (1);

// Seconds per block times blocks per second. At 512 samples there are 93.75 blocks per second, so
// a block of 160 µs comes to 1.5 %.
bench::Goal shareOfACore (const std::string& title, const std::string& name, int blockSize, double limit)
{
    const auto size = std::to_string (blockSize);
    return { title + ", blocks of " + size, bench::Bound::atMost, limit, "% of a core",
             [=] (const auto& run)
             { return 100 * run.seconds (name + "/" + size) * kSampleRate / blockSize; } };
}

// Below 1, ours is cheaper: with a limit of 0.45 and a peer that takes 100 µs, ours may take 45
// µs. The peer's benchmark name also serves as the unit.
bench::Goal besidePeer (const std::string& title, const std::string& ours, const std::string& peer,
                        int blockSize, double limit)
{
    const auto size = "/" + std::to_string (blockSize);
    return { title + ", blocks of " + std::to_string (blockSize), bench::Bound::atMost, limit, "x " + peer,
             [=] (const auto& run) { return run.seconds (ours + size) / run.seconds (peer + size); } };
}

// The difference from the run without a preamp, as a share of a core. At 32 samples there are 1500
// blocks per second, so 3 µs more per block are 0.45 %.
bench::Goal addedByPreamp (const std::string& title, int preamp, int blockSize, double limit)
{
    const auto name = "preampBlock/" + std::to_string (blockSize) + "/";
    return { title + " adds, in blocks of " + std::to_string (blockSize), bench::Bound::atMost, limit,
             "% of a core",
             [=] (const auto& run)
             {
                 const auto added = run.seconds (name + std::to_string (preamp)) - run.seconds (name + "0");
                 return 100 * added * kSampleRate / blockSize;
             } };
}

// For figures that a benchmark stores as a counter itself. The name includes the arguments, if it
// has any.
bench::Goal duration (const std::string& title, const std::string& name, const std::string& counter,
                      double limit)
{
    return { title, bench::Bound::atMost, limit, "ms",
             [=] (const auto& run) { return run.counter (name, counter); } };
}

// Building each element also registers it, so nothing needs to read the array. Small blocks of 32
// are allowed 1.3 times the share of large ones, which makes 0.52 % and 1.95 %.
const bench::Goal goals[] {
    besidePeer ("Four bands at work", "busyBlock<float>", "peerCrossover", 512, 0.45),
    besidePeer ("Four bands at work", "busyBlock<float>", "peerCrossover", 64, 0.45),
    besidePeer ("The same with the high-quality preamp", "busyBlockWithPreamp", "peerWidener", 512, 0.45),
    besidePeer ("Four bands at work, window open", "watchedBlock", "peerCrossover", 512, 0.6),
    besidePeer ("Four bands at work, window open", "watchedBlock", "peerCrossover", 64, 0.6),
    besidePeer ("The same with the high-quality preamp", "watchedBlockWithPreamp", "peerWidener", 512, 0.6),
    addedByPreamp ("The preamp", 1, 512, 0.4),
    addedByPreamp ("The preamp", 1, 32, 0.4 * 1.3),
    addedByPreamp ("The high-quality preamp", 2, 512, 1.5),
    addedByPreamp ("The high-quality preamp", 2, 32, 1.5 * 1.3),
    duration ("The first preparation", "preparation/0", "first", 150),
    duration ("The first preparation with the high-quality preamp", "preparation/2", "first", 200),
    duration ("A later preparation with the high-quality preamp", "preparation/2", "later", 50),
    duration ("From a switch until its program is fully in", "preampSwitch", "ms", 150),
    { "Preparing one of 32 instances", bench::Bound::atMost, 1.5, "x one alone",
      [] (const auto& run)
      {
          // Both counters are already per instance, so 1.5 means that each of 32 may take half as
          // long again as one alone.
          return run.counter ("manyInstances/32", "preparation")
                 / run.counter ("manyInstances/1", "preparation");
      } },
    { "A block of one of 32 instances", bench::Bound::atMost, 1.25, "x one alone",
      [] (const auto& run) { return run.seconds ("manyInstances/32") / run.seconds ("manyInstances/1"); } },
    shareOfACore ("Three neutral bands, float", "defaultBlock<float>", 512, 0.5),
    shareOfACore ("Three neutral bands, double", "defaultBlock<double>", 512, 0.5),
    shareOfACore ("Four bands at work, float", "busyBlock<float>", 512, 1.5),
    shareOfACore ("Four bands at work, double", "busyBlock<double>", 512, 1.5),
    shareOfACore ("Four bands at work, float", "busyBlock<float>", 64, 1.5),
    shareOfACore ("Four bands at work, double", "busyBlock<double>", 64, 1.5),
    { "Memory of an instance at 192 kHz, with its engine", bench::Bound::atMost, 4, "MB",
      [] (const auto& run) { return run.counter ("instance/192000", "MB"); } },
};
} // namespace
} // namespace orvanthelium
