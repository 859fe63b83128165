// The edit pages that have more than value fields: kernels, memory and parameters.
#include "tests/engine/panel/pages/edit_rig.h"

#include "engine/panel/batch_request.h"

using namespace std::string_view_literals;

namespace test
{
namespace
{
// These tests press the arrows, buttons and lists that act on kernels, memory locations and PRMs,
// and look for the result in the engine, on the screen and, after a save, in the files. Each of
// the three fixtures boots and opens its page, the kernels' on demand and the other two in
// SetUp(). Helpers boil the state down to a short string, such as "DRh-", so that one comparison
// also catches changes where none should be. The steps of a test build on each other and cannot be
// reordered.
bool holds (const std::string& text, std::string_view part)
{
    return text.find (part) != std::string::npos;
}

struct KernelEditing : EditRig
{
    void bootWithKernels (int count)
    {
        std::string program = "<PROGRAM><NAME>Studio</NAME>";
        // Every kernel gets the same file: the tests care about how many there are, not about
        // their sound.
        for (int number = 1; number <= count; ++number)
            program +=
                "<H" + std::to_string (number)
                + "><ELEMENT><VECTOR><ELEMENT><FILENAME>Decay.wav</FILENAME></ELEMENT></VECTOR></ELEMENT></H"
                + std::to_string (number) + ">";

        folder.write ("Programs/Studio.xml", program + "</PROGRAM>");
        // Six is the highest count that the tests ask for, and the limits must be set before the
        // boot reads them.
        configure ("<HDIM>6</HDIM><HDIMMAX>6</HDIMMAX>");
        boot();
        open ("KERN");
    }

    // The counts on both sides and the arrow, of the three classes.
    std::string sides() const
    {
        // Each class gives seven characters and a bar. "(3)>   |" has its three kernels on the
        // timed side, "   <(3)|" on the other; the arrow points to where a press would move them.
        std::string all;
        for (int y = 5; y <= 7; ++y)
            all += row (y).substr (8, 3) + row (y).substr (23, 1) + row (y).substr (26, 3) + "|";
        return all;
    }

    // A digit for each kernel.
    template <typename Test>
    std::string kernelsWhere (Test test)
    {
        // The digits are kernel indices from 0 on, so H1 is 0. One character each is enough for up
        // to ten kernels.
        std::string digits;
        for (int kernel = 0; kernel < core().getbh (ShortId::unitCount); ++kernel)
            if (test (kernel))
                digits += char ('0' + kernel);
        return digits;
    }

