// Value fields and edit fields in their sets, and the hot spots that pages put beside them.
#include "engine/panel/frame/batch_thread.h"
#include "engine/panel/pages/page_context.h"
#include "engine/panel/texts/display_texts.h"
#include "engine/panel/texts/option_lists.h"
#include "engine/stages/followers/follower_types.h"
#include "tests/engine/panel/panel_doubles.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace test;
using namespace std::string_view_literals;

namespace
{
struct Widgets : testing::Test
{
    std::string line (int row) const
    {
        auto grid = buildCellGrid (screen);
        fillCellGrid (grid, screen, true);
        return cellGridText (grid)[std::size_t (row)];
    }

    FakeCore core;
    FakeHost host;
    CoreHandle handle { core };
    PanelScreen screen { 58, 14, 0 };
    ValueFieldSet values { screen, handle, host };
    EditFieldSet edits { screen, host };
};

// Field i stands in row i + 1, from column 0.
struct ValueFields : Widgets
{
    void create (int count)
    {
        values.create (count);
        for (int i = 0; i < count; ++i)
            values[i].place ({ .row = i + 1, .width = 10 });
    }

    void finishSetUp()
    {
        values.endSetUp();
        values.update();
    }

    void drag (int field, int right, int down)
    {
        host.movePointer ({ 100, 100, true });
        values.press (3, field + 1, true);
        values.update();
        host.movePointer ({ 100 + right, 100 + down, true });
        values.update();
        values.endDrag();
        values.update();
    }

    void click (int field) { drag (field, 0, 0); }

    void turn (int slot, double position)
    {
        control_slot::move (handle, slot, position);
        values.update();
    }
};

struct EditFields : Widgets
{
    EditField& place (EditField::Kind kind, std::string_view text, bool clearOnEdit = false)
    {
        edits.create (1);
        edits[0].place (2, 1, 6, clearOnEdit, kind);
        edits[0].setText (text);
        return edits[0];
    }

    void type (std::string_view keys)
    {
        edits.type (keys);
        edits.draw();
    }
};

struct HotSpots : Widgets
{
    PanelSettings settings;
    Skin skin;
    PopupMenuList menus { host, 1 };
    SharedPageState shared;
    HostReports reports { host, true };
    PageFlow flow;
    BatchThread batchThread { handle, flow, 58 };
    PageContext context { { settings, skin.description, screen, handle, values, edits, menus, shared, reports,
                            host, batchThread, flow } };
};
} // namespace

TEST_F (ValueFields, showANumberWithItsUnit)
{
    struct Case
    {
        double value;
        FieldPlace place;
        const char* text;
    };
    const Case cases[] {
        { 2.5, { .width = 6, .unit = unit_text::milliseconds, .decimals = 1 }, "2.5 ms" },
        { 200,
          { .width = 12, .unit = unit_text::milliseconds, .decimals = 1 },
          "200.0 ms" }, // beyond its range
        { -6.0206, { .width = 6, .unit = unit_text::decibels }, "-6.020 dB" },
        { 0, { .width = 6, .unit = unit_text::percent }, "0 %" },
        { std::nan (""), { .width = 6 }, "0" },
        { 2.01, { .width = 6, .integer = true }, "3" },
        { 10.000000000000002, { .width = 6, .integer = true }, "10" },
        { -0.5, { .width = 6, .integer = true }, "0" },
    };

    for (const auto& c : cases)
    {
        screen.clear();
        screen.writeAt ("stale", 0, 0);
        create (1);
        values[0].place (c.place);
        values[0].setRange (5, 150, c.value);
        finishSetUp();
        EXPECT_EQ (line (0), c.text);
    }
}

TEST_F (ValueFields, anOptionThatIsLeftAloneIsNoChange)
{
    for (int option = 0; option < int (ConvolutionAlgorithmOptions.size()); ++option)
    {
        create (2);
        values[1].setOptions (ConvolutionAlgorithmOptions, option);
        finishSetUp();
        click (1);

        // As from a host, which holds the parameter as a float.
        turn (control_slot::value, float (control_slot::position (handle, control_slot::value)));

        EXPECT_FALSE (values[1].takeChange()) << option;
        EXPECT_EQ (values[1].optionIndex(), option);
    }
    EXPECT_EQ (line (2), "26IPPS 7l");
}

TEST_F (ValueFields, aClickKeepsEveryKindOfValue)
{
    create (5);
    values[0].setRange (5, 150, 200);
    values[1].setRange (0, 0, 0);
    values[2].configure (OffOnOptions, -1, 1, false, 0, 0.123456789);
    values[3].configure (OffOnOptions, -1, 1, true, 1, -1);
    values[4].setOptions (FollowerTypeOptions, 99);
    finishSetUp();

    for (int field = 0; field < values.size(); ++field)
    {
        click (field);
        EXPECT_FALSE (values[field].takeChange() || values[field].hasChanged()) << field;
    }

    EXPECT_EQ (values[0].value(), 200);
    EXPECT_EQ (values[2].value(), 0.123456789);
    EXPECT_TRUE (values[2].isNumeric());
    EXPECT_EQ (line (4), "ON");
    EXPECT_EQ (values[4].optionIndex(), 58);
}

