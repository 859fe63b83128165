// What the window costs the message thread: one timer tick with its repaint, while music plays at 48 kHz.
#include "bench/support/goal.h"
#include "tests/plugin/editor/support/editor_fixture.h"

#include <algorithm>
#include <chrono>

namespace
{
// Opens an editor window, lets music play, and times one tick and the picture that follows it,
// over and over. The measured time goes to the benchmark library by hand, and the median of all
// ticks becomes a counter. The goals at the end look that counter up by benchmark name, arguments
// and key, so "tick", the argument order and "median" have to agree on both sides.
constexpr int numTicks = 100;

// Arguments: the block size, and whether the band display shows all that it can.
void tick (benchmark::State& state)
{
    test::EditorFixture window;
    window.start ({ .blockSize = int (state.range (0)) });
    if (state.range (1) != 0)
    {
        window.set ("Side_View", 1);
        window.setBandCount (4);
    }
    window.playAndWatch (5);

    std::vector<double> milliseconds;
    for (auto _ : state)
    {
        // The music moves on outside the timed span, so that its cost doesn't count as the
        // window's.
        window.playMusic();

        const auto start = std::chrono::steady_clock::now();
        window.tick();
        window.screen.picture();
        const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;

        state.SetIterationTime (time.count());
        milliseconds.push_back (time.count() * 1000);
    }

    // With 100 ticks the median is element 50 of the sorted times, the upper of the two middle
    // ones.
    std::ranges::sort (milliseconds);
    state.counters["median"] = milliseconds[milliseconds.size() / 2];
}
BENCHMARK (tick)->ArgsProduct ({ { 512, 64 }, { 0, 1 } })->Iterations (numTicks)->UseManualTime();

bench::Goal tickGoal (const std::string& title, const std::string& arguments, double limit)
{
    return { "Editor tick with repaint, " + title, bench::Bound::atMost, limit, "ms",
             [=] (const bench::Measurements& run) { return run.counter ("tick/" + arguments, "median"); } };
}

const bench::Goal goals[] { tickGoal ("blocks of 512", "512/0", 5),
                            tickGoal ("blocks of 512, both views, four bands", "512/1", 5),
                            tickGoal ("blocks of 64", "64/0", 1.2),
                            tickGoal ("blocks of 64, both views, four bands", "64/1", 10) };
} // namespace
