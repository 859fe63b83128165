// The master, MIDI, disk, about and test pages against a real engine.
#include "engine/panel/pages/common/field_bindings.h"
#include "tests/engine/panel/pages/page_rig.h"

#include <gtest/gtest.h>

#include <cmath>

namespace test
{
namespace
{
struct SettingsPage : PageRig, testing::Test
{
    void open (std::string_view button)
    {
        boot();
        pressButton (button);
    }

    void dragToTop (int column, int row) { panel->drag (column, row, 0, -100); }
    void dragToBottom (int column, int row) { panel->drag (column, row, 0, 100); }
};

using MasterPage = SettingsPage;

TEST_F (MasterPage, showsTheSettings)
{
    configure ("<FORCEOFFSET>1500</FORCEOFFSET><AHEADLENGTH>3000</AHEADLENGTH>");
    open ("MAST");
    EXPECT_SCREEN (R"(
  MasterMode    RTE: 5.804 ms                   44100 Hz
VERSION:     1.4.556 (Tesk17OG4 Ux64)     ABOUT     SAVE
                                                        T
MODE:        1 Guru           METERS:      2 Peak
COLOUR:      Vorlan Classic   QUALITY:     1 times
OPT TIMED:   3 FPU 2Mono      *L TIMED:    10.0 ms
OPT FREQD:   20IPPS 7z 2Mono  *L FREQD:    1.000 s
PROG RATE:   3.0 ms           *GUI RATE:   200.0 ms
*OFFSET:     1.5 ms           *AHEAD:      3.0 ms
KERNELS:     3  (2nd harm)    RATE CNV:    0 ms
*SCAN BOOT:  0 fast           *BOOT:       1 fast
GHOST MODE:  1 yes            *DSPBUFFER:  1024
LOADER PR:   1 lower          *SKIN:
  PROG      KERN    . MAST      MIDI      DISK
)");
}

TEST_F (MasterPage, eachFieldWritesItsVariableFromEndToEnd)
{
    extendSkin ("<FONTS><ELEMENT><FONTNAME>Green</FONTNAME></ELEMENT>"
                "<ELEMENT><FONTNAME>Amber</FONTNAME></ELEMENT></FONTS>");
    configure ("<HDIMMAX>7</HDIMMAX>");
    open ("MAST");
    const auto longestFreqd = std::floor (core().getbd (DoubleId::dspBufferTime));

    struct Case
    {
        int column, row;
        VariableId id;
        double bottom, top;
        VariableAddress address = {};
    };
    for (const auto& c : { Case { 43, 3, ShortId::meterType, 0, 8 },
                           { 13, 4, ShortId::fontColour, 0, 1 },
                           { 43, 4, ShortId::exportAudioQuality, 1, 5 },
                           { 13, 5, ShortId::optimisationLevel, 1, 26 },
                           { 43, 5, LongId::lengthLimit, 6000, 30'000, element (0) },
                           { 43, 6, LongId::lengthLimit, 6000, longestFreqd, element (1) },
                           { 13, 7, LongId::configuredProgramRate, 1000, 40'000 },
                           { 43, 7, LongId::guiRate, 5000, 150'000 },
                           { 13, 8, LongId::forceOffset, 500, 2000 },
                           { 43, 8, DoubleId::lookAhead, 0, 264e6 / 44100 }, // whole samples
                           { 13, 9, ShortId::unitLimit, 1, 7 },
                           { 43, 9, LongId::rateConversion, 0, 9'000'000 },
                           { 13, 10, BoolId::scanBoot, 0, 1 },
                           { 43, 10, BoolId::fastBoot, 0, 1 },
                           { 13, 11, BoolId::noDrop, 0, 1 },
                           { 43, 11, LongId::configuredDspBlockLength, 128, 8192 },
                           { 13, 12, ShortId::loaderPriority, 0, 4 } })
    {
        SCOPED_TRACE (row (c.row).substr (std::size_t (c.column - 13), 12));
        const auto held = [&] { return numberOf (readVariable (engine->panel().handle(), c.id, c.address)); };

        dragToTop (c.column, c.row); // a value beyond an end stays until the field has moved
        dragToBottom (c.column, c.row);
        EXPECT_EQ (held(), c.bottom);
        dragToTop (c.column, c.row);
        EXPECT_NEAR (held(), c.top, 1e-6);
    }
}

TEST_F (MasterPage, warnsOfAnAlgorithmThatCannotBeUsed)
{
    open ("MAST");
    panel->drag (13, 6, 0, 26);
    EXPECT_EQ (row (6).substr (0, 19), "OPT FREQD: ! 12CUDA");
    EXPECT_EQ (core().getbh (ShortId::defaultAlgorithm), 20);

    dragToTop (13, 6);
    EXPECT_EQ (row (6).substr (0, 19), "OPT FREQD:   26IPPS");
    EXPECT_EQ (core().getbh (ShortId::defaultAlgorithm), 26);
}

TEST_F (MasterPage, aBufferSizeShowsAsTheNextLowerOptionAndBeyondThemAsTheFirst)
{
    boot();
    for (const auto& [size, shown] :
         { std::pair { 100, "128" }, { 1000, "512" }, { 8192, "8192" }, { 16'384, "128" } })
    {
        core().setbl (LongId::configuredDspBlockLength, size);
        pressButton ("MAST");
        EXPECT_EQ (row (11).substr (43), shown);
        pressButton ("PROG");
    }
}

TEST_F (MasterPage, theSkinIsOneOfTheContainersBesideIt)
{
    open ("MAST");
    dragToTop (43, 12);
    EXPECT_EQ (text (TextId::skinName), "Plain") << "there is none to choose";

    folder.write ("Skins/Dark.V2S", "");
    folder.write ("Skins/Light.V2S", "");
    pressButton ("PROG");
    pressButton ("MAST");
    dragToTop (43, 12);
    EXPECT_EQ (text (TextId::skinName), "Light.V2S");
}

TEST_F (MasterPage, theModeLeadsToTheSimpleSetAndBackAndASaveKeepsIt)
{
    open ("MAST");
    dragToBottom (13, 3);
    dragToTop (13, 4);
    EXPECT_SCREEN (R"(
  MasterMode                                    44100 Hz
VERSION:     1.4.556 (Tesk17OG4 Ux64)               SAVE

MODE:        0 Simple
METERS:      8 TRUE RMS 17
COLOUR:      Vorlan Classic







  PROG    . MAST
)");

    pressOn ("SAVE");
    boot();
    EXPECT_EQ (panel->page(), 18);
    EXPECT_EQ (core().getbh (ShortId::meterType), 8);

    pressButton ("MAST");
    dragToBottom (13, 3);
    EXPECT_EQ (panel->page(), 19);
    dragToTop (13, 3);
    EXPECT_EQ (panel->page(), 2);
    EXPECT_TRUE (core().getbb (BoolId::fullPageSet));
}

TEST_F (MasterPage, theButtonThatLedToItMovesNoFieldWhileItIsHeld)
{
    boot();
    panel->setPointer (0, 0, true);
    panel->send (PanelEvent::of (PressEvent { 20, 13 }));
    panel->cycle (2);
    panel->setPointer (0, 100, true);
    panel->cycle (3);
    EXPECT_EQ (panel->page(), 2);
    EXPECT_EQ (row (3).substr (13, 6), "1 Guru");
}

using MidiPage = SettingsPage;

TEST_F (MidiPage, aTypedControllerIsAssignedAndSaved)
{
    open ("MIDI");
    panel->press (8, 4);
    panel->type ("64\r");
    EXPECT_SCREEN (R"(
  MidiMode                         BPM: 120
        Ctr:    Ch:     Val:                        SAVE
1:      127     16      0       <     Drive
2:      127     16      0       <     Resonance
3:      64      16      0       <     (-)
4:      127     16      0       <     (-)
5:      127     16      0       <     (-)
6:      127     16      0       <     (-)
7:      127     16      0       <     (-)
8:      127     16      0       <     (-)



  PROG      KERN      MAST    . MIDI      DISK
)");

    core().setbh (ShortId::selectMidiSlot, 2);
    EXPECT_EQ (core().getbi (IntId::midiSlotController), 64);
    EXPECT_EQ (core().getbi (IntId::midiSlotStatus), 176);
    EXPECT_FALSE (core().getbb (BoolId::midiSlotLearning));

    pressOn ("SAVE");
    open ("MIDI");
    EXPECT_EQ (row (4).substr (8, 3), "64 ");
}

TEST_F (MidiPage, aSlotLearnsTheNextController)
{
    open ("MIDI");
    panel->press (32, 3);
    EXPECT_EQ (row (3), "2:  ->  127     16      0             Resonance");

    const MidiEvent controller { 0, 0xB4, 7, 100 };
    engine->effect().processEvents ({ &controller, 1 });
    panel->cycle();
    EXPECT_EQ (highlighted (1).substr (0, 3), "IN_");

    panel->cycle();
    EXPECT_EQ (row (1).substr (0, 2), "  ");
    EXPECT_EQ (row (3), "2:      7       5       100     <     Resonance");
}

struct DiskPage : SettingsPage
{
    std::string choice() const { return row (3).substr (17, 5) + " " + row (4).substr (17); }
    std::string nameAt (int location) { return text (TextId::locationName, element (location)); }
    bool isUsed (int location)
    {
        return core().getbi (IntId::nextLocation, element (location, 1)) == location;
    }
};

TEST_F (DiskPage, opensOnAListThatIsNotTheBoots)
{
    open ("DISK");
    EXPECT_SCREEN (R"(
  DiskMode                                  MEM: 0.0 B
                                                    LOAD
                                                    CLEAR
SELECT LIBRARY:  B.xml                              SAVE
SELECT BANK:     100..199

LATENCY:         0
LOCAL MEM:       ~~~~~~~~~
SHARED MEM:      0.0 B
BUFFERS:         1024/128
VERSION:         UVirel 1.4.556
BRIDGE:          NULL                               ~~~ %
SERVER:          N/A
  PROG      KERN      MAST      MIDI    . DISK
)");
}

TEST_F (DiskPage, theBootListAndBank0GoTogether)
{
    open ("DISK");
    dragToTop (17, 4);
    EXPECT_EQ (choice(), "A.xml 000..099");
    panel->drag (17, 4, 0, 10);
    EXPECT_EQ (choice(), "B.xml 900..999");
    dragToBottom (17, 3);
    EXPECT_EQ (choice(), "A.xml 000..099");
    dragToTop (17, 3);
    EXPECT_EQ (choice(), "B.xml 100..199");
}

TEST_F (DiskPage, loadsSavesAndClearsABankAndTheMenuFollows)
{
    folder.write ("Lists/C.xml", folder.read ("Lists/B.xml"));
    open ("DISK");
    dragToTop (17, 3);
    ASSERT_EQ (choice(), "C.xml 100..199");
    const auto menuSize = panel->menu (0).size();
    pressOn ("LOAD");
    EXPECT_EQ (panel->page(), 4);
    EXPECT_EQ (takeReports(), "1");
    EXPECT_EQ (nameAt (100), "Plate");

    folder.write ("Lists/C.xml", "");
    dragToTop (17, 3);
    pressOn ("SAVE");
    EXPECT_NE (folder.read ("Lists/C.xml").find ("Plate.xml"), std::string::npos);

    pressButton ("PROG");
    EXPECT_EQ (panel->menu (0).size(), menuSize + 1);

    pressButton ("DISK");
    pressOn ("CLEAR");
    EXPECT_FALSE (isUsed (100));
}

TEST_F (DiskPage, neitherAnEmptyBankIsSavedNorOneOverAListOfAnAddonMenu)
{
    folder.write ("Lists/C.xml", "");
    open ("DISK");
    dragToTop (17, 3);
    ASSERT_EQ (choice(), "C.xml 100..199");
    pressOn ("SAVE");
    EXPECT_EQ (row (3).substr (46), "N/A   SAVE") << "the bank is empty";

    pressButton ("PROG");
    pressButton ("DISK");
    ASSERT_EQ (choice(), "B.xml 100..199");
    EXPECT_EQ (row (3).substr (46), "      SAVE");
    pressOn ("LOAD");
    takeReports();

    const auto before = folder.read ("Lists/B.xml");
    pressOn ("SAVE");
    EXPECT_EQ (row (3).substr (46), "N/A   SAVE");
    EXPECT_EQ (takeReports(), "");
    EXPECT_EQ (folder.read ("Lists/B.xml") + folder.read ("Lists/C.xml"), before);
}

TEST_F (DiskPage, theBootListIsOverwrittenOnlyByBank0WhichIsNeverLoadedOrCleared)
{
    const auto before = folder.read ("Lists/A.xml");
    open ("DISK");
    pressOn ("LOAD");
    std::filesystem::remove (folder.path ("Lists/B.xml"));
    pressButton ("PROG");
    pressButton ("DISK");
    ASSERT_EQ (choice(), "A.xml 100..199");
    takeReports();
    pressOn ("SAVE");

    dragToTop (17, 4);
    pressOn ("LOAD");
    pressOn ("CLEAR");
    EXPECT_EQ (takeReports(), "");

    pressOn ("SAVE");
    EXPECT_NE (folder.read ("Lists/A.xml"), before);
    boot();
    EXPECT_EQ (nameAt (4), "Plate");
}

TEST_F (DiskPage, withoutAnyListThereIsNothingToLoadOrSave)
{
    boot();
    std::filesystem::remove (folder.path ("Lists/A.xml"));
    std::filesystem::remove (folder.path ("Lists/B.xml"));
    pressButton ("DISK");
    pressOn ("LOAD");
    pressOn ("SAVE");
    dragToTop (17, 4);
    pressOn ("SAVE");
    EXPECT_EQ (takeReports(), "");
    EXPECT_EQ (choice(), "      000..099");
}

TEST_F (SettingsPage, nothingChangesWhenPagesAreOpenedAndTheirFieldsClickedOn)
{
    // None of these can be shown by its field.
    configure ("<METERTYPE>-1</METERTYPE><FONTCOLOUR>9</FONTCOLOUR><LTIMED>50001</LTIMED><OTIMED>40</OTIMED>"
               "<DSPBUFFER>1000</DSPBUFFER><LOADERPRIORITY>7</LOADERPRIORITY>");
    folder.write ("Skins/Other.V2S", "");
    boot();

    const auto state = [&]
    {
        core().setbv (CommandId::saveSetup);
        return text (TextId::programDocument) + folder.read ("ORVANTHELIUM.XML");
    };
    const auto clickOn = [&] (int page, std::initializer_list<int> columns, int firstRow, int lastRow)
    {
        for (auto y = firstRow; y <= lastRow; ++y)
            for (const auto x : columns)
                panel->press (x, y);
        EXPECT_EQ (panel->page(), page);
    };

    const auto before = state();
    clickOn (0, { 12, 30 }, 2, 12);
    pressButton ("MAST");
    clickOn (2, { 13, 43 }, 3, 12);
    pressButton ("MIDI");
    clickOn (3, { 8 }, 2, 9);
    pressButton ("DISK");
    clickOn (4, { 17 }, 3, 4);
    EXPECT_EQ (state(), before);

    pressButton ("MAST");
    dragToBottom (13, 3);
    const auto inSimpleSet = state();
    pressButton ("PROG");
    clickOn (18, { 12, 30 }, 2, 12);
    pressButton ("MAST");
    clickOn (19, { 13 }, 3, 5);
    EXPECT_EQ (state(), inSimpleSet);
}

TEST_F (SettingsPage, theAboutPageLeadsBackToTheMasterPage)
{
    open ("MAST");
    pressOn ("ABOUT");
    EXPECT_EQ (row (0), "  AboutPage      UVirel 1.4.556                     EXIT");
    EXPECT_EQ (row (13), ". ABOUT");
    pressOn ("EXIT");
    EXPECT_EQ (panel->page(), 2);
}

struct StressPage : SettingsPage
{
    StressPage()
    {
        open ("MAST");
        panel->send (PanelEvent::of (PressEvent { 56, 2 }));
        panel->cycle();
    }

    // Cycles up to the end of the next load.
    int nextLoaded()
    {
        for (const platform::Deadline deadline (10'000);
             takeReports().find ('1') == std::string::npos && deadline.millisecondsLeft() > 0;)
            panel->cycle();
        return core().getbi (IntId::currentLocation);
    }

    // Between two loads there is no time to let a drag settle.
    void moveToBottom (std::int16_t row)
    {
        panel->setPointer (0, 0, true);
        panel->send (PanelEvent::of (PressEvent { 12, row }));
        panel->cycle();
        panel->setPointer (0, 100, true);
        panel->cycle();
        panel->setPointer (0, 0, false);
    }
};

TEST_F (StressPage, loadsTheNextProgramInEveryTenthCycle)
{
    panel->cycle (9);
    EXPECT_EQ (takeReports(), "");
    const auto lines = screen();
    EXPECT_EQ (ScreenLines (lines.begin(), lines.begin() + 4),
               (ScreenLines { "  TestMode: Stress                                  EXIT",
                              "Current:    1/Studio", "Period :    10", "Cycle  :    2000" }));

    panel->cycle();
    EXPECT_EQ (takeReports(), "0");
    for (const auto expected : { 2, 3, 4, 0, 1 })
        EXPECT_EQ (nextLoaded(), expected);

    moveToBottom (3);
    EXPECT_EQ (nextLoaded(), 1) << "the walk now ends there";
}

TEST_F (StressPage, canBeLeftEvenWhenEveryCycleLoads)
{
    moveToBottom (2);
    nextLoaded();
    nextLoaded();
    panel->send (PanelEvent::of (PressEvent { 52, 0 }));
    panel->settle();
    EXPECT_EQ (panel->page(), 2);
}
} // namespace
} // namespace test
