// What a second of stereo kernel costs before it plays: read, converted to another rate, and stretched.
#include "bench/support/goal.h"
#include "bridges/effects/time_stretch.h"
#include "engine/convolution/audio_files/wave_image.h"
#include "engine/convolution/audio_files/wave_reader.h"
#include "tests/bridges/signals.h"

namespace
{
using namespace vorlan;

// The file exists only in memory, as an item of a file system object built on the pool, and
// opening it by name is the only timed step.
void load (benchmark::State& state)
{
    // The rate also serves as the number of frames, so the file lasts one second at any rate.
    const auto fileRate = int (state.range (0));
    const auto pool = CoreRef<CorePool>::make();
    WaveImage image (pool, 2, fileRate, fileRate);
    // The temporary noise buffers live until the end of this statement, so their pointers hold for
    // the whole call.
    image.writeFrames (fileRate, test::noise (fileRate, 1).data(), test::noise (fileRate, 2).data());

    const auto files = CoreFsys::constructBare (pool);
    files->setItemData ("kernel.wav", std::string (image.header()).append (image.data()));

    WaveReader reader (files, pool, int (state.range (1)));
    for (auto _ : state)
        reader.open ("kernel.wav");
}

void stretch (benchmark::State& state)
{
    const auto rate = int (state.range (0));
    // The buffers are stretched in place, so they are made anew in each repetition, and each
    // repetition runs one iteration.
    auto left = test::noise (rate, 1), right = test::noise (rate, 2);
    for (auto _ : state)
        bridges::stretchInPlace ({ left.data(), right.data() }, rate, int (rate / 1.5), rate, 1.5);
}

// Each pair is the file's rate, then the reader's. 48000 to 44100 reduces to 160:147, while 44101
// and 48000 share no factor.
BENCHMARK (load)
    ->Args ({ 48000, 48000 })
    ->Args ({ 48000, 44100 })
    ->Args ({ 96000, 44100 })
    ->Args ({ 44100, 192000 })
    ->Args ({ 44101, 48000 })
    ->Unit (benchmark::kMillisecond)
    ->Iterations (1)
    ->Repetitions (10);
BENCHMARK (stretch)
    ->Arg (44100)
    ->Arg (192000)
    ->Unit (benchmark::kMillisecond)
    ->Iterations (1)
    ->Repetitions (5);

const bench::Goal converting ("loading a second of stereo at 48 kHz for 44.1 kHz", bench::Bound::atMost, 10,
                              "ms", [] (auto& run) { return 1000 * run.seconds ("load/48000/44100"); });
} // namespace
