// The program pages of both sets, their PRM lines and their menus, against a real engine.
#include "engine/panel/pages/common/prm_lines.h"
#include "engine/panel/pages/programs/library_menu.h"
#include "engine/runtime/text/text_editing.h"
#include "tests/engine/panel/pages/page_rig.h"

#include <gtest/gtest.h>

namespace test
{
namespace
{
struct ProgramPage : PageRig, testing::Test
{
    int current() { return core().getbi (IntId::currentLocation); }
    double mix (int index) { return core().getbd (DoubleId::parameterBase, element (index)); }

    void changeStudio (std::string_view old, std::string_view replacement)
    {
        folder.write ("Programs/Studio.xml",
                      replaceAll (folder.read ("Programs/Studio.xml"), old, replacement));
    }
};

TEST_F (ProgramPage, showsTheLoadedProgram)
{
    boot();
    EXPECT_SCREEN (R"(
  ProgMode      SMP: 44100     KRN: 3       PRF:~~~ %   L
                                         SAVE      RELOAD
S t u d i o 1                            ECONO     BYPASS
                                        <  00  >   EDIT

DSC: A modulator of each kind
FRT: 44100 Hz -> 44100 Hz

GAIN IN:    -6.020 dB        GAIN OUT:   0.0000 dB
1 DRIVE:    ## 3.2500
2 RESONANCE:# 12.50k Hz


. PROG      KERN      MAST      MIDI      DISK
)");
}

TEST_F (ProgramPage, tellsOfConvertedFilesAndOfARateThatHasChangedSince)
{
    auto kernel = folder.read ("Kernels/Decay.wav");
    folder.write ("Kernels/Decay.wav", kernel.replace (24, 2, "\x80\xBB")); // its rate: 48000
    boot();
    EXPECT_EQ (row (3).substr (0, 13), std::string (12, ' ') + "c");
    EXPECT_EQ (row (6), "FRT: 48000 Hz -> 44100 Hz");

    core().setbi (IntId::sampleRate, 96'000);
    panel->cycle();
    EXPECT_EQ (row (6), "FRT: 48000 Hz -> 44100 Hz <-");
}

TEST_F (ProgramPage, aTypedNumberIsLoadedUnlessItIsTheCurrentOne)
{
    boot();
    for (const auto* view : { "panel", "list" })
    {
        SCOPED_TRACE (view);
        takeReports();
        panel->press (12, 3);
        EXPECT_TRUE (row (2).starts_with ("S t u d i o ....")) << row (2);
        panel->type ("1\r");
        EXPECT_EQ (takeReports(), "");

        panel->press (12, 2);
        panel->type ("3\r");
        EXPECT_EQ (takeReports(), "061");
        EXPECT_TRUE (row (2).starts_with ("H a l l 3   ")) << row (2);

        panel->press (8, 2);
        panel->type ("1\r");
        panel->press (55, 0);
    }
}

TEST_F (ProgramPage, aTwoStateSpotNamesWhatAPressWillDo)
{
    boot();
    pressOn ("BYPASS");
    pressOn ("ECONO");
    EXPECT_TRUE (core().getbb (BoolId::bypass));
    EXPECT_TRUE (core().getbb (BoolId::forceOt2));
    EXPECT_EQ (core().getbh (ShortId::optimisationLevel), 3);

    pressOn ("PROCSS");
    pressOn ("NORMAL");
    EXPECT_FALSE (core().getbb (BoolId::bypass));
    EXPECT_FALSE (core().getbb (BoolId::forceOt2));
}

TEST_F (ProgramPage, aDragOnAPrmLineMovesItsMix)
{
    boot();
    panel->drag (5, 10, 0, -10);
    EXPECT_NEAR (mix (1), 0.37, 1e-9);
    EXPECT_EQ (row (10), "2 RESONANCE:#= 18.50k Hz");

    panel->drag (5, 10, 0, 0);
    panel->drag (30, 0, 0, -10); // no line, and neither is the next
    panel->drag (30, 6, 0, -10);
    panel->drag (35, 9, 0, -10); // the fifth line, which has no PRM
    EXPECT_NEAR (mix (0), 0.5, 1e-9);
    EXPECT_NEAR (mix (1), 0.37, 1e-9);

    // A quick click, whose release no cycle sees, before a drag that begins beside the lines.
    panel->setPointer (0, 0, true);
    panel->send (PanelEvent::of (PressEvent { 5, 10 }));
    panel->cycle();
    panel->drag (30, 6, 0, -10);
    EXPECT_NEAR (mix (1), 0.37, 1e-9);

    EXPECT_EQ (highlighted (9), "1");
    panel->setPointer (0, 0, true);
    panel->send (PanelEvent::of (PressEvent { 5, 9 }));
    panel->cycle (2);
    EXPECT_EQ (highlighted (9), "__DRIVE:    ## 3.2500      ");
}

TEST_F (ProgramPage, theFifthPrmStandsInTheRightColumn)
{
    std::string prms;
    for (const std::string number : { "4", "5", "6" })
        prms += "<PRM" + number + "><A>MIX1</A><B>0</B><FUN>a+b</FUN><LABEL>P" + number
                + "</LABEL><PREUNIT>1:</PREUNIT><MINVALUE>0</MINVALUE><MAXVALUE>8</MAXVALUE>"
                + (number == "6" ? "<PRELABEL>1</PRELABEL>" : "") + "</PRM" + number + ">";
    changeStudio ("</DISPLAY>", prms + "</DISPLAY>");
    boot();

    EXPECT_EQ (row (11), "P4:         ## 1:4.00");
    panel->drag (29, 9, 100, 0);
    EXPECT_EQ (row (9), "1 DRIVE:    ##= 4.0300       1 P6:       ##= 1:4.96");
}

TEST_F (ProgramPage, aReloadDropsTheEditsAndASaveKeepsThem)
{
    boot();
    core().setbs (TextId::programDescription, "Dropped");
    pressOn ("RELOAD");
    EXPECT_EQ (row (5), "DSC: A modulator of each kind");
    EXPECT_EQ (takeReports(), "61");

    core().setbs (TextId::programDescription, "Kept");
    pressOn ("SAVE");
    boot();
    EXPECT_EQ (row (5), "DSC: Kept");
}

TEST_F (ProgramPage, aProgramCanLockTheEditPages)
{
    boot();
    pressOn ("EDIT");
    EXPECT_EQ (panel->page(), 6);

    panel->choose (1, "List B");
    ASSERT_EQ (text (TextId::programName), "Plate");
    pressOn ("EDIT");
    EXPECT_EQ (panel->page(), 0);
}

TEST_F (ProgramPage, theArrowsChooseAProcessorWhereThatIsAllowed)
{
    configure ("<EDITVDSP>1</EDITVDSP><SETUPS>2</SETUPS>");
    boot();
    ASSERT_EQ (core().getbh (ShortId::instanceCount), 2);

    for (const auto& [column, shown] : { std::pair { 40, "01" }, { 47, "02" }, { 47, "02" }, { 40, "01" } })
    {
        panel->press (column, 3);
        EXPECT_EQ (row (3).substr (43, 2), shown);
    }
}

TEST_F (ProgramPage, theListViewLoadsThePressedProgram)
{
    boot();
    panel->press (55, 0);
    EXPECT_SCREEN (R"(
  ProgMode  RTE: 5.804 ms   MEM: 0.0 B      44100 Hz    V
                                    ^ 0   Init
S t u d i o 1                       | 1   Studio
                                    | 2   Crunch
                                    | 3   Hall
A modulator of each kind            | 4   Plate
44100 Hz -> 44100 Hz                |
                                    |
GAINS:      -6.020 dB    0.0000 dB  |
1 DRIVE:    ### 3.2500              |
2 RESONANCE:#= 12.50k Hz            |
                                    |
                                    v
. PROG      KERN      MAST      MIDI      DISK
)");

    takeReports();
    panel->press (40, 2); // the current one
    panel->press (40, 9); // an empty row, beside a PRM line
    EXPECT_EQ (takeReports(), "");

    pressOn ("Crunch");
    EXPECT_EQ (current(), 2);
    EXPECT_EQ (takeReports(), "061");
    EXPECT_EQ (highlighted (3), std::string (37, '_') + " 2   Crunch          ");
}

TEST_F (ProgramPage, theListViewScrollsByFiveRoundTheLibrary)
{
    listManyPrograms (13);
    boot();
    panel->press (55, 0);

    for (const auto& [arrowRow, top] : { std::pair { 12, "5   P5" }, { 12, "10  P10" }, { 1, "5   P5" } })
    {
        panel->press (36, arrowRow);
        EXPECT_EQ (row (1).substr (38), top);
    }
    EXPECT_EQ (row (12).substr (38), "3   P3");
}

TEST_F (ProgramPage, theSimpleSetsHasOnlyTheBypass)
{
    configure ("<MODE>0</MODE>");
    boot();
    EXPECT_SCREEN (R"(
  ProgMode      SMP: 44100     KRN: 3           PRF:~~~ %
                                                   BYPASS
S t u d i o 1


DSC: A modulator of each kind
FRT: 44100 Hz -> 44100 Hz

GAIN IN:    -6.020 dB        GAIN OUT:   0.0000 dB
1 DRIVE:    ## 3.2500
2 RESONANCE:# 12.50k Hz


. PROG      MAST
)");
    EXPECT_EQ (panel->menu (0).size(), 11u);
    EXPECT_EQ (panel->menu (1).size(), 0u);

    pressOn ("BYPASS");
    EXPECT_TRUE (core().getbb (BoolId::bypass));

    panel->press (12, 2);
    panel->type ("2\r");
    EXPECT_EQ (std::pair (panel->page(), current()), std::pair (18, 2));
    EXPECT_EQ (takeReports(), "01");
}

TEST_F (ProgramPage, afterALibraryReloadItHandsOverToTheLonePage)
{
    boot();
    core().getbb (BoolId::testLibraryReload);
    pressButton ("MIDI");
    pressButton ("PROG");
    EXPECT_EQ (panel->page(), 20);
    EXPECT_EQ (takeReports(), "");
    EXPECT_EQ (row (1), std::string (51, ' ') + "BYPASS");
    EXPECT_EQ (row (13), ". PROG");
}

TEST_F (ProgramPage, onACompactScreenItHasNoHeaderAndNoControls)
{
    extendSkin ("<GLOBAL><DISPLAYMINICHARSY>7</DISPLAYMINICHARSY></GLOBAL>");
    boot();
    EXPECT_SCREEN (R"(
S t u d i o 1
                                                   RELOAD

DSC: A modulator of each kind
FRT: 44100 Hz -> 44100 Hz


)");
}

TEST_F (ProgramPage, publishesTheLibraryAndTheAddOnsAsMenus)
{
    boot();
    EXPECT_EQ (panel->menu (0),
               (ScreenLines { "0 0 LST", "1 -1 0 - Init", "2 -1 AMP", "3 2 TUB", "4 3 1 - Studio", "5 2 FET",
                              "6 5 2 - Crunch", "7 -1 REV", "8 7 3 - Hall", "9 7 4 - Plate", "10 0 " }));
    EXPECT_EQ (panel->menu (1), (ScreenLines { "0 0 LST", "1 -1 List A", "2 -1 List B", "3 0 " }));

    MenuRecord record;
    engine->effect().getProperty (PortCode::firstMenuRecord, 0,
                                  std::as_writable_bytes (std::span (&record, 1)));
    EXPECT_EQ (record.anchor, (std::array<std::int16_t, 4> { 0, 2, 11, 2 }));

    EXPECT_TRUE (panel->choose (0, "3 - Hall"));
    EXPECT_EQ (current(), 3);
    EXPECT_EQ (panel->menu (0).back(), "10 0 3 - Hall");
}

TEST_F (ProgramPage, theLibrarysMenuFollowsAnAddOnListAndARestore)
{
    const auto offers = [&] (std::string_view program)
    { return std::ranges::any_of (panel->menu (0), [=] (auto& line) { return line.ends_with (program); }); };

    boot();
    EXPECT_TRUE (panel->choose (1, "List B"));
    EXPECT_TRUE (offers ("1 - Plate"));

    panel->choose (0, "3 - Hall");
    EXPECT_FALSE (panel->choose (1, "List A")) << "it leaves the loaded program alone";
    EXPECT_TRUE (offers ("1 - Studio"));

    engine->panel().restoreState ([&] { core().setbs (TextId::locationName, "Room", element (1)); });
    panel->settle();
    EXPECT_TRUE (offers ("1 - Room"));
}

TEST_F (ProgramPage, aPresetIsLoadedByItsEntryWithOrWithoutANumber)
{
    folder.write ("Presets/Lists/A.xml",
                  "<SETUP><PROGRAM><SEQUENCE>0</SEQUENCE><FILENAME>Soft.xml</FILENAME></PROGRAM></SETUP>");
    folder.write ("Presets/Programs/Soft.xml", "<SETUP><SELECTEDPROGRAM>3</SELECTEDPROGRAM></SETUP>");
    configure ("<PRESETSUBPATH>Presets/</PRESETSUBPATH><PRESETSMENUTYPE>2</PRESETSMENUTYPE>");
    extendSkin ("<GLOBAL><PRESETSMENUMINX>1</PRESETSMENUMINX></GLOBAL>");

    for (const auto& [keys, entry] : { std::pair { "", "Soft" }, { "<COREH>1</COREH>", "0 - Soft" } })
    {
        configure (keys);
        boot();
        EXPECT_EQ (panel->menu (0).at (1), std::string ("1 -1 ") + entry);
        panel->choose (0, entry);
        EXPECT_EQ (current(), 3) << entry;
    }
}

TEST_F (ProgramPage, aTranslatedCategoryKeepsItsKeyInTheMenu)
{
    folder.write ("Words/Words.xml", "<DICTIONARY><CATEGORY><REV>Reverbs</REV></CATEGORY></DICTIONARY>");
    configure (
        "<DICTIONARYSUBPATH>Words/</DICTIONARYSUBPATH><DICTIONARYROMNAME>Words.xml</DICTIONARYROMNAME>");
    boot();
    EXPECT_EQ (panel->menu (0).at (7), "7 -1 Reverbs (REV)");
}

TEST_F (ProgramPage, aNumberOfFourDigitsTakesTheBlankInFrontOfItsRow)
{
    boot();
    pressOn ("EDIT");
    panel->drag (8, 2, 0, -10);
    pressOn ("OVWRTE");
    pressOn ("EXIT");
    panel->press (55, 0);
    EXPECT_EQ (row (1).substr (36), "^1201 Studio");
    EXPECT_EQ (row (2).substr (36), "| 0   Init");
}

TEST (LibraryMenu, comesFromWhereTheSettingsSay)
{
    const std::string presetsMenu = "<GLOBAL><PRESETSMENUMINX>1</PRESETSMENUMINX></GLOBAL>";
    struct Case
    {
        std::string keys, skinKeys;
        const char* firstLine; // the trailer, when the menu is empty; null when it isn't published
    };
    for (const auto& c : { Case { "<COREH>1</COREH>", "", "1 -1 AMP (AMP)" },
                           { "", presetsMenu, "1 -1 0 - Soft" },
                           { "<COREH>1</COREH>", presetsMenu, "1 -1 0 - Soft" },
                           { "<LAZYSCANMENU>1</LAZYSCANMENU>", "", "1 0 " },
                           { "<BROWSER>1</BROWSER>", "", nullptr },
                           { "", "<EDIT>1</EDIT>", nullptr } })
    {
        SCOPED_TRACE (c.keys + c.skinKeys);
        PageRig rig;
        rig.folder.write (
            "Presets/Lists/A.xml",
            "<SETUP><PROGRAM><SEQUENCE>0</SEQUENCE><FILENAME>Soft.xml</FILENAME></PROGRAM></SETUP>");
        rig.folder.write ("Presets/Programs/Soft.xml", "<SETUP><SELECTEDPROGRAM>1</SELECTEDPROGRAM></SETUP>");
        rig.configure ("<PRESETSUBPATH>Presets/</PRESETSUBPATH>" + c.keys);
        rig.extendSkin (c.skinKeys);
        rig.boot();

        if (c.firstLine == nullptr)
            EXPECT_TRUE (rig.panel->menu (0).empty());
        else
            EXPECT_EQ (rig.panel->menu (0).at (1), c.firstLine);
    }
}

TEST (LibraryMenu, onlyACategoryOpensASubMenuOfItsDocument)
{
    PopupMenu menu;
    buildSetupMenu ("<OTHER><NAME>no</NAME></OTHER>", menu.menuRoot());
    buildSetupMenu ("<SETUP>1</SETUP></SETUP>", menu.menuRoot());
    buildSetupMenu ("<SETUP><NODE><CATEGORY>A</CATEGORY>"
                    "<NODE><NAME>one</NAME><NODE><NAME>beside</NAME></NODE></NODE></NODE>"
                    "<OTHER><NAME>no</NAME></OTHER><NODE><NODE><NAME>top</NAME></NODE></NODE></SETUP>",
                    menu.menuRoot());

    std::string lines;
    for (const auto& entry : menu.table ("", ""))
        lines += std::to_string (entry.parent) + std::string (entry.textView()) + " ";
    EXPECT_EQ (lines, "0 -1A 1one 1beside -1top 0 ");
}

TEST_F (ProgramPage, prmsAreFoundNamedAndMovedAmongTheirOwnKind)
{
    changeStudio ("<FUN>a+b</FUN><LABEL>Hidden</LABEL>", "<FUN>min(a,b)</FUN>");
    boot();
    auto& handle = engine->panel().handle();

    EXPECT_EQ (findPrm (handle, 0, false), 2);
    EXPECT_EQ (findPrm (handle, 2), -1);
    EXPECT_EQ (prmCaption (handle, 1).view(), "Resona..");
    EXPECT_EQ (prmCaption (handle, 2).view(), "<min(..>");
    EXPECT_EQ (prmCaption (handle, 16).view(), "UNDEFINED");

    EXPECT_EQ (movePrm (handle, 0, true), 1); // round the ring, past the hidden ones
    EXPECT_EQ (prmCaption (handle, 1).view(), "Drive");
    EXPECT_EQ (prmSlot (handle, 0), 1);

    handle.setbs (TextId::prmPreLabel, "9", element (0));
    EXPECT_EQ (prmSlot (handle, 0), -1);
}
} // namespace
} // namespace test