    std::string timedKernels()
    {
        return kernelsWhere ([&] (int k)
                             { return core().getbb (BoolId::unitUsesLengthSet, element (k, 0)); });
    }
};

TEST_F (KernelEditing, countsTheKernelsOfEachClassUnderTheLimit)
{
    bootWithKernels (6);
    // The first kernel is the clean one; after it even and odd take turns, starting with H2. Six
    // kernels thus make one clean, three even (1, 3, 5) and two odd (2, 4).
    EXPECT_EQ (sides(), "(1)>   |(3)>   |(2)>   |");

    // Each step of the limit adds the next kernel: clean, even, odd, even, odd, even.
    const std::string_view expected[] { "(1)>   |       |       |", "(1)>   |(1)>   |       |",
                                        "(1)>   |(1)>   |(1)>   |", "(1)>   |(2)>   |(1)>   |",
                                        "(1)>   |(2)>   |(2)>   |", "(1)>   |(3)>   |(2)>   |" };
    for (int limit = 1; limit <= 6; ++limit)
    {
        // The field has seven steps, 0 to 6, and the half aims at the middle of one. A limit of 2
        // is turned to 2.5 / 7 = 0.357.
        turn (13, 1, (limit + 0.5) / 7);
        EXPECT_EQ (core().getbh (ShortId::programUnitLimit), limit);
        EXPECT_EQ (sides(), expected[limit - 1]);
    }
}

TEST_F (KernelEditing, movesAWholeClassToTheOtherSide)
{
    bootWithKernels (6);
    // The arrow of the even row moves kernels 1, 3 and 5 together and leaves 0, 2 and 4 timed.
    panel->press (23, 6);
    EXPECT_EQ (timedKernels(), "024");
    EXPECT_EQ (sides(), "(1)>   |   <(3)|(2)>   |");

    // Now the clean kernel leaves the timed side and the even ones come back, so all but 0 are
    // timed.
    panel->press (23, 5);
    panel->press (23, 6);
    EXPECT_EQ (timedKernels(), "12345");

    // Economy takes every kernel off the timed side. The button then reads NORMAL, and pressing
    // that clears the switch.
    pressOn ("ECONO");
    EXPECT_TRUE (core().getbb (BoolId::forceOt2));
    EXPECT_EQ (timedKernels(), "");

    pressOn ("NORMAL");
    EXPECT_FALSE (core().getbb (BoolId::forceOt2));
}

TEST_F (KernelEditing, setsALengthForAWholeClass)
{
    bootWithKernels (6);

    struct Case
    {
        int column, row;
        DoubleId id;
        // Set 0 holds the timed lengths and set 1 the others. The fade belongs to neither and is
        // asked for with -1.
        int lengthSet;
        std::string_view kernels;
    };

    // Columns 13, 31 and 42 are the timed length, the other length and the fade; rows 5 to 7 are
    // clean, even and odd.
    for (const auto& c : { Case { 13, 6, DoubleId::elementLength, 0, "135" },
                           { 42, 7, DoubleId::elementFadeOut, -1, "24" },
                           { 31, 5, DoubleId::elementLength, 1, "0" } })
    {
        turn (c.column, c.row, 0.25);
        // A quarter of 20 ms is 5000 microseconds, with some room for rounding. All kernels are
        // asked, so the digits also prove that the other classes kept their lengths.
        const auto isAQuarter = [&] (int k)
        { return std::abs (core().getbd (c.id, element (k, c.lengthSet)) - 5000) < 100; };

        EXPECT_EQ (kernelsWhere (isAQuarter), c.kernels);
        EXPECT_EQ (row (c.row).substr (std::size_t (c.column), 6), "5.0 ms");
    }
}

TEST_F (KernelEditing, switchesItsModesByAReloadAndSaves)
{
    boot();
    open ("KERN");

    struct Case
    {
        std::string_view spot;
        BoolId id;
        bool state;
    };

    // A button names the mode that it leads to, so MONO-L turns into STEREO once it is pressed.
    // The last row leaves the split mode on, which gives the save below something to keep.
    for (const auto& c : { Case { "MONO-L", BoolId::monoMode, true },
                           { "STEREO", BoolId::monoMode, false },
                           { "SPLITH", BoolId::hybridMode, true },
                           { "CLASSC", BoolId::hybridMode, false },
                           { "SPLITH", BoolId::hybridMode, true } })
    {
        pressOn (c.spot);
        EXPECT_EQ (core().getbb (c.id), c.state) << c.spot;
        EXPECT_EQ (takeReports(), "1");
        EXPECT_EQ (panel->page(), int (PageNumber::kernel));
    }
    // In the split mode the clean kernel counts on both sides, and there is no arrow to move it.
    EXPECT_EQ (sides().substr (0, 8), "(1) (1)|");

    pressOn ("SAVE");
    EXPECT_EQ (panel->page(), int (PageNumber::kernel));
    // The new boot forgets what was only in memory, so the mode can come from the save alone.
    boot();
    EXPECT_TRUE (core().getbb (BoolId::hybridMode));
}

TEST_F (KernelEditing, countsASmoothedCleanKernelTwice)
{
    boot();
    open ("GLOB");
    turn (10, 5, 1);
    // The kernel page can only be opened from the program page.
    pressOn ("EXIT");
    open ("KERN");
    EXPECT_EQ (sides().substr (0, 4), "(2)>");
}

struct MemoryEditing : EditRig
{
    void SetUp() override
    {
        boot();
        open ("MEMO");
    }

    void choose (int location)
    {
        // The bank holds the hundreds and the memory field the rest, each with 100 steps. Location
        // 307 becomes 3.5 / 100 and 7.5 / 100.
        turn (8, 2, (location / 100 + 0.5) / 100);
        turn (8, 3, (location % 100 + 0.5) / 100);
    }

    // An empty location has the name "0".
    std::string nameAt (int location) { return text (TextId::locationName, element (location)); }
    int current() { return core().getbi (IntId::currentLocation); }

