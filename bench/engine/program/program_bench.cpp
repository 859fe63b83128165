// What a program with a second of stereo kernel costs at rest, and to load.
#include "bench/support/goal.h"
#include "engine/convolution/audio_files/wave_image.h"
#include "engine/convolution/audio_files/wave_reader.h"
#include "tests/engine/program/program_rig.h"

namespace
{
using namespace vorlan;
using namespace test;

// Programs are built in memory with kernel files of noise, then ticked, opened or loaded. Ticks
// are compared between kernels of 64 frames and of a second, so that a cost growing with length
// shows; loading a program of 100 files is set against merely opening as many. Set-up happens
// before each timed loop, and the goals find their benchmarks by name.
constexpr int kRate = 44100, kFileCount = 100;

// In single precision, as captured kernels come.
std::vector<std::string> addFiles (const ProgramRig& rig, int count, int frames)
{
    std::vector<std::string> names;
    for (int index = 0; index < count; ++index)
    {
        WaveImage image (rig.pool, 2, kRate, frames);
        // Seeds 2n and 2n + 1 give file 0 the noises 0 and 1 and file 1 the noises 2 and 3, so no
        // two channels share a seed.
        image.writeFrames (frames, noise (frames, 2 * index).data(), noise (frames, 2 * index + 1).data());
        rig.files->setItemData (names.emplace_back (std::to_string (index) + ".wav"),
                                std::string (image.header()).append (image.data()));
    }
    return names;
}

// The header goes before the element, and the common text inside it, after SOURCE=MIX1.
void loadTwoInputs (ProgramRig& rig, int frames, const std::string& header, const std::string& common)
{
    rig.load ("MIX1=0 " + header + " "
              + leafElement ("H1", "SOURCE=MIX1 FADEOUT=1000 " + common, addFiles (rig, 2, frames)));
}

void tickAll (benchmark::State& state, ProgramRig& rig)
{
    auto& root = rig.root();
    for (int set = 0; auto _ : state)
    {
        // Sets 1 and 0 take turns, starting with 1, so no two ticks in a row use the same set.
        root.selectBufferSet (set ^= 1);
        rig.tick();
    }
}

void atRest (benchmark::State& state, const char* header, const char* common)
{
    ProgramRig rig;
    loadTwoInputs (rig, int (state.range (0)), header, common);
    tickAll (state, rig);
}

void atRestOnceSaved (benchmark::State& state)
{
    ProgramRig rig;
    loadTwoInputs (rig, kRate, "", "");
    // Loading what save wrote brings in the sections that the text of loadTwoInputs leaves out.
    rig.loadText (rig.save());
    tickAll (state, rig);
}

void moving (benchmark::State& state)
{
    ProgramRig rig;
    loadTwoInputs (rig, kRate, "LFO1{ MINRATE=1 MAXRATE=1 }", "SOURCE=LFO1");
    tickAll (state, rig);
}

void openFiles (benchmark::State& state)
{
    ProgramRig rig;
    const auto names = addFiles (rig, kFileCount, kRate);
    WaveReader reader (rig.files, rig.pool);
    for (auto _ : state)
        for (const auto& name : names)
            reader.open (name);
}

void loadFiles (benchmark::State& state)
{
    ProgramRig rig;
    // The same count and length of files as in openFiles, since the goal divides one time by the
    // other.
    const auto text = programText (leafElement ("H1", "SOURCE=MIX1", addFiles (rig, kFileCount, kRate)));
    for (auto _ : state)
        rig.loadText (text);
}

void ofBothLengths (benchmark::internal::Benchmark* benchmark)
{
    benchmark->Arg (64)->Arg (kRate)->MinTime (0.05)->Repetitions (5);
}

BENCHMARK_CAPTURE (atRest, plain, "", "")->Apply (ofBothLengths);
BENCHMARK_CAPTURE (atRest, smooth, "SMOOTH=1", "")->Apply (ofBothLengths);
BENCHMARK_CAPTURE (atRest, sync, "", "SYNC=0")->Apply (ofBothLengths);
BENCHMARK (atRestOnceSaved)->MinTime (0.05)->Repetitions (5);
BENCHMARK (moving)->Unit (benchmark::kMillisecond);
// One pass for each repetition, each on a rig of its own, so a pass never finds files opened by an
// earlier one.
BENCHMARK (openFiles)->Unit (benchmark::kMillisecond)->Iterations (1)->Repetitions (10);
BENCHMARK (loadFiles)->Unit (benchmark::kMillisecond)->Iterations (1)->Repetitions (10);

bench::Goal restGoal (const std::string& variant)
{
    const auto name = "atRest/" + variant;
    // For plain this divides atRest/plain/44100 by atRest/plain/64; 3 us against 2 us just meets
    // the limit.
    return { "a tick at rest (" + variant + "): a second of kernel against 64 taps", bench::Bound::atMost,
             1.5, "x",
             [=] (auto& run) { return run.seconds (name + "/44100") / run.seconds (name + "/64"); } };
}

const bench::Goal resting[] = { restGoal ("plain"), restGoal ("smooth"), restGoal ("sync") };

const bench::Goal restingOnceSaved ("a tick at rest with all sections present", bench::Bound::atMost, 2, "us",
                                    [] (auto& run) { return 1e6 * run.seconds ("atRestOnceSaved"); });

const bench::Goal loading ("loading 100 files against opening them", bench::Bound::atMost, 3, "x",
                           [] (auto& run) { return run.seconds ("loadFiles") / run.seconds ("openFiles"); });
} // namespace
