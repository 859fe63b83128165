// Reading programs of every kind, and the scan that finds them.
#include "engine/library/reading/file_finder.h"
#include "engine/runtime/files/paths.h"
#include "tests/engine/library/library_fixture.h"
#include "tests/engine/runtime/log/captured_log.h"

namespace vorlan
{
using namespace test;
using Programs = LibraryFixture;
using Scan = LibraryFixture;

namespace
{
Texts categoriesAt (ProgramLibrary& library, int index)
{
    return { library.locationCategory (index, 0).text(), library.locationCategory (index, 1).text(),
             library.locationCategory (index, 2).text() };
}
} // namespace

TEST_F (Programs, aNameWithoutExtensionIsPackedWhereSuchAFileIsInAnyDataFolder)
{
    settings.alternativeDataPaths = { folder.path ("missing/"), folder.path ("more/") };
    addProgram ("Both.xml", program ("Loose"));
    folder.write ("more/programs/BOTH.V2P",
                  packed ("Both", program ("Packed", "", tag ("VECTORFILENAME", "Shared"))));
    addProgram ("my.dir/prog.XML", program ("Dotted", "", tag ("VECTORFILENAME", "Unread")));

    for (const bool deferred : { false, true })
    {
        const auto library =
            withList (list (entry (0, "my.dir/prog") + entry (1, "Both") + entry (2, "Both.v2p")),
                      { .deferred = deferred });
        EXPECT_EQ (library->locationOriginalFileName (0), "my.dir/prog.xml");
        EXPECT_EQ (library->locationVectorFile (0), "Vectors/my.dir/prog.v2v");

        library->loadLocation (1);
        EXPECT_EQ (library->locationName (1), "Packed");
        EXPECT_EQ (library->locationExtraText (1), folder.path ("more/Programs/Both.v2p"));
        EXPECT_TRUE (library->isLocationPacked (1));
        EXPECT_FALSE (library->hasContainerPath (1));
        EXPECT_EQ (library->locationVectorFile (2, true), "Shared.v2v");
    }
}

TEST_F (Programs, oneInASetupContainerStandsUnderVruHoweverOftenItIsRead)
{
    addBank ("Bank.v2s", { { "Programs/Lead.v2p",
                             packed ("Lead", program ("Lead", "Synth", tag ("SUBCATEGORY1", "Mono"))) },
                           { "Bare.v2p", packed ("Bare", program ("Bare")) } });
    const auto library = withList (list (entry (0, "Lead.v2p", kInBank) + entry (1, "Bare.v2p", kInBank)
                                         + entry (2, "Absent.v2p", kInBank)));
    EXPECT_FALSE (library->isLocationUsed (2));

    for (const bool useSetup : { true, false, false })
    {
        EXPECT_EQ (categoriesAt (*library, 0), (Texts { "VRU", "SYN", "MON" }));
        EXPECT_EQ (categoriesAt (*library, 1), (Texts { "VRU", "", "" }));
        EXPECT_EQ (library->loadLocation (1), program ("Bare"));
        library->reloadLocation (0, useSetup);
        library->reloadLocation (1, useSetup);
    }
}

TEST_F (Programs, aDeferredOneWhoseContainerWasAwayIsFoundWhenThatIsBack)
{
    const auto library = withList (list (entry (1, "Lead.v2p", kInBank)), { .deferred = true });
    EXPECT_EQ (library->loadLocation (1), "0");
    addBank ("Bank.v2s", { { "Lead.v2p", packed ("Lead", program ("Lead")) } });
    EXPECT_EQ (library->loadLocation (1), program ("Lead"));
}

TEST_F (Programs, readingAgainKeepsNoTextThatTheFileHasLostAndAFailureLeavesNoDocument)
{
    addProgram ("A.xml", program ("A", "Reverb", tag ("VENDOR", "We") + tag ("DESCRIPTION", "Big")));
    const auto library = withList (listOf ({ "A" }));
    ASSERT_EQ (library->locationVendor (0), "We");

    addProgram ("A.xml", program ("A"));
    EXPECT_NE (library->loadLocation (0), program ("A")) << "it is not read unasked";
    library->reloadLocation (0);
    EXPECT_EQ (fieldsOf (*library), fieldsOf (*withList (listOf ({ "A" }))));

    for (const auto& bad : { tag ("SKIN", "1"), program ("A") + "</X>" })
    {
        library->storeProgramTree (0, program ("A"));
        addProgram ("A.xml", bad);
        library->reloadLocation (0);
        EXPECT_EQ (library->loadLocation (0), "0");
        EXPECT_EQ (withList (listOf ({ "A" }))->loadLocation (0), "0");
    }
}

TEST_F (Programs, oneThatMemoryCannotHoldFailsAloneAndItsListGoesOn)
{
    addProgram ("Packed.v2p", packed ("Packed", program ("Packed")));
    addProgram ("Loose.xml", program ("Loose"));
    const auto text = list (entry (1, "Packed") + entry (2, "Loose"));

    // Only a container is read through the pool.
    settings.pool->setLimit (-1);
    EXPECT_EQ (namesOf (*withList (text)), (Names { { 2, "Loose" } }));
    EXPECT_EQ (withList (text, { .deferred = true })->loadLocation (1), "0");
}

TEST_F (Programs, aPluginProgramNeedsOnlyItsDocument)
{
    settings.virelPluginPath = folder.path ("elsewhere/");
    folder.write ("Plugins/Synth.xml", "not read");
    folder.write ("elsewhere/Far.xml", "");

    const auto text = listOf ({ "Absent.vcp", "Sub/Synth.vcp", "Far.VCP" });
    for (const bool deferred : { false, true })
    {
        const auto library = withList (text, { .deferred = deferred });
        EXPECT_TRUE (library->hasContainerPath (2));
        EXPECT_TRUE (library->isPluginProgram (1) && library->isPluginProgram (2));
        EXPECT_EQ (namesOf (*library), (Names { { 1, "Synth" }, { 2, "Far" } }));
        EXPECT_EQ (library->locationCategory (1, 0), "VRP");
        EXPECT_EQ (library->locationOriginalFileName (1), "Synth.vcp");
        EXPECT_EQ (library->locationResolvedPath (1), folder.path ("Plugins/Synth.XML"));
        EXPECT_EQ (library->locationResolvedPath (2), folder.path ("elsewhere/Far.XML"));
        EXPECT_EQ (library->loadLocation (1), "0");
        EXPECT_FALSE (library->applyListText (text, 2, 0, false, true)) << "it is still the same";
    }
}

TEST_F (Programs, aSetupDocumentIsNamedByItsFile)
{
    addProgram ("Hall [Big rooms] 2.xml", list (""));
    addProgram ("Open [end.xml", list (""));
    const auto text = listOf ({ "Hall [Big rooms] 2.xml", "Open [end" });

    const auto library = withList (text, { .bracketCategory = true });
    EXPECT_EQ (library->locationName (0), "Hall [Big rooms] 2");
    EXPECT_EQ (library->locationCategory (0, 0), "Big rooms");
    EXPECT_EQ (library->locationCategory (1, 0), "end");
    EXPECT_EQ (withList (text)->locationCategory (0, 0), "");
}

TEST_F (Programs, aLibraryMayLiveInAContainer)
{
    settings.useCache = true;
    settings.fileSystem = CoreFsys::constructBare (settings.pool);
    ASSERT_TRUE (settings.fileSystem->loadFile (folder.write (
        "All.v2s", imageOf ({ { "Main.xml", listOf ({ "Lead", "Loose.xml", "Absent" }) },
                              { "Programs/Lead.v2p", packed ("Lead", program ("Lead", "Synth")) },
                              { "Loose.xml", program ("Loose") } }))));
    addProgram ("Unlisted.xml", program ("Unlisted"));
    const auto before = snapshot();

    const auto library = make();
    ASSERT_TRUE (library->loadListFile ("Main.xml", 0, {}));
    library->scanFolders (true);
    EXPECT_EQ (namesOf (*library), (Names { { 0, "Lead" }, { 1, "Loose" } }));
    EXPECT_EQ (library->locationCategory (0, 0), "SYN");
    EXPECT_EQ (library->defaultListText(), "");
    EXPECT_EQ (snapshot(), before);
}

TEST_F (Programs, theProgramContainerIsAskedFirst)
{
    addProgram ("Lead.v2p", packed ("Lead", program ("On disk")));
    settings.programContainer = CoreFsys::constructBare (settings.pool);
    ASSERT_TRUE (settings.programContainer->loadFile (
        folder.write ("First.v2s", imageOf ({ { "Lead.v2p", packed ("Lead", program ("First")) } }))));
    EXPECT_EQ (withList (listOf ({ "Lead" }))->locationName (0), "First");
}

TEST_F (Programs, aStoredTextStaysAlsoInADeferredLocationAndABrokenOneChangesNothing)
{
    addProgram ("A.xml", program ("Hall"));
    const auto library = withList (list (entry (1, "A")), { .deferred = true });
    library->storeProgramTree (1, program ("Edited"));
    for (const int index : { 1, 2 })
        for (const std::string broken : { "<A></A></A>", "0", "" })
            library->storeProgramTree (index, broken);

    EXPECT_EQ (library->loadLocation (1), program ("Edited"));
    EXPECT_EQ (namesOf (*library), (Names { { 1, "Hall" } }));
}

TEST_F (Programs, theFinderGuessesAtNoNameThatTwoFilesShare)
{
    folder.write ("Dir/One.xml", "");
    folder.write ("Dir/two.xml", "lower");
    folder.write ("Dir/TWO.xml", "upper");
    if (folder.read ("Dir/two.xml") != "lower")
        GTEST_SKIP() << "this file system ignores case";

    FileFinder finder;
    EXPECT_EQ (finder.find (folder.path ("DIR\\ONE.XML")), folder.path ("Dir/One.xml"));
    EXPECT_EQ (finder.find (folder.path ("Dir/TWO.xml")), folder.path ("Dir/TWO.xml"));
    EXPECT_FALSE (finder.find (folder.path ("Dir/Two.xml")));
    EXPECT_FALSE (finder.placeToWrite (folder.path ("Dir/Two.xml")));
}

TEST_F (Scan, aProgramIsListedInUpperCaseAndLoads)
{
    addProgram ("Foo.XML", program ("Foo"));
    const auto library = boot();
    EXPECT_EQ (library->defaultListText(),
               "<SETUP><PROGRAM><SEQUENCE> 0 </SEQUENCE><FILENAME> FOO </FILENAME></PROGRAM></SETUP>");
    EXPECT_EQ (library->loadLocation (200), program ("Foo"));

    const auto frozen = make();
    frozen->scanFolders (false);
    EXPECT_EQ (frozen->defaultListText(), "");
    ASSERT_TRUE (frozen->loadListFile ("~scanboot.xml", 2, {}));
    EXPECT_EQ (fieldsOf (*frozen), fieldsOf (*library));
}

TEST_F (Scan, logsHowManyContainersAndPluginsEachFolderHas)
{
    addBank ("A.v2s", { { "Lead.v2v", "" } });
    const CapturedLog log (3);
    make()->scanFolders (true);

    const std::string data = forwardSlashes (folder.path()).text();
    EXPECT_EQ (log.lines(), (Lines { ">VIRELSUBPATH:" + data + "Banks/-1-*.V2S<",
                                     ">VIRELPLUGINSUBPATH:" + data + "Plugins/-0-*.XML<" }));
}

TEST_F (Scan, listsEveryKindButNothingThatIsKnownOrCouldNotBeListed)
{
    settings.alternativeDataPaths = { folder.path ("more/") };
    settings.virelPluginPath = folder.path ("elsewhere/");
    folder.write ("Setups/Main.xml", listOf ({ "Old/known.xml" }));
    for (const auto* name : { "Old/known.xml", "Known.v2p", "Null.xml", "Pre 1.5.xml", "Pre 2.5.xml",
                              "Twin.xml", "Notes.txt", "~scanboot.xml" })
        addProgram (name, program (name));
    folder.write ("more/Programs/twin.v2p", packed ("Twin", program ("Packed twin")));
    folder.write ("more/Programs/Pre 2.5.V2P", packed ("Pre 2.5", program ("Packed 2.5")));

    const auto lead = packed ("Lead", program ("Lead"));
    addBank ("A.v2s", { { "Lead.v2p", lead }, { "Lead.v2v", "" } });
    addBank ("B.v2s", { { "Lead.v2p", lead }, { "Pad.v2p", packed ("Pad", program ("Pad")) } });
    addBank ("D.v2s", { { "Lead.v2p", lead } });
    folder.write ("Banks/Broken.v2s", "no container");
    folder.write ("Banks/C.v2s",
                  handMadeImage ("x", R"({"TOC":{"ITEM":{"ENTRY":"a<b.v2p","ADDRESS":24,"DIM":1}}})"));
    folder.write ("Plugins/Null.xml", "");
    folder.write ("elsewhere/Synth.xml", "");

    const auto library = boot();
    EXPECT_EQ (library->defaultListText(),
               list (entry (0, "LEAD.V2P", tag ("VECTORSUBPATH", "A.V2S/"))
                     + entry (1, "PAD.V2P", tag ("VECTORSUBPATH", "B.V2S/"))
                     + entry (2, "LEAD.V2P", tag ("VECTORSUBPATH", "D.V2S/")) + entry (3, "NULL.vcp")
                     + entry (4, "PRE 1.5.xml") + entry (5, "PRE 2.5.v2p") + entry (6, "SYNTH.vcp")
                     + entry (7, "TWIN")));
    EXPECT_EQ (namesOf (*library), (Names { { 0, "Old/known.xml" },
                                            { 200, "Lead" },
                                            { 201, "Pad" },
                                            { 202, "Lead" },
                                            { 203, "NULL" },
                                            { 204, "Pre 1.5.xml" },
                                            { 205, "Packed 2.5" },
                                            { 206, "SYNTH" },
                                            { 207, "Packed twin" } }));
}
} // namespace vorlan