    std::string libraryMenu()
    {
        // The menu belongs to the program page, so a call leaves the edit page, and the test goes
        // on from there.
        if (panel->page() != int (PageNumber::program))
            pressOn ("EXIT");

        std::string all;
        for (const auto& entry : panel->menu (0))
            all += entry + "\n";
        return all;
    }
};

TEST_F (MemoryEditing, writesTextsToTheProgramAndItsLocation)
{
    takeChanges();
    // The bracket is not taken into the name, where it would break the program's text, and the
    // category turns into capitals.
    enter (8, 5, "Ro<om");
    enter (14, 6, "ab");
    enter (8, 7, "Small");

    EXPECT_EQ (takeChanges(), "DESCRIPTION=Small NAME=Room SUBCATEGORY1=AB");
    // The location keeps texts of its own beside the program's, and the menu lists those, so every
    // edit has to reach both.
    EXPECT_EQ (nameAt (1), "Room");
    EXPECT_EQ (text (TextId::locationCategory, element (1, 1)), "AB");
    EXPECT_EQ (text (TextId::locationDescription, element (1)), "Small");
    EXPECT_EQ (row (6), "CAT:    AMP / AB  /");
    EXPECT_EQ (row (12), "  1 ROOM    Small");
    EXPECT_TRUE (holds (libraryMenu(), "2 AB\n4 3 1 - Room\n")) << libraryMenu();
}

TEST_F (MemoryEditing, keysGoToTheFieldThatWasClickedOnBeforeThemAlsoWithinOneCycle)
{
    // The click is only queued: no cycle runs before the keys follow, as when a user is faster
    // than the panel.
    const auto clickOn = [this] (std::int16_t column, std::int16_t row) {
        panel->send (PanelEvent::of (PressEvent { column, row }));
    };

    takeChanges();
    clickOn (8, 5);
    // The view leaves out the terminating zero that a loop over the plain literal would send as a
    // key.
    for (const auto key : "Chamber"sv)
        panel->send (PanelEvent::of (KeyEvent { key }));
    // The second click has to finish the first field's text, which no return has confirmed. The
    // first key after a click starts a text anew, so Chamber replaces Studio.
    clickOn (14, 6);
    panel->type ("ab\r");

    EXPECT_EQ (takeChanges(), "NAME=Chamber SUBCATEGORY1=AB");

    // Two clicks in a row: the keys go to the last one, and the name stays as it is.
    clickOn (8, 5);
    clickOn (14, 6);
    panel->type ("cd\r");
    EXPECT_EQ (takeChanges(), "SUBCATEGORY1=CD");
}

TEST_F (MemoryEditing, movesTheLoadedProgram)
{
    // Choosing only looks at a location: the bottom line shows the new number beside the program
    // that is still loaded.
    choose (307);
    EXPECT_EQ (row (2), "BANK:   3     < e m p t y >                        OVWRTE");
    EXPECT_EQ (row (12), "  307 STUDIO    A modulator of each kind");

    pressOn ("OVWRTE");
    EXPECT_EQ (takeReports(), "1");
    EXPECT_EQ (current(), 307);
    EXPECT_EQ (nameAt (307), "Studio");
    // The program has moved and was not copied, so its old location is empty.
    EXPECT_EQ (nameAt (1), "0");
    EXPECT_EQ (row (2), "BANK:   3     S t u d i o                          OVWRTE");
    EXPECT_TRUE (holds (libraryMenu(), "307")) << libraryMenu();
}

TEST_F (MemoryEditing, followsAMovedProgramWhereLoadsAreReportedInAdvance)
{
    configure ("<OPTIMISTICLOADFEEDBACK>1</OPTIMISTICLOADFEEDBACK>");
    // SetUp() has already booted without this setting, and only another boot takes it up.
    SetUp();
    choose (7);
    pressOn ("OVWRTE");
    // The new name must go to location 7: an edit that still went to the old place would bring
    // location 1 back.
    enter (8, 5, "Room");

    EXPECT_EQ (current(), 7);
    EXPECT_EQ (nameAt (7), "Room");
}

TEST_F (MemoryEditing, leavesLocation0AloneAndMovesNothingOntoItself)
{
    // The loaded program's own location is chosen at first, so there is nothing to move. Location
    // 0 then refuses both a move onto it and its deletion.
    pressOn ("OVWRTE");
    choose (0);
    pressOn ("OVWRTE");
    pressOn ("DELETE");
    EXPECT_EQ (takeReports(), "");

    // Location 0 is protected as a source too: its program cannot be moved away to 7.
    core().setbi (IntId::selectProgram, 0);
    choose (7);
    pressOn ("OVWRTE");
    EXPECT_EQ (takeReports(), "");
    EXPECT_EQ (nameAt (0) + nameAt (1) + nameAt (7), "InitStudio0");
}

TEST_F (MemoryEditing, deletesALocationAndGoesOnToTheNextWhenItIsTheLoadedOne)
{
    // Location 2 is not the loaded one, so the program plays on and the page stays at the emptied
    // place.
    choose (2);
    pressOn ("DELETE");
    EXPECT_EQ (nameAt (2), "0");
    EXPECT_EQ (current(), 1);
    EXPECT_EQ (row (3).substr (0, 9), "MEMORY: 2");

    // Now the loaded program goes. The next one is 3, since 2 was emptied just before.
    choose (1);
    pressOn ("DELETE");
    EXPECT_EQ (nameAt (1), "0");
    EXPECT_EQ (current(), 3);
    EXPECT_EQ (row (3).substr (0, 9), "MEMORY: 3");
    EXPECT_EQ (row (5), "NAME:   Hall");

    EXPECT_TRUE (holds (libraryMenu(), "Hall"));
    EXPECT_FALSE (holds (libraryMenu(), "Crunch"));
}

TEST_F (MemoryEditing, savesANewVersionOnlyAfterARename)
{
    const auto original = folder.read ("Programs/Studio.xml");
    // Without a rename this place is blank, and a press there must save nothing.
    panel->press (51, 9);
    EXPECT_EQ (takeReports(), "");

    enter (8, 5, "Room");
    // The rename brings up the row, with a file name made from the old one and a number.
    EXPECT_EQ (row (9), "NEW:    Studio_01                                  SAVEAS");

    enter (8, 9, "Booth");
    panel->press (8, 9);
    pressOn ("SAVEAS");
    EXPECT_EQ (panel->page(), int (PageNumber::program));
    EXPECT_EQ (current(), 5);
    // The rename belongs to the new program alone: location 1 has its old name again, and its file
    // below is unchanged.
    EXPECT_EQ (nameAt (1) + nameAt (5), "StudioRoom");
    EXPECT_TRUE (holds (folder.read ("Programs/Booth.xml"), "Room"));
    EXPECT_EQ (folder.read ("Programs/Studio.xml"), original);
}

struct ParameterEditing : EditRig
{
    void SetUp() override
    {
        boot();
        open ("PRMS");
    }

