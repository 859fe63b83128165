// The cost of whole blocks, and the memory of an instance.
#include "bench/support/goal.h"
#include "tests/plugin/support/processor_fixture.h"

#include <malloc.h>

namespace orvanthelium
{
namespace
{
constexpr double kSampleRate = 48000;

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

// The feeds are drained as an open editor would drain them, and that is counted in.
template <typename Sample>
void measureBlocks (benchmark::State& state, test::ProcessorFixture& host)
{
    const int blockSize = int (state.range (0));
    host.prepare ({ .sampleRate = kSampleRate, .blockSize = blockSize, .offline = true });

    const auto music = test::noise<Sample> (1 << 15);
    juce::AudioBuffer<Sample> block (2, blockSize);
    juce::AudioBuffer<float> analysed;
    int position = 0;

    for (auto _ : state)
    {
        for (const int channel : { 0, 1 })
            block.copyFrom (channel, 0, music, channel, position, blockSize);
        position = (position + blockSize) % music.getNumSamples();

        host.process (block);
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

template <typename Sample>
void busyBlock (benchmark::State& state)
{
    test::ProcessorFixture host;
    putEverythingToWork (host);
    measureBlocks<Sample> (state, host);
}

double heapMegabytes()
{
    const auto heap = mallinfo2();
    return double (heap.uordblks + heap.hblkhd) / 1e6;
}

void instance (benchmark::State& state)
{
    const test::ProductFolder folder;
    for (auto _ : state)
    {
        const auto before = heapMegabytes();
        const auto processor = std::make_unique<OrvantheliumAudioProcessor> (folder.surroundings());
        processor->prepareToPlay (double (state.range (0)), 512);
        state.counters["MB"] = heapMegabytes() - before;
    }
}

void atBothSizes (benchmark::internal::Benchmark* blocks)
{
    blocks->Arg (64)->Arg (512)->MinTime (0.1)->Repetitions (3);
}

BENCHMARK (defaultBlock<float>)->Apply (atBothSizes);
BENCHMARK (defaultBlock<double>)->Apply (atBothSizes);
BENCHMARK (busyBlock<float>)->Apply (atBothSizes);
BENCHMARK (busyBlock<double>)->Apply (atBothSizes);
BENCHMARK (instance)->Arg (48000)->Arg (192000)->Iterations (1);

bench::Goal shareOfACore (const std::string& title, const std::string& name, int blockSize, double limit)
{
    const auto size = std::to_string (blockSize);
    return { title + ", blocks of " + size, bench::Bound::atMost, limit, "% of a core",
             [=] (const auto& run)
             { return 100 * run.seconds (name + "/" + size) * kSampleRate / blockSize; } };
}

const bench::Goal goals[] {
    shareOfACore ("Three neutral bands, float", "defaultBlock<float>", 512, 0.5),
    shareOfACore ("Three neutral bands, double", "defaultBlock<double>", 512, 0.5),
    shareOfACore ("Four bands at work, float", "busyBlock<float>", 512, 1.5),
    shareOfACore ("Four bands at work, double", "busyBlock<double>", 512, 1.5),
    shareOfACore ("Four bands at work, float", "busyBlock<float>", 64, 1.5),
    shareOfACore ("Four bands at work, double", "busyBlock<double>", 64, 1.5),
    { "Memory of an instance at 192 kHz", bench::Bound::atMost, 4, "MB",
      [] (const auto& run) { return run.counter ("instance/192000", "MB"); } },
};
} // namespace
} // namespace orvanthelium
