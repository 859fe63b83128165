// A user who presses, drags and types at random, on every page of a real engine that is playing.
#include "tests/engine/panel/pages/page_rig.h"

#include "engine/panel/panel_settings.h"
#include "engine/panel/widgets/value_field.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdio>
#include <fstream>
#include <limits>
#include <map>
#include <random>
#include <set>

namespace test
{
namespace
{
namespace fs = std::filesystem;

constexpr int kWalkedPages = int (PageNumber::loneProgram);
constexpr int kButtonRow = 13;
constexpr auto kCopy = "outer/inner/copy/";

// Without the separator at its end, with which Windows doesn't find a folder.
fs::path pathOf (const std::string& folder)
{
    return std::u8string (folder.begin(), folder.end() - 1);
}

// Names and contents of all files and folders below the root, without the content of the copy.
std::map<fs::path, std::string> filesOutsideTheCopy (const std::string& root)
{
    std::map<fs::path, std::string> files;
    for (fs::recursive_directory_iterator entry (pathOf (root)), end; entry != end; ++entry)
    {
        auto& content = files[entry->path()];
        if (entry->path().filename() == "copy")
            entry.disable_recursion_pending();
        else if (entry->is_regular_file())
            std::getline (std::ifstream (entry->path(), std::ios::binary), content, '\xff');
    }
    return files;
}

// Chance alone would take long to find some of the pages, so each walk starts on one.
void goTo (PanelOperator& panel, PageNumber page)
{
    const auto from = [&] (PageNumber earlier, int column, int row = kButtonRow)
    {
        goTo (panel, earlier);
        panel.press (column, row);
    };

    const auto behindMore = [&] (int column)
    {
        from (PageNumber::memory, 50);
        panel.press (50, kButtonRow);
        panel.press (column, kButtonRow);
    };

    // clang-format off
    switch (page)
    {
        using enum PageNumber;
        case list:          return panel.request (1);
        case kernel:        return from (program, 10);
        case master:        return from (program, 20);
        case midi:          return from (program, 30);
        case disk:          return from (program, 40);
        case memory:        return from (program, 50, 3);
        case parameterList: return from (memory, 10);
        case global:        return from (memory, 20);
        case lfos:          return from (memory, 30);
        case functions:     return from (memory, 40);
        case followers:     return behindMore (30);
        case envelopes:     return behindMore (40);
        case dynamics:      return behindMore (50);
        case parameter:     from (parameterList, 4, 2); return panel.press (50, 4);
        case about:         return from (master, 40, 1);
        case test:          return from (master, 55, 2);
        case simpleMaster:  goTo (panel, master); return panel.drag (13, 3, 0, 100);
        case simpleProgram: return from (simpleMaster, 0);
        case simpleList:    goTo (panel, simpleProgram); return panel.request (1);
        default:            return;
    }
    // clang-format on
}

class Walker
{
public:
    Walker (const std::string& folder, std::uint32_t seed) : engine (folder), panel (engine), random (seed) {}

    void walk (PageNumber start, int steps)
    {
        goTo (panel, start);
        engine.takeReports();
        pagesSeen.insert (lastPage = panel.page());

        for (int step = 0; step < steps; ++step)
        {
            (this->*pick (kMoves))();
            cycle();
            if (below (4) == 0)
                play();
            if (below (8) != 0) // otherwise the next move may come in the middle of a load
                comeToRest();
        }

        comeToRest();
        EXPECT_EQ (std::ranges::count (engine.takeReports(), EngineOpcode::batchExecuted), batches);
    }

    std::set<int> pagesSeen;
    int batches = 0;

private:
    // The same on every platform, which the standard distributions are not.
    int below (std::size_t count) { return int (random() % count); }
    int within (int range) { return below (std::size_t (2 * range + 1)) - range; }

    template <typename Items>
    const std::ranges::range_value_t<Items>& pick (const Items& items)
    {
        return std::data (items)[below (std::size (items))];
    }