    // The first four slots: the label's first letter, in lower case when it is hidden.
    std::string order()
    {
        std::string letters;
        for (int slot = 0; slot < 4; ++slot)
        {
            // The dash makes front() valid for an empty label and stands for a free slot. It looks
            // the same in lower case, so such a slot reads "-" whether shown or hidden.
            const auto letter = (text (TextId::prmLabel, element (slot)) + "-").front();
            letters +=
                core().getbb (BoolId::prmShown, element (slot)) ? letter : char (std::tolower (letter));
        }
        return letters;
    }
};

TEST_F (ParameterEditing, moveAndSwitchThePrmThatWasPressed)
{
    // These columns lie just outside the two lists, whose lines are pressed at 4 to 30 and 39 to
    // 47 in these tests. Nothing is selected, so MVE DW has nothing to move.
    for (const auto column : { 3, 31, 38, 48 })
        panel->press (column, 2);
    pressOn ("MVE DW");
    EXPECT_EQ (order(), "DRh-");
    EXPECT_FALSE (holds (row (4), "EDIT"));

    panel->press (47, 2);
    pressOn ("VISIB");
    EXPECT_EQ (order(), "DRH-");

    // Column 30 still belongs to the first line, which selects Drive. Moving up from the first
    // slot swaps it with the last used one: DRH becomes HRD.
    panel->press (30, 2);
    pressOn ("MVE UP");
    EXPECT_EQ (order(), "HRD-") << "the order is a ring";
    pressOn ("MVE UP");
    EXPECT_EQ (order(), "HDR-");
    pressOn ("MVE DW");
    pressOn ("INVIS");
    EXPECT_EQ (order(), "HRd-");
    EXPECT_EQ (row (2).substr (34, 13), "3:      Drive");
    // Two visible PRMs are left, in rows 2 and 3, so the left half of row 4 is blank.
    EXPECT_EQ (row (4).substr (0, 34), std::string (34, ' '));

    // The selection has followed Drive through all the moves and now opens it in slot 3.
    pressOn ("EDIT");
    EXPECT_EQ (row (0).substr (0, 18), "  EditMode: PARM 3");
    EXPECT_EQ (row (2).substr (0, 15), "Label:    Drive");
}

TEST_F (ParameterEditing, selectNoOtherPrmThanTheOneThatWasPressedOnTheProgramPage)
{
    // With the first PRM hidden, lines on the program page no longer match slots. The press there
    // must not bring a selection into the list, neither by line nor by slot.
    panel->press (4, 2);
    pressOn ("INVIS");
    pressOn ("EXIT");
    panel->press (5, 9); // the first line, which has the second PRM
    open ("PRMS");
    EXPECT_FALSE (holds (row (4), "EDIT")) << "nothing is selected";
}

TEST_F (ParameterEditing, doTheSameForADragThatGoesFarEnough)
{
    struct Case
    {
        int column, row, x, y;
        std::string_view order;
    };

    // A vertical drag needs 7 pixels and a horizontal one 16; 6 and 15 do nothing. To the right
    // hides a PRM and to the left shows it, so -99 on a visible one has no effect. Each row starts
    // from the order that the row before it left.
    for (const auto& c : { Case { 4, 3, 15, -6, "DRh-" },
                           { 4, 3, 0, -7, "RDh-" },
                           { 4, 2, -99, 6, "RDh-" },
                           { 4, 2, 0, 7, "DRh-" },
                           { 4, 2, 16, 0, "dRh-" },
                           { 39, 2, -15, 0, "dRh-" },
                           { 39, 3, -16, 0, "dRH-" } })
    {
        panel->drag (c.column, c.row, c.x, c.y);
        EXPECT_EQ (order(), c.order) << c.x << ", " << c.y;
    }

    panel->setPointer (500, 500, false);
    panel->settle();
    EXPECT_EQ (order(), "dRH-") << "the drag has ended";
}

TEST_F (ParameterEditing, takeTypedTextsAndLimits)
{
    // This minimum has more digits than its field shows. It must survive the edits of the other
    // fields exactly.
    core().setbd (DoubleId::prmMinValue, 0.123456789, element (0));
    open ("PARM");
    takeChanges();

    struct Case
    {
        int column, row;
        std::string_view keys, changes;
    };

    // A leading blank is dropped. As the dot deletes, a comma types the decimal point, and N types
    // the minus sign. Entering nothing empties the key, which the page then shows as No.
    for (const auto& c : { Case { 10, 2, " Heat", "DISPLAY/PRM1/LABEL=Heat" },
                           { 40, 2, "dB", "DISPLAY/PRM1/UNIT=dB" },
                           { 10, 7, "x", "DISPLAY/PRM1/PREUNIT=x" },
                           { 40, 7, "k", "DISPLAY/PRM1/POSTUNIT=k" },
                           { 10, 7, "", "DISPLAY/PRM1/PREUNIT=" },
                           { 40, 8, "12,5", "DISPLAY/PRM1/MAXVALUE=12.5" },
                           { 10, 9, "N2", "DISPLAY/PRM1/BARMINVALUE=-2" },
                           { 40, 9, "9", "DISPLAY/PRM1/BARMAXVALUE=9" } })
    {
        enter (c.column, c.row, c.keys);
        EXPECT_EQ (takeChanges(), c.changes);
    }
    EXPECT_EQ (row (7), "Pre lb:   No                  Post lb:  k");
    EXPECT_EQ (core().getbd (DoubleId::prmMinValue, element (0)), 0.123456789);

    // Only an entry in the field itself replaces the long number.
    enter (10, 8, "1");
    EXPECT_EQ (takeChanges(), "DISPLAY/PRM1/MINVALUE=1");
}

// No press leads there without a selection, but a batch's answer can.
TEST_F (ParameterEditing, goBackToTheListWithoutASelection)
{
    // The load is a precondition, so a failure ends the test here. The answer then asks for the
    // page of a single PRM although none is selected, and the list has to open instead.
    ASSERT_TRUE (engine->panel().loadProgram (2));
    sendAction (engine->panel().handle(), { batch_key::answer, page_word::parameter });
    panel->settle();
    EXPECT_EQ (panel->page(), int (PageNumber::parameterList));
}
} // namespace
} // namespace test
