// What the pages do where a real engine cannot show it: rare states, and the order and number of their
// writes.
#include "engine/panel/pages/programs/library_menu.h"
#include "engine/panel/widgets/popup_menus.h"
#include "engine/panel/widgets/value_field.h"
#include "tests/engine/panel/fake_engine.h"

namespace test
{
namespace
{
constexpr std::int16_t kButtonRow = 13;

struct PagesOnAFakeCore : FakeEngine, testing::Test
{
    std::string row (int index) const { return screen().at (std::size_t (index)); }

    void pressButton (std::string_view name)
    {
        for (int step = 0; step < 2 && row (kButtonRow).find (name) == std::string::npos; ++step)
            press (50, kButtonRow);
        press (std::int16_t (row (kButtonRow).find (name)), kButtonRow);
    }

    // Turns a field up, rests, and gives what was written: "h112 v121", without the control slots.
    std::string writesOfATurn (std::int16_t column, std::int16_t index)
    {
        press (column, index);
        core.takeWrites();
        control_slot::move (panel->handle(), control_slot::value, 1);
        cycle (3);

        std::string ids;
        for (const auto& line : core.takeWrites())
            if (const auto id = std::stoi (line.substr (line.find (' ')));
                id != int (DoubleId::parameterPlainActive))
                ids.append (ids.empty() ? "" : " ").append (1, line[4]).append (std::to_string (id));
        return ids;
    }
};

TEST_F (PagesOnAFakeCore, aWholeElementIsWrittenOnceInItsOrderAndThenApplied)
{
    core.setbi (IntId::sampleRate, 48'000);
    boot();
    press (50, 3);

    struct Case
    {
        std::string_view button;
        std::int16_t column, row;
        std::string_view writes;
    };

    for (const auto& c :
         { Case { "FUNS", 40, 2, "s104 s105 s103" },
           { "EVFS", 13, 2, "l114 l115 s116 l117 l118 s119 d120 h112 s252 s253 d259 i260 s261 v121" },
           { "ENVS", 40, 7,
             "d134 l137 h138 d134 l137 h138 d134 l137 h138 d134 l137 h138 s139 s140 d135 s141 d136 s142 "
             "v143" },
           { "DYNS", 25, 8, "h129 s127 s126 s128 h130 d131 d132 v133" } })
    {
        pressButton (c.button);
        EXPECT_EQ (writesOfATurn (c.column, c.row), c.writes) << c.button;
    }
}

TEST_F (PagesOnAFakeCore, aKernelLengthIsWrittenOnceForEachKernelOfItsClass)
{
    core.setbh (ShortId::unitCount, 6);
    core.setbd (DoubleId::elementLongestLength, 20'000, element (1, 0));
    boot();
    pressButton ("KERN");
    EXPECT_EQ (writesOfATurn (13, 6), "d161 d161 d161");
}

TEST_F (PagesOnAFakeCore, aRareStateHasItsMark)
{
    core.setbs (TextId::programName, "Pre");
    boot();

    struct Case
    {
        std::string_view button;
        BoolId state;
        std::size_t column;
        int row;
        char mark;
    };

    for (const auto& c : { Case { "PROG", BoolId::sideChainActive, 12, 0, 'Q' },
                           { "PROG", BoolId::programPacked, 6, 3, 'k' },
                           { "KERN", BoolId::workerHandOff, 45, 0, 'T' },
                           { "MAST", BoolId::unitCondition, 11, 5, '!' } })
    {
        pressButton (c.button);
        for (const auto isOn : { true, false })
        {
            core.setbb (c.state, isOn);
            cycle();
            EXPECT_EQ (row (c.row).at (c.column), isOn ? c.mark : ' ') << c.mark;
        }
    }
}

TEST_F (PagesOnAFakeCore, thereIsNoChoiceOfAHiddenSkinOrOfListsInAContainer)
{
    core.setbb (BoolId::skinChoiceHidden, true);
    core.setbb (BoolId::dataInContainer, true);
    boot();

    pressButton ("MAST");
    EXPECT_EQ (row (12), "LOADER PR:   0 lowest");

    pressButton ("DISK");
    press (52, 2);
    EXPECT_EQ (page(), int (PageNumber::disk));
    EXPECT_EQ (row (1) + row (2) + row (3) + row (4), "");
    EXPECT_TRUE (row (6).starts_with ("LATENCY:"));
}

TEST_F (PagesOnAFakeCore, aServersNonsenseCountsMakeNoEndlessMenu)
{
    CoreHandle handle (core);
    const auto countLines = [&] (bool isLeaf)
    {
        core.setbb (BoolId::categoryIsLeaf, isLeaf);
        PopupMenu menu;
        buildBrowserMenu (handle, kProgramBrowser, menu.menuRoot());
        return menu.table ("", "").size();
    };
    core.setbi (IntId::categoryChildCount, INT32_MAX);
    for (const bool isLeaf : { true, false })
        EXPECT_EQ (countLines (isLeaf), 100'002u) << "with heading and trailer";

    core.breakAtCall (1000);
    EXPECT_THROW (countLines (true), CoreAnsx);
}

TEST_F (PagesOnAFakeCore, aClientNamesItsServerAndSavesOnBothSides)
{
    core.remote = true;
    core.setbb (BoolId::editVdsp, true);
    boot();

    pressButton ("DISK");
    EXPECT_EQ (row (12), "SERVER:          studio");

    pressButton ("MAST");
    core.takeWrites();
    press (52, 1);
    EXPECT_EQ (core.takeWrites(), (Lines { "setbv 79 @0", "setbv 79" }));
}
} // namespace
} // namespace test
