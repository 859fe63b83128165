// The screen with its cell grid, the bars, the pop-up menus and the drag of a knob.
#include "engine/panel/widgets/bar_gauge.h"
#include "engine/panel/widgets/knob_drag.h"
#include "engine/panel/widgets/popup_menus.h"
#include "engine/panel/widgets/screen.h"
#include "tests/engine/panel/panel_doubles.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace test;

namespace
{
DisplayCellGrid gridOf (const PanelScreen& screen, bool lit = true)
{
    auto grid = buildCellGrid (screen);
    fillCellGrid (grid, screen, lit);
    return grid;
}
} // namespace

TEST (CellGrid, reportsEachCellInTheLayerOfItsFont)
{
    PanelScreen screen (58, 14, 3);
    screen.writeAt ("AB", 3, 1, Font::large);
    screen.writeAt ("A", 0, 16);
    screen.writeAt ("a", 57, 0, Font::inverse);
    const auto grid = gridOf (screen);

    ASSERT_EQ (grid.values.size(), 3190u);
    EXPECT_EQ ((std::vector { grid.layers[0].start, grid.layers[1].start, grid.layers[2].start,
                              grid.layers[3].start }),
               (std::vector { 0, 986, 1972, 2204 }));

    EXPECT_DOUBLE_EQ (grid.values[2003], 1.5 / 108);
    EXPECT_DOUBLE_EQ (grid.values[2004], 2.5 / 108);
    EXPECT_DOUBLE_EQ (grid.values[16 * 58], 1.5 / 108);
    EXPECT_DOUBLE_EQ (grid.values[986 + 57], 27.5 / 94);
    EXPECT_EQ (grid.values[2204], 0.5);
    EXPECT_EQ (std::ranges::count (grid.values, DisplayCellGrid::kNoCharacter), 3190 - 986);
}

TEST (CellGrid, knowsTheOrderOfTheFontStrips)
{
    struct Case
    {
        char character;
        Font font;
        int glyph;
    };
    for (const auto& c : { Case { 'z', Font::normal, 52 },
                           { '1', Font::normal, 53 },
                           { '0', Font::normal, 62 },
                           { '*', Font::normal, 63 },
                           { char (167), Font::normal, 74 },
                           { '"', Font::normal, 77 },
                           { '%', Font::normal, 87 },
                           { 25, Font::normal, 88 },
                           { 20, Font::inverse, 93 },
                           { 6, Font::normal, 94 },
                           { 19, Font::large, 107 },
                           { 6, Font::inverse, 0 },
                           { '=', Font::normal, 0 },
                           { char (255), Font::normal, 0 },
                           { 'A', Font::blank, 0 } })
    {
        PanelScreen screen (2, 2, 0);
        screen.writeAt ({ &c.character, 1 }, 0, 0, c.font);
        const auto grid = gridOf (screen);
        const auto value = grid.values[std::size_t (grid.layers[std::size_t (c.font)].start)];
        EXPECT_EQ (int (value * screenFont (c.font).glyphCount), c.glyph) << int (c.character);
    }
}

TEST (CellGrid, blinkingCellsAreDarkEveryOtherSecond)
{
    PanelScreen screen (4, 1, 0);
    screen.writeAt ("a", 0, 0, blinking (Font::normal));
    screen.writeText ("b");

    const BlinkTiming timing { 5000 };
    for (const auto& [time, text] :
         { std::pair { 5001, "ab" }, { 5999, "ab" }, { 6001, " b" }, { 7500, "ab" }, { 4500, " b" } })
        EXPECT_EQ (cellGridText (gridOf (screen, timing.isLit (time))), Lines { text }) << time;
}

TEST (CellGrid, hasATextFormForPeople)
{
    PanelScreen screen (12, 4, 0);
    screen.writeAt ("\x14\x15\x19\x07\x08\x09\x06\xA7$x", 0, 0);
    screen.writeAt ("Big", 2, 1, Font::large);
    EXPECT_EQ (cellGridText (gridOf (screen)), (Lines { "#==|^v?? x", "", "  B i g", "" }));
}

TEST (PanelScreen, dropsWhatFallsOutside)
{
    PanelScreen screen (4, 2, 1);
    screen.writeAt ("abcdefg", -1, 0);
    screen.writeAt ("no", 0, 3);
    screen.writeAt ("no", 0, -1);
    screen.writeAt ("1234", 0, 2);
    screen.blankArea (Font::normal, 2, 1, 30000, 5);
    EXPECT_EQ (cellGridText (gridOf (screen)), (Lines { "bcde", "", "12" }));
}

TEST (PanelScreen, printedLinesWrapAndScrollAboveTheExtraRows)
{
    PanelScreen screen (4, 3, 1);
    screen.writeAt ("keep", 0, 3);
    screen.writeAt ("", 0, 0);
    screen.printLine ("one");
    screen.printLine ("second");
    EXPECT_EQ (cellGridText (gridOf (screen)), (Lines { "seco", "nd", "", "keep" }));
    EXPECT_EQ (screen.cellAt (0, 2).font, Font::blank);
}

TEST (BarGauge, fillsItsCellsInSixths)
{
    struct Case
    {
        BarGauge gauge;
        double fraction;
        std::string_view bar;
    };
    for (const auto& c : { Case { kWideGauge, 0.5, "\x14\x14\x14" },
                           { kWideGauge, 0.55, "\x14\x14\x14\x19" },
                           { kNarrowGauge, 0.21, "\x15" },
                           { kNarrowGauge, 1e300, "\x14\x14\x14\x14" },
                           { kNarrowGauge, -1, "" },
                           { kNarrowGauge, std::nan (""), "" } })
        EXPECT_EQ (c.gauge.text (c.fraction), c.bar) << c.fraction;
}

TEST (PopupMenus, arePublishedAsFlatTables)
{
    FakeHost host;
    PopupMenuList menus (host, 3);
    auto& menu = menus.libraryMenu();
    auto& group = menu.menuRoot().addChild ("A");
    group.addChild ("A1").addChild ("deep");
    group.addChild ("A2");
    menu.menuRoot().addChild (std::string (200, 'B'));
    menu.setAnchor (2, 11);

    menus.show (0, 7, "Head", "Tail");
    const auto shown = host.menu (0);
    EXPECT_EQ (shown.entries, (Lines { "0 Head", "-1 A", "1 A1", "2 deep", "1 A2",
                                       "-1 " + std::string (127, 'B'), "0 Tail" }));
    EXPECT_EQ ((std::bit_cast<std::array<std::int16_t, 10>> (shown.record)),
               (std::array<std::int16_t, 10> { 1, 0, 7, 0, 0, 2, 11, 2, 7, 0 }));

    menu.reset();
    menus.show (0, 7, "Head", "Tail");
    EXPECT_EQ (host.menu (0).entries, (Lines { "0 Head", "0 Tail" }));

    menus.show (2, 7, "Head", "Tail");
    EXPECT_EQ ((std::bit_cast<std::array<std::int16_t, 10>> (host.menu (2).record)),
               (std::array<std::int16_t, 10> { 1 }));
}

TEST (KnobDrag, isCoarseUpwardsAndFineSideways)
{
    std::int32_t x = 100, y = 100;
    EXPECT_NEAR (dragKnobValue (0.5, x, y, 80, 90), 0.596, 1e-12);
    EXPECT_EQ (dragKnobValue (0.5, x, y, 80, 90), 0.5);
    EXPECT_EQ (dragKnobValue (0.5, x, y, 80, INT32_MIN), 1);
    EXPECT_EQ (dragKnobValue (0.5, x, y, 80, INT32_MAX), 0);
}
