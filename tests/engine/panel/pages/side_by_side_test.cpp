// The panel of a real engine beside its audio, and beside the host's other threads.
#include "tests/engine/panel/pages/page_rig.h"

#include <gtest/gtest.h>

#include <random>
#include <thread>

namespace test
{
namespace
{
// Runs a real engine's panel and its audio at the same time, in two ways. The first test feeds the
// same noise to two engines, walks one of them through the panel's pages while a second thread
// cycles its panel, and demands identical samples from both. The second runs audio, presses,
// property reads and two sources of loads on five threads, closes the panel in the middle of a
// load, and compares the loads posted with the batches reported. In both, the worker threads stop
// and join when they go out of scope, so whatever their jobs capture by reference must be declared
// before them.
constexpr int kBlockFrames = 256;

StereoSamples noiseBlock (std::minstd_rand& random)
{
    StereoSamples block;
    for (auto& channel : block)
        for (int frame = 0; frame < kBlockFrames; ++frame)
            channel.push_back (std::uniform_real_distribution (-0.5, 0.5) (random));
    return block;
}

std::jthread repeat (std::function<void()> job, int pauseMilliseconds)
{
    return std::jthread (
        [job = std::move (job), pauseMilliseconds] (std::stop_token stop)
        {
            // The stop request is looked at between jobs only, so a join waits for the job in hand
            // and the pause after it.
            for (; ! stop.stop_requested(); platform::sleepMilliseconds (pauseMilliseconds))
                job();
        });
}

// Studio moves its kernels with an LFO, so a pause, a lost tick or a unit that is set up again would all
// show.
TEST (RestingPanel, leavesTheAudioAloneOnEveryPage)
{
    using Step = void (*) (PageRig&);
    // Each step starts on the page where the one before it ended, so the order matters: page 15
    // has to be left with EXIT before MIDI can be pressed for page 3.
    const std::pair<int, Step> route[] {
        { 0, [] (PageRig&) {} },
        { 2, [] (PageRig& rig) { rig.pressButton ("MAST"); } },
        { 15, [] (PageRig& rig) { rig.pressOn ("ABOUT"); } },
        { 3, [] (PageRig& rig) { rig.pressOn ("EXIT"), rig.pressButton ("MIDI"); } },
        { 4, [] (PageRig& rig) { rig.pressButton ("DISK"); } },
        { 5, [] (PageRig& rig) { rig.pressButton ("KERN"); } },
        { 6, [] (PageRig& rig) { rig.pressButton ("PROG"), rig.pressOn ("EDIT"); } },
        { 7, [] (PageRig& rig) { rig.pressButton ("LFOS"); } },
        { 8, [] (PageRig& rig) { rig.pressButton ("GLOB"); } },
        { 9, [] (PageRig& rig) { rig.pressButton ("FUNS"); } },
        { 10, [] (PageRig& rig) { rig.pressButton ("EVFS"); } },
        { 11, [] (PageRig& rig) { rig.pressButton ("ENVS"); } },
        { 12, [] (PageRig& rig) { rig.pressButton ("DYNS"); } },
        { 13, [] (PageRig& rig) { rig.pressButton ("PRMS"); } },
        { 14, [] (PageRig& rig) { rig.pressOn ("DRIVE"), rig.panel->press (52, 4); } },
        { 1, [] (PageRig& rig) { rig.panel->request (1); } },
    };

    // `still` stays on its program page, and only takes part in the load that leads to the list page.
    PageRig cycled, still;
    cycled.boot();
    still.boot();
    // The default seed gives the same noise on every run.
    std::minstd_rand random;

    for (const auto& [page, goThere] : route)
    {
        // No cycler runs here: the one of the previous page was joined at the end of its round, so
        // the step has the panel to itself.
        goThere (cycled);
        if (page == 1)
            goThere (still);
        ASSERT_EQ (cycled.panel->page(), page);

        std::atomic<int> cycles = 0;
        const auto cycler = repeat ([&] { cycled.panel->cycle (5), ++cycles; }, 0);

        auto loudest = 0.0;
        // At least 16 blocks, and as many more as it takes for the cycler to finish four jobs,
        // that is 20 panel cycles. A slow cycler thus can't let a page pass untested.
        for (int block = 0; block < 16 || cycles < 4; ++block)
        {
            // Both engines get a copy of the same block and overwrite it with their output.
            auto heard = noiseBlock (random), expected = heard;
            cycled.engine->play (heard);
            still.engine->play (expected);
            ASSERT_TRUE (heard == expected) << "page " << page << ", block " << block;
            loudest = std::max (loudest, std::ranges::max (heard[0]));
        }
        // Two silent engines would be equal as well, so each page must also have let some sound
        // through.
        EXPECT_GT (loudest, 0.01) << "page " << page;
    }
}

// For the thread sanitizer. The cycles are the controller's own.
TEST (BusyPanel, servesRequestsReadersAndAudioAtOnceAndClosesInMidLoad)
{
    PageRig rig;
    rig.configure ("<GUIRATE>1000</GUIRATE>");
    auto& engine = rig.engine.emplace (rig.folder.path());
    auto& effect = engine.effect();

    const auto read = [&] (PortCode code)
    {
        std::vector<std::byte> data (32'768);
        std::int32_t size = 0;
        EXPECT_EQ (effect.getPropertyLocked (code, 0, data, size), PortResult::done);
    };
    // The lambda keeps its own counter between calls and presses columns 0, 10, 20, 30, 40 and
    // then 0 again, all in row 13.
    const auto pressButton = [&, slot = 0]() mutable
    {
        const auto press = PanelEvent::of (PressEvent { std::int16_t (10 * (slot++ % 5)), 13 });
        effect.setPropertyLocked (PortCode::panelEvent, 0, std::as_bytes (std::span (&press, 1)));
    };
    const auto playBlock = [&, random = std::minstd_rand()]() mutable
    {
        auto block = noiseBlock (random);
        engine.play (block);
    };

    // Both loading threads add to this, and choose their next program by it. It stands outside the
    // block because it is read again after the join.
    std::atomic<int> posted = 0;
    {
        const std::jthread threads[] {
            repeat (playBlock, 1),
            repeat (pressButton, 3),
            repeat ([&] { read (PortCode::cellGrid), read (PortCode::firstMenuEntries); }, 1),
            repeat ([&] { posted += engine.panel().loadProgram (posted % 5); }, 10),
            repeat ([&] { posted += engine.panel().selectProgram (posted % 2 ? "List A" : "List B", 1); },
                    10),
        };

        const platform::Deadline deadline (60'000);
        // Waits for 20 posted loads and then for a moment when the panel is busy, so that the
        // close falls into a load. The deadline turns a panel that has stalled into a failed check
        // below instead of a hang.
        while ((posted < 20 || ! engine.panel().isBusy()) && deadline.millisecondsLeft() > 0)
            std::this_thread::yield();
        // The five threads are still at work during the close. They are joined at the end of the
        // block, so the counts compared below no longer move.
        engine.panel().close();
    }

    // Every batch was reported, but for the one that was cut short.
    const auto reported = std::ranges::count (engine.takeReports(), EngineOpcode::batchExecuted);
    EXPECT_GE (posted, 20);
    EXPECT_TRUE (reported == posted || reported == posted - 1) << reported << " of " << posted;
}
} // namespace
} // namespace test