TEST (FollowerTypeOptions, nameEveryTypeThatThereIs)
{
    const auto& unknown = followerType (-1);
    EXPECT_NE (&followerType (int (FollowerTypeOptions.size()) - 1), &unknown);
    EXPECT_EQ (&followerType (int (FollowerTypeOptions.size())), &unknown) << "this one has no name yet";
}

TEST_F (ValueFields, aDragIsOneChange)
{
    create (2);
    values[1].setRange (-40, 40, 0);
    finishSetUp();

    drag (1, 0, -10);
    EXPECT_NEAR (values[1].value(), 9.6, 1e-9);
    EXPECT_TRUE (values[1].takeChange());
    values.update();
    EXPECT_FALSE (values[1].takeChange());
    EXPECT_TRUE (values[1].hasChanged());
    EXPECT_NEAR (control_slot::position (handle, control_slot::value), 0.62, 1e-9);

    drag (1, -100, 0);
    EXPECT_NEAR (values[1].value(), 0, 1e-9);
    drag (1, 0, 500);
    EXPECT_EQ (values[1].value(), -40);
}

TEST_F (ValueFields, withNothingToChooseFromThereIsNoChange)
{
    create (2);
    values[0].setOptions (Lines {}, 0);
    values[1].setRange (3, 3, 3);
    finishSetUp();

    for (const auto field : { 0, 1 })
    {
        drag (field, 0, -40);
        turn (control_slot::value, 0.9);
        EXPECT_FALSE (values[field].takeChange()) << field;
    }
}

TEST_F (ValueFields, theControlSlotsChooseAFieldAndMoveIt)
{
    create (4);
    for (int field = 0; field < 4; ++field)
        values[field].setOptions (DspBufferOptions, 0);
    finishSetUp();

    for (const auto& [position, field] : { std::pair { 1.0, 3 }, { 0.5, 2 }, { 0.0, 0 } })
    {
        turn (control_slot::chooser, position);
        EXPECT_EQ (screen.cellAt (0, field + 1).font, Font::inverse) << position;
        EXPECT_FALSE (values[field].takeChange());

        turn (control_slot::value, 1);
        EXPECT_TRUE (values[field].takeChange());
        EXPECT_EQ (line (field + 1), "8192");
    }
    EXPECT_EQ (line (2), "128");
    EXPECT_EQ (screen.cellAt (0, 4).font, Font::normal);
}

TEST_F (ValueFields, aDualFieldShowsWhatItsSlotsMovedLastAndIsNotDragged)
{
    create (1);
    values[0].configure (SmoothCurveOptions, -1, 1, true, 2, -1);
    finishSetUp();

    drag (0, 0, -40);
    EXPECT_FALSE (values[0].takeChange());
    EXPECT_EQ (line (1), "PARAB");

    turn (control_slot::number, 0.75);
    EXPECT_TRUE (values[0].takeChange() && values[0].isNumeric());
    EXPECT_EQ (line (1), "0.50000");

    turn (control_slot::value, 1);
    EXPECT_TRUE (values[0].takeChange() && ! values[0].isNumeric());
    EXPECT_EQ (line (1), "HANN");
}

TEST_F (ValueFields, anotherValueFromThePageIsAChangeThatTheSlotDoesNotUndo)
{
    create (2);
    values[0].setRange (0, 10, 2);
    values[1].setOptions (QualityOptions, 1);
    finishSetUp();

    values[0].setValue (2);
    values[1].selectOption (1);
    EXPECT_FALSE (values[0].takeChange() || values[1].takeChange());

    values[0].setValue (7);
    values[1].selectOption (3);
    values.update();
    EXPECT_TRUE (values[0].takeChange() && values[1].takeChange());
    EXPECT_EQ (values[0].value(), 7);
    EXPECT_NEAR (control_slot::position (handle, control_slot::value), 0.7, 1e-9);
}

TEST_F (ValueFields, anEmptySetGivesAllControlSlotsBack)
{
    for (const auto count : { 3, 0 })
    {
        create (count);
        for (int slot = 0; slot < control_slot::count; ++slot)
            EXPECT_EQ (core.getbb (BoolId::parameterSelectSecondSlot, element (slot)), count > 0) << slot;
    }
}

