// The list pages of both sets against a real engine. No button leads to them: a program request ends there.
#include "tests/engine/panel/pages/page_rig.h"

#include <gtest/gtest.h>

namespace test
{
namespace
{
struct ListPage : PageRig, testing::Test
{
    void open()
    {
        boot();
        panel->request (1);
        takeReports();
    }

    // The programs of the first column, with a blank behind each.
    std::string listed() const
    {
        std::string names;
        for (int index = 1; index <= 11; ++index)
            if (const auto line = row (index); ! line.empty() && line.front() != ' ')
                names += line.substr (0, line.find (' ')) + " ";
        return names;
    }

    int current() { return core().getbi (IntId::currentLocation); }
};

TEST_F (ListPage, showsTheSelectedCategoryAndLoadsThePressedProgram)
{
    open();
    EXPECT_SCREEN (R"(
  ListMode      RTE: 5.804 ms          <<    >>     ALL
Studio                                        ^  0   AMP
Crunch                                        |  1   REV
                                              |
                                              |
                                              |
                                              |
                                              |
                                              |
                                              |
                                              |
                                              v
  1 AMP/STUDIO    A modulator of each kind
  PROG      KERN      MAST      MIDI      DISK
)");

    pressOn ("REV");
    EXPECT_EQ (listed(), "Hall Plate ");

    panel->press (3, 3);  // an empty row
    panel->press (42, 1); // where the third column would be
    EXPECT_EQ (takeReports(), "");

    pressOn ("Plate");
    EXPECT_EQ (std::pair (panel->page(), current()), std::pair (1, 4));
    EXPECT_EQ (takeReports(), "01");
    EXPECT_EQ (highlighted (2), "Plate           ________________________________ 1   REV ");
}

TEST_F (ListPage, aSecondPressOpensACategoryThatHasOthersBelow)
{
    open();
    panel->press (50, 1);
    EXPECT_EQ (listed(), "Crunch ");
    pressOn ("TUB");
    pressOn ("TUB"); // nothing is below it
    EXPECT_EQ (listed(), "Studio ");

    pressOn ("UP");
    EXPECT_EQ (listed(), "Studio Crunch ");
    EXPECT_EQ (row (2).substr (48), " 1   REV");
}

TEST_F (ListPage, opensThreeLevelsAndNoMore)
{
    folder.write ("Programs/Crunch.xml",
                  "<PROGRAM><NAME>Crunch</NAME><CATEGORY>AMP</CATEGORY><A1></A1>"
                  "<SUBCATEGORY1>TUB</SUBCATEGORY1><SUBCATEGORY2>HOT</SUBCATEGORY2></PROGRAM>");
    open();
    for (const auto category : { "AMP", "TUB", "HOT", "HOT" })
        pressOn (std::string ("  ") + category);
    EXPECT_EQ (listed(), "Crunch ");

    pressOn ("UP");
    EXPECT_EQ (row (1).substr (48), " 0   TUB");
    EXPECT_EQ (listed(), "Studio Crunch ");
}

TEST_F (ListPage, aPositionBehindTheCategorysLastProgramShowsItFromItsStart)
{
    boot();
    panel->press (12, 2);
    panel->type ("4\r");
    panel->send (PanelEvent::of (ProgramRequestEvent { .program = 1, .memory = 1 }));
    for (const platform::Deadline deadline (30'000); panel->page() != 1 && deadline.millisecondsLeft() > 0;)
        panel->cycle(), platform::sleepMilliseconds (1);

    EXPECT_EQ (listed(), "Studio Crunch ") << "already in its first cycle";
}

TEST_F (ListPage, allProgramsStartWithLocation0)
{
    open();
    pressOn ("ALL");
    EXPECT_EQ (listed(), "Init Studio Crunch Hall Plate ");

    pressOn ("CATEG");
    pressOn ("REV");
    pressOn ("ALL");
    EXPECT_EQ (listed(), "Init Studio Crunch Hall Plate ");
    pressOn ("CATEG");
    EXPECT_EQ (listed(), "Hall Plate ");
}

TEST_F (ListPage, withoutAnyCategoryEveryProgramIsListed)
{
    folder.write ("Programs/Bare.xml", "<PROGRAM><NAME>Bare</NAME><A1></A1></PROGRAM>");
    folder.write ("Lists/A.xml",
                  "<SETUP><PROGRAM><SEQUENCE>0</SEQUENCE><FILENAME>Init.xml</FILENAME></PROGRAM>"
                  "<PROGRAM><SEQUENCE>1</SEQUENCE><FILENAME>Bare.xml</FILENAME></PROGRAM></SETUP>");
    open();
    EXPECT_EQ (listed(), "Init Bare ");
}

TEST_F (ListPage, turnsAScreenOfProgramsAtATime)
{
    listManyPrograms (40);
    open();
    pressOn ("ALL");
    EXPECT_EQ (row (1), "P0                  P11                 P22");
    EXPECT_EQ (row (2), "P1                  P12                 P23");

    for (const auto& [spot, first] :
         { std::pair { ">>", "P33" }, { "<<", "P0 " }, { ">>", "P33" }, { ">>", "P0 " } })
    {
        pressOn (spot);
        EXPECT_EQ (row (1).substr (0, 3), first) << spot;
    }

    pressOn ("P23");
    EXPECT_EQ (current(), 23);
}

TEST_F (ListPage, theCategoriesScrollToTheirEndsAndNoFurther)
{
    listManyPrograms (13);
    open();
    for (const auto& [arrowRow, first] :
         { std::pair { 1, "C00" }, { 11, "C01" }, { 11, "C02" }, { 11, "C02" } })
    {
        panel->press (46, arrowRow);
        EXPECT_EQ (row (1).substr (53), first);
    }

    panel->press (47, 11);
    EXPECT_EQ (listed(), "P12 ");
    panel->press (46, 1);
    EXPECT_EQ (row (1).substr (53), "C01");
}

TEST_F (ListPage, theSimpleSetsKeepsToTheTopLevel)
{
    configure ("<MODE>0</MODE>");
    open();
    panel->press (50, 1);
    panel->press (52, 0);
    EXPECT_SCREEN (R"(
  ListMode      RTE: 5.804 ms          <<    >>
Studio                                        ^  0   AMP
Crunch                                        |  1   REV
                                              |
                                              |
                                              |
                                              |
                                              |
                                              |
                                              |
                                              |
                                              v
  1 AMP/STUDIO    A modulator of each kind
  PROG      MAST
)");

    pressOn ("REV");
    pressOn ("Hall");
    EXPECT_EQ (std::pair (panel->page(), current()), std::pair (17, 3));
}
} // namespace
} // namespace test
