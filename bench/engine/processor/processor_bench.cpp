// What a processor with the shipped settings adds to the work of its meters, its player and its EXTERNAL
// stage.
#include "bench/support/goal.h"
#include "engine/processor/audio/float_mode.h"
#include "engine/program/all_stages.h"
#include "tests/bridges/signals.h"
#include "tests/engine/processor/processor_fixture.h"

namespace
{
using namespace vorlan;
using test::tag;

// Each case is timed twice: once through the processor's own process call, and once by driving the
// meters, player and stage of an identically prepared rig by hand. Both read the same seeded
// noise, 8192 frames a pass, so their difference is the processor's own share. Comparison
// registers the two benchmarks during static initialisation, with the goals that join their
// results by name. Construction and boot are timed separately.
constexpr int kRate = 44100, kFrames = 8192, kSubBlock = 128, kTickPeriod = 256;

struct Case
{
    std::string name;
    bool hasKernel, hasRingsAndMeters;
    std::string stage = {};
};

// Filter.wav has to match the file that prepare writes into Kernels. The factor lands in CONST2,
// as text.
std::string preamp (const std::string& algorithm, const std::string& factor)
{
    return tag ("EXTERNAL1", tag ("FUN", algorithm) + tag ("FILENAME1", "Filter.wav")
                                 + tag ("CONSTSTRING1", "tanhmys") + tag ("CONST1", "1")
                                 + tag ("CONST2", factor) + tag ("CONST3", "-6") + tag ("CONST4", "1000")
                                 + tag ("CONST7", "2"));
}

void prepare (test::ProcessorRig& rig, const Case& c)
{
    rig.useShippedKeys();
    if (c.hasRingsAndMeters)
    {
        rig.keys["ZEROLATENCY"] = "0";
        rig.keys["METERTYPE"] = "2";
    }

    auto filter = test::noise (512, 3);
    for (auto& tap : filter)
        tap /= 64;
    rig.folder.write ("Kernels/Filter.wav", test::kernelFile (filter));
    if (c.hasKernel)
        rig.addKernelProgram ("Unit", { 1 }, true, c.stage);

    // Boot comes last, once keys, kernel file and program are in place. Settling here keeps that
    // work out of the timed loops.
    rig.boot();
    rig.settle();
}

template <typename Sample>
std::vector<Sample> quietNoise (unsigned seed)
{
    std::vector<Sample> samples;
    for (const auto sample : test::noise (kFrames, seed))
        samples.push_back (Sample (sample / 4));
    return samples;
}

void whole (benchmark::State& state, const Case& c)
{
    test::ProcessorRig rig;
    prepare (rig, c);

    const auto frames = int (state.range (0));
    const auto left = quietNoise<float> (1), right = quietNoise<float> (2);
    std::vector<float> results (2 * std::size_t (frames));
    void* const outputs[] = { results.data(), results.data() + frames };

    for (auto _ : state)
        for (int done = 0; done < kFrames; done += frames)
        {
            // Arg 512 makes 16 calls a pass and 32 makes 256. A length that does not divide 8192
            // would read past the end of the noise in the last call.
            const void* const inputs[] = { left.data() + done, right.data() + done };
            rig.processor->process ({ .inputs = inputs, .outputs = outputs, .frames = frames });
        }
}

// The same processor's meters, player and stage, called directly and in the same lengths.
void partsAlone (benchmark::State& state, const Case& c)
{
    test::ProcessorRig rig;
    prepare (rig, c);
    auto& parts = rig.parts();
    auto& stage = *parts.program.externalRef (0);

    // With rings and a kernel the parts run in blocks of 128 whatever the argument, so Arg 32
    // gives 64 rounds a pass here. In the other cases 512 is cut to 128 and 32 stays 32. No block
    // is longer than the results buffer.
    const auto frames =
        c.hasRingsAndMeters && c.hasKernel ? kSubBlock : std::min (int (state.range (0)), kSubBlock);
    const auto left = quietNoise<double> (1), right = quietNoise<double> (2);
    StereoBuffer results (rig.arguments.pool, kSubBlock);
    const auto output = results.pair();
    const ProcessingFloatMode mode;

    for (auto _ : state)
        for (int done = 0; done < kFrames; done += frames)
        {
            const InputPair input { left.data() + done, right.data() + done };
            // Every second block of 128, or every eighth of 32, so there are 32 ticks a pass
            // either way.
            if (done % kTickPeriod == 0)
                parts.meters.tick();
            if (c.hasKernel)
                parts.units[0].player->processBlock ({ .input = input, .output = output, .count = frames });

            parts.meters.feedWet (input, frames);
            stage.process (output, frames);
            parts.meters.feed (input, input, frames);
        }
}

void constructAndBoot (benchmark::State& state)
{
    test::ProcessorRig rig;
    prepare (rig, { "", true, false, preamp ("basicclipperfir", "8") });
    for (auto _ : state)
        rig.reconstruct().boot (true);
}

BENCHMARK (constructAndBoot)->UseRealTime()->Unit (benchmark::kMillisecond)->Iterations (1)->Repetitions (10);

const bench::Goal starting ("construction and boot from loose files", bench::Bound::atMost, 50, "ms",
                            [] (auto& run) { return 1000 * run.seconds ("constructAndBoot"); });

// Registers both benchmarks of a case, and its goals.
struct Comparison
{
    Comparison (const Case& c)
    {
        // The names become whole/preampX8/512 and the like, which the goals below look up. The
        // case is copied into the benchmark, as the temporary Case is gone by the time it runs.
        for (const auto& [name, body] : { std::pair { "whole/", &whole }, { "parts/", &partsAlone } })
            benchmark::RegisterBenchmark ((name + c.name).c_str(), body, c)
                ->Arg (512)
                ->Arg (32)
                ->Iterations (10)
                ->Repetitions (20);

        for (const auto& [frames, limit] : { std::pair { "512", 0.05 }, { "32", 0.1 } })
            goals.emplace_back (c.name + " in blocks of " + frames + ", beyond 1.1 times its parts",
                                bench::Bound::atMost, limit, "% of a core",
                                [name = c.name + "/" + frames] (auto& run)
                                {
                                    // A pass is 8192 / 44100 = 0.186 s of sound. With 1.2 ms for
                                    // the whole and 1 ms for the parts, 0.1 ms is left over, or
                                    // 0.054 % of a core: too much for 512 frames, within the limit
                                    // for 32. A negative result meets the goal too.
                                    const auto seconds =
                                        run.seconds ("whole/" + name) - 1.1 * run.seconds ("parts/" + name);
                                    return 100 * seconds * kRate / kFrames;
                                });
    }

    std::vector<bench::Goal> goals;
};

const Comparison comparisons[] = {
    Case { "gainPad", false, false },
    Case { "kernel", true, false },
    Case { "gainPadWithRingsAndMeters", false, true },
    Case { "kernelWithRingsAndMeters", true, true },
    Case { "preampX1", true, false, preamp ("basicclipper", "1") },
    Case { "preampX8", true, false, preamp ("basicclipperfir", "8") },
};
} // namespace