    std::int32_t wildNumber()
    {
        using Limits = std::numeric_limits<std::int32_t>;
        const std::int32_t numbers[] { within (6),    within (6),   within (1000), std::int32_t (random()),
                                       Limits::min(), Limits::max() };
        return pick (numbers);
    }

    void cycle()
    {
        panel.cycle();
        const auto page = panel.page();
        batches += page != lastPage && isBatchPage (PageNumber (page));
        pagesSeen.insert (lastPage = page);
    }

    // The stress page may post one load after another, and then never rests.
    void comeToRest()
    {
        const platform::Deadline deadline (RunningEngine::kPatienceMilliseconds);
        for (; engine.panel().isBusy() && lastPage != int (PageNumber::test); cycle())
        {
            if (deadline.millisecondsLeft() == 0)
                throw CoreAnsx ("the panel stays busy");
            play(); // a load waits for fades, which only audio moves on
            platform::sleepMilliseconds (1);
        }
    }

    void play()
    {
        StereoSamples samples;
        for (auto& channel : samples)
            for (int frame = 0; frame < 256; ++frame)
                channel.push_back (0.5 * std::sin (0.1 * frame));
        engine.play (samples);
    }

    void dragFrom (int column, int row, std::initializer_list<std::pair<int, int>> path = {})
    {
        panel.setPointer (0, 0, true);
        panel.send (PanelEvent::of (PressEvent { std::int16_t (column), std::int16_t (row) }));
        for (const auto& [x, y] : path)
        {
            cycle();
            panel.setPointer (x, y, true);
        }
        cycle();
        panel.setPointer (0, 0, false);
    }

    // Fields and hot spots are words on the screen; labels end in a colon.
    std::pair<int, int> anyWord()
    {
        std::vector<std::pair<int, int>> words { { 1, 1 } };
        const auto lines = panel.screen();

        for (std::size_t y = 0; y < kButtonRow; ++y)
            for (auto x = lines[y].find_first_not_of (' '); x != std::string::npos;)
            {
                const auto end = std::min (lines[y].find (' ', x), lines[y].size());
                if (lines[y][end - 1] != ':')
                    words.emplace_back (int (x), int (y));
                x = lines[y].find_first_not_of (' ', end);
            }
        return pick (words);
    }

    void pressWord()
    {
        const auto [column, row] = anyWord();
        dragFrom (column, row);
    }

    void dragWord()
    {
        const auto [column, row] = anyWord();
        dragFrom (column, row, { { within (30), within (20) }, { within (60), within (100) } });
    }

    void dragWildly()
    {
        const auto [column, row] = anyWord();
        dragFrom (column, row, { { wildNumber(), wildNumber() }, { wildNumber(), wildNumber() } });
    }

    void pressAnywhere()
    {
        const auto column = below (62) - 2;
        dragFrom (column, below (20) - 2);
    }

    void pressButton() { dragFrom (below (kPageColumns), kButtonRow); }

    void typeIntoWord()
    {
        constexpr std::string_view pieces[] { "1",  "25", "999999", "N",  ",", "Name", " ",  "/",
                                              "\\", "0",  "..",     "<a", ">", "\"",   "\b", "\r",
                                              "#",  "$",  "%",      "'",  "-", "&" };
        pressWord();
        for (int count = below (6); count >= 0; --count)
            for (const auto key :
                 below (5) == 0 ? std::string (1, char (random())) : std::string (pick (pieces)))
                panel.send (PanelEvent::of (KeyEvent { key }));
        if (below (3) != 0)
            panel.send (PanelEvent::of (KeyEvent { '\r' }));
    }

    void turnKnob()
    {
        const auto slot = below (4) == 0 ? below (control_slot::count) : below (control_slot::number + 1);
        control_slot::move (engine.panel().handle(), slot, std::clamp (below (120) - 10, 0, 100) / 100.0);
    }