TEST_F (EditFields, keysEditTheLine)
{
    using enum EditField::Kind;
    struct Case
    {
        EditField::Kind kind;
        std::string_view before, keys, after;
    };
    const Case cases[] {
        { integer, "", "12\r", "12" },
        { integer, "345", "x-0\r", "45" },
        { integer, "7", "0\r", "0 " },
        { real, "", "1,5\r", "1.5" },
        { real, "", "N2x\r", "-2" },
        { text, "abc", "X_\r", "X-c" },
        { text, "abc", "'-XY\r", "aXYbc" },
        { text, "abcdef", "-X-Y\r", "Ybcdef" }, // a full line takes no insertion
        { text, "abc", "#.$%.\r", "b" },
        { text, "abc", "''\bZ\r", "aZ" },
        { text, "", "1234567", "123456" }, // the line's end is the entry's
        { text, "abc", "X<\"\0Y\rZ"sv, "XYc" },
    };

    for (const auto& c : cases)
    {
        SCOPED_TRACE (c.keys);
        auto& field = place (c.kind, c.before);
        edits.press (2, 1, true);
        type (c.keys);
        EXPECT_EQ (field.textValue().view(), c.after);
        EXPECT_TRUE (field.takeCommit());
        EXPECT_FALSE (field.takeCommit());
    }
}

TEST_F (EditFields, theSameEntryOrNoneIsNoCommit)
{
    using enum EditField::Kind;
    for (const auto& [kind, keys] :
         { std::pair { integer, "012\r" }, { integer, "\r" }, { integer, "'%\r" }, { text, "12\r" } })
    {
        auto& field = place (kind, "12", true);
        edits.press (5, 1, true);
        type (keys);
        EXPECT_FALSE (field.takeCommit()) << keys;
        EXPECT_EQ (field.intValue(), 12);
    }
}

TEST_F (EditFields, aPressInMidEntryOnlyMovesTheCursor)
{
    struct Case
    {
        bool clearOnEdit;
        std::string_view typed;
        int column;
        std::string_view after;
    };
    for (const auto& c : { Case { false, "XY", 3, "XZc" },
                           { true, "XY", 3, "XZ" },
                           { true, "XY", 6, "XYZ" },
                           { true, "XY\r", 3, "XZ" }, // not yet taken by the page
                           { true, "", 6, "Z" } })    // a double click
    {
        auto& field = place (EditField::Kind::text, "abc", c.clearOnEdit);
        edits.press (2, 1, true);
        type (c.typed);
        edits.press (c.column, 1, true);
        type ("Z\r");
        EXPECT_EQ (field.textValue().view(), c.after);
    }
}

TEST_F (EditFields, holdTheKeyboardFromAPressToTheEndOfTheEntry)
{
    auto& field = place (EditField::Kind::text, "a b");
    edits.press (3, 1, false);
    edits.press (8, 1, true);
    type ("X");
    EXPECT_FALSE (host.wantsKeyboard);
    EXPECT_EQ (line (1), "  a b");

    edits.press (4, 1, true);
    field.setText ("from the page");
    edits.press (0, 0, true);
    type ("X");
    EXPECT_TRUE (host.wantsKeyboard);
    EXPECT_FALSE (field.takeCommit());
    EXPECT_EQ (line (1), "  a.X...");
    EXPECT_EQ (screen.cellAt (5, 1).font, Font::inverse);

    edits.press (30, 5, true);
    EXPECT_FALSE (host.wantsKeyboard);
    EXPECT_TRUE (field.takeCommit());

    field.setHidden (true);
    edits.press (4, 1, true);
    EXPECT_FALSE (host.wantsKeyboard);
}

TEST_F (HotSpots, areHitOnTheirOwnCells)
{
    struct Case
    {
        int column, row;
        bool hitsSave, hitsToggle;
    };
    for (const auto& c : { Case { 9, 2, false, false },
                           { 10, 2, true, false },
                           { 13, 2, true, false },
                           { 14, 2, false, false },
                           { 10, 3, false, false },
                           { 40, 2, false, true },
                           { 47, 2, false, true },
                           { 48, 2, false, false } })
    {
        context.input = { c.column, c.row };
        EXPECT_EQ (context.hotSpot (10, 2, "SAVE"), c.hitsSave) << c.column;
        EXPECT_EQ (context.toggleSpot (40, 2, "BYPASS", "PROCSS", true), c.hitsToggle) << c.column;
        EXPECT_EQ (screen.cellAt (10, 2).font, c.hitsSave ? Font::normal : Font::inverse);
    }

    EXPECT_EQ (line (2).substr (40), " PROCSS");
    EXPECT_TRUE (screen.cellAt (40, 2).blinks);
}

TEST_F (HotSpots, timesPassThroughWithoutASampleRate)
{
    EXPECT_EQ (context.samplesToMicroseconds (480), 480);
    EXPECT_EQ (context.microsecondsToSamples (480.9), 480);

    core.setbi (IntId::sampleRate, 48000);
    EXPECT_EQ (context.samplesToMicroseconds (480), 10000);
    EXPECT_EQ (context.microsecondsToSamples (10000), 480);
    EXPECT_EQ (context.microsecondsToSamples (-3.5), -3);
}

TEST_F (HotSpots, aClientSavesItsSetupAtTheCoreLevelToo)
{
    handle.setbb (BoolId::instanceSelectable, true);
    context.saveSetup();
    EXPECT_EQ (core.takeWrites(), Lines { "setbv 79 @0" });

    core.remote = true;
    context.saveSetup();
    EXPECT_EQ (core.takeWrites(), (Lines { "setbv 79 @0", "setbv 79" }));
}