    // Of every kind, and of two unknown kinds.
    void sendWildEvent()
    {
        PanelEvent event { .kind = PanelEventKind (below (8) - 1), .tag = within (1) };
        for (std::size_t at = 0; at < event.payload.size(); at += sizeof (std::int32_t))
        {
            const auto number = below (3) == 0 ? 0 : wildNumber();
            std::memcpy (&event.payload[at], &number, sizeof number);
        }
        panel.send (event);
    }

    void chooseFromMenu()
    {
        comeToRest();
        if (engine.panel().isBusy())
            return;

        const auto menu = below (3);
        auto entries = panel.menu (menu);
        entries.emplace_back (std::string_view ("0 0 No such entry"));

        const auto entry = pick (entries);
        engine.panel().selectProgram (entry.substr (entry.find (' ', entry.find (' ') + 1) + 1), menu);
    }

    // Moves that leave the page are rarer than the others.
    static constexpr void (Walker::*kMoves[])() {
        &Walker::pressWord,   &Walker::pressWord,     &Walker::pressWord,     &Walker::dragWord,
        &Walker::dragWord,    &Walker::dragWord,      &Walker::dragWord,      &Walker::dragWord,
        &Walker::dragWildly,  &Walker::typeIntoWord,  &Walker::typeIntoWord,  &Walker::typeIntoWord,
        &Walker::turnKnob,    &Walker::turnKnob,      &Walker::turnKnob,      &Walker::pressAnywhere,
        &Walker::pressButton, &Walker::sendWildEvent, &Walker::sendWildEvent, &Walker::chooseFromMenu
    };

    RunningEngine engine;
    PanelOperator panel;
    std::mt19937 random;
    int lastPage = 0;
};

int fromEnvironment (const char* name)
{
    const auto* text = std::getenv (name);
    return text != nullptr ? std::atoi (text) : 0;
}

// One short walk from each page. With FUZZ_SECONDS longer ones go on for that time, from FUZZ_SEED on.
TEST (RandomWalk, reportsEveryBatchAndStaysInItsFolder)
{
    const auto seconds = fromEnvironment ("FUZZ_SECONDS"), firstSeed = fromEnvironment ("FUZZ_SEED");
    const platform::Deadline deadline (seconds * 1000);
    const auto fixture = filesOutsideTheCopy (kPageFixture);

    std::set<int> pagesSeen;
    int batches = 0, seed = firstSeed;

    for (; (seed < firstSeed + kWalkedPages || deadline.millisecondsLeft() > 0) && ! HasFailure(); ++seed)
    {
        SCOPED_TRACE ("seed " + std::to_string (seed));
        const TemporaryFolder folder;
        folder.makeFolder (kCopy);
        fs::copy (pathOf (kPageFixture), pathOf (folder.path (kCopy)), fs::copy_options::recursive);
        const auto outside = filesOutsideTheCopy (folder.path());
        {
            Walker walker (folder.path (kCopy), std::uint32_t (seed));
            ASSERT_NO_THROW (walker.walk (PageNumber (seed % kWalkedPages), seconds > 0 ? 200 : 40));
            pagesSeen.merge (walker.pagesSeen);
            batches += walker.batches;
        }

        EXPECT_NO_THROW (RunningEngine (folder.path (kCopy))) << "what it has saved still boots";
        EXPECT_EQ (filesOutsideTheCopy (folder.path()), outside);
    }

    EXPECT_EQ (filesOutsideTheCopy (kPageFixture), fixture);
    EXPECT_GT (batches, 0);
    for (int page = 0; page < kWalkedPages; ++page)
        EXPECT_TRUE (pagesSeen.contains (page)) << "page " << page;

    if (seconds > 0)
        std::printf ("%d walks, %d batches\n", seed - firstSeed, batches);
}
} // namespace
} // namespace test
