// Reading and writing lists.
#include "tests/engine/library/library_fixture.h"
#include "tests/engine/runtime/log/captured_log.h"

namespace vorlan
{
using namespace test;

const auto kLoad = tag ("LOAD", "1");

struct Lists : LibraryFixture
{
    Lists()
    {
        for (const std::string name : { "A", "B", "C" })
            addProgram (name + ".xml", program (name));
    }

    Names namesFromFile (std::string_view entries) const
    {
        folder.write ("Setups/Main.xml", list (entries));
        const auto library = make();
        EXPECT_TRUE (library->loadListFile ("main.XML", 0, {}));
        return namesOf (*library);
    }

    std::string written (ProgramLibrary& library, int bank) const
    {
        EXPECT_TRUE (library.writeListFile ("Saved.xml", bank));
        CoreXml_ document;
        document.loadFile (folder.path ("Setups/Saved.xml"));
        return document.toText (false, false).text();
    }
};

TEST_F (Lists, theSequenceOrdersAFileButIsTheLocationInAText)
{
    const auto entries = entry (5, "A") + entry (1, "B") + entry (3, "C");
    EXPECT_EQ (namesFromFile (entries), (Names { { 0, "B" }, { 1, "C" }, { 2, "A" } }));
    EXPECT_EQ (namesOf (*withList (list (entries))), (Names { { 1, "B" }, { 3, "C" }, { 5, "A" } }));

    EXPECT_EQ (namesFromFile (entry (2, "A") + entry (2, "B") + entry (1, "C")),
               (Names { { 0, "C" }, { 1, "B" }, { 2, "A" } }));
    EXPECT_EQ (namesOf (*withList (list (entry (1, "A") + entry (-1, "B")))), Names {});
    EXPECT_EQ (namesOf (*withList (list (entry (1, "A") + entry (100'000, "B")))), (Names { { 1, "A" } }));
}

TEST_F (Lists, entriesTakeTheFreeLocationsAlsoBeyondTheBank)
{
    const auto library = make();
    for (int index = 100; index < 199; ++index)
        library->storeProgramTree (index, program ("Old"));

    library->setDefaultListText (list (entry (3, "B", kLoad) + entry (1, "A") + entry (2, "Missing")));
    ASSERT_TRUE (library->loadListFile (texts::none, 1, { .isBootList = true }));
    EXPECT_EQ (library->locationName (199), "A");
    EXPECT_EQ (library->locationName (200), "B");
    EXPECT_EQ (library->selectedLocation(), 200);

    ASSERT_TRUE (library->loadListFile (texts::none, 1, { .clearBank = true }));
    EXPECT_EQ (namesOf (*library), (Names { { 100, "A" }, { 101, "B" }, { 200, "B" } }));
}

TEST_F (Lists, whatIsNoListGivesFalse)
{
    const auto library = make();
    EXPECT_FALSE (library->loadListFile ("Missing.xml", 0, {}));
    EXPECT_FALSE (library->loadListFile (texts::none, 0, {}));
    for (const auto& text : { listOf ({ "A" }) + "</X>", program ("A") })
        EXPECT_FALSE (library->loadListFile (texts::none, 0, {}, text)) << text;
    EXPECT_EQ (library->countUsedLocations(), 0);
}

TEST_F (Lists, progressAndFailuresAreLogged)
{
    folder.write ("Programs/Other.xml", tag ("SKIN", "1"));
    const CapturedLog log (3);
    withList (listOf ({ "A", "Other" }));
    EXPECT_EQ (log.lines(), (Lines { ">caching file 1/2: A<", ">caching file 2/2: Other<",
                                     "***ERROR***>Error in file " + folder.path ("Programs/Other.xml"),
                                     "***ERROR***> Other" }));
}

TEST_F (Lists, deferredProgramsAreReadAtTheirFirstUseButLocation0AtOnce)
{
    const auto library = withList (listOf ({ "A", "B", "Missing" }), { .deferred = true });
    EXPECT_EQ (deferredIn (*library), (std::vector { 1, 2 }));
    EXPECT_EQ (library->locationExtraText (1), "0");

    EXPECT_EQ (library->loadLocation (1), program ("B"));
    EXPECT_EQ (library->loadLocation (2), "0");
    EXPECT_EQ (deferredIn (*library), std::vector { 2 });
}

TEST_F (Lists, aDeferredProgramKeepsItsListedNameWhileItsFileIsAway)
{
    const auto entries = entry (1, "Lead");
    const auto library = withList (list (entries), { .deferred = true });
    EXPECT_EQ (library->loadLocation (1), "0");
    EXPECT_EQ (written (*library, 0), list (entries));

    addProgram ("Lead.v2p", packed ("Lead", program ("Lead")));
    EXPECT_EQ (library->loadLocation (1), program ("Lead"));
}

TEST_F (Lists, theRateGoesIntoTheFileNameAndTheListedNameIsGivenOnce)
{
    addProgram ("48/A48.xml", program ("A"));
    const auto text = listOf ({ "$RATEKHZ/A$RATEKHZ.xml" });
    EXPECT_EQ (withList (text)->countUsedLocations(), 0);
    EXPECT_FALSE (
        withList (text, { .rateKhz = 48, .keepRateName = true })->locationProgramFile (0).hasRateVariants);

    const auto library = withList (text, { .rateKhz = 48 });
    EXPECT_EQ (library->locationOriginalFileName (0), "48/A48.xml");
    EXPECT_EQ (library->locationFileForRate (0, "B.xml", 88200).name, "88/A88.xml");
    EXPECT_EQ (library->locationFileForRate (0, "B.xml", 0).path, "Programs/B.xml");

    const auto listed = library->locationAlternativeFileName (0);
    EXPECT_EQ (listed, "$RATEKHZ/A$RATEKHZ.xml");
    EXPECT_EQ (library->locationAlternativeFileName (0), "0");
    library->setLocationAlternativeFileName (0, listed);
    EXPECT_TRUE (library->locationProgramFile (0).hasRateVariants);
}

TEST_F (Lists, anEntryInheritsNothingFromItsLocationsPast)
{
    addBank ("Bank.v2s", { { "Lead.v2p", packed ("Lead", program ("Lead")) } });
    const auto library = withList (list (entry (0, "Lead.v2p", kInBank + kPatch)));
    ASSERT_TRUE (library->hasContainerPath (0));

    library->setDefaultListText (listOf ({ "Lead.v2p", "Missing$RATEKHZ", "A" }));
    library->loadListFile (texts::none, 0, { .clearBank = true, .rateKhz = 44 });
    EXPECT_EQ (fieldsOf (*library), fieldsOf (*withList (listOf ({ "A" }))));
}

TEST_F (Lists, applyingATextTellsWhetherTheLocationHasAnotherFile)
{
    const auto library = make();
    const auto apply = [&] (std::string_view file, int index)
    { return library->applyListText (list (entry (1, file)), index, 44, false, false); };

    EXPECT_TRUE (apply ("A.xml", 1));
    EXPECT_FALSE (apply ("A.xml", 1));
    EXPECT_TRUE (apply ("a.xml", 1));
    EXPECT_FALSE (apply ("B.xml", -1));
    EXPECT_EQ (library->loadLocation (1), program ("B"));

    for (const bool isAnother : { true, false })
    {
        const bool deferred = true;
        EXPECT_EQ (library->applyListText (listOf ({ "B", "A" }), 1, 44, false, deferred), isAnother);
        library->loadLocation (1);
    }
    platform::deleteFile (folder.path ("Programs/A.xml"));
    EXPECT_FALSE (library->applyListText (listOf ({ "B", "A" }), 1, 44, false, true)) << "it is only away";

    addProgram ("Preset [Warm ones].xml", list (""));
    apply ("Preset [Warm ones].xml", 1);
    EXPECT_EQ (library->locationCategory (1, 0), "Warm ones");
}

TEST_F (Lists, aWrittenBankComesBackAsItWasListed)
{
    addBank ("Bank.v2s", { { "Lead.v2p", packed ("Lead", program ("Lead")) } });
    addProgram ("Hall_48.xml", program ("Hall"));
    const auto entries = entry (101, "Lead.v2p", kInBank + kPatch) + entry (102, "Hall_$RATEKHZ.xml");
    const auto library =
        withList (list (entry (100, "A", kLoad) + entries + entry (200, "B")), { .rateKhz = 48 });
    EXPECT_EQ (written (*library, 1), list (entry (100, "A.xml", kLoad) + entries));
    EXPECT_TRUE (
        folder.read ("Setups/Saved.xml")
            .starts_with (std::string (texts::xmlDeclaration).append (texts::generatorLine) + "\r\n<SETUP>"));

    const auto before = fieldsOf (*library);
    ASSERT_TRUE (library->loadListFile ("Saved.xml", 1, { .clearBank = true, .rateKhz = 48 }));
    EXPECT_EQ (fieldsOf (*library), before);
}

TEST_F (Lists, theSelectionFollowsItsProgramAndNoLaterListTakesIt)
{
    const auto library = withList (listOf ({ "A", "B" }));
    library->copyLocation (-1, 1, true);
    EXPECT_EQ (library->selectedLocation(), -1);

    library->loadListFile (texts::none, 0, { .isBootList = true }, list (entry (1, "B", kLoad)));
    library->copyLocation (1, 5);
    for (const int to : { 1, -1, 100'000 })
        library->copyLocation (1, to, true);
    EXPECT_EQ (library->selectedLocation(), 1);

    library->copyLocation (1, 6, true);
    library->applyListText (list (entry (7, "C", kLoad) + entry (100, "C", kLoad)), 100, 0, false, false);
    EXPECT_EQ (library->selectedLocation(), 6);
    EXPECT_EQ (written (*library, 0), list (entry (0, "A.xml") + entry (5, "B.xml")
                                            + entry (6, "B.xml", kLoad) + entry (7, "C.xml")));

    library->copyLocation (100, 101);
    library->copyLocation (100, 102, true);
    library->locationFromProgramTree (library->locationToProgramTree (102), { .keepSequence = true });
    EXPECT_EQ (written (*library, 1), list (entry (101, "C.xml") + entry (102, "C.xml", kLoad)));
}

TEST_F (Lists, writingReplacesOnlyAListAndOnlyInTheSetupFolder)
{
    folder.write ("Setups/Notes.txt", "mine");
    folder.write ("Setups/Program.xml", program ("Mine"));
    const auto library = withList (listOf ({ "A" }));

    const auto before = snapshot();
    for (const std::string name : { "notes.TXT", "Program.xml", "../Out.xml", "..\\Setups\\Main.xml",
                                    "/Out.xml", "Main.xml:stream", "", "0", "Missing/Out.xml" })
        EXPECT_FALSE (library->writeListFile (name, 0)) << name;
    EXPECT_EQ (snapshot(), before);

    folder.write ("Setups/Empty.xml", "");
    EXPECT_TRUE (library->writeListFile ("Empty.xml", 0));
    EXPECT_TRUE (library->writeListFile ("MAIN.xml", 0));
    EXPECT_EQ (folder.read ("Setups/Main.xml"), folder.read ("Setups/Empty.xml"));
}

TEST_F (Lists, withoutCachesAndScanNothingIsWritten)
{
    settings.secondLevelCache = settings.cacheCsv = true;
    folder.write ("Setups/Main.xml", listOf ({ "A", "B" }));
    const auto before = snapshot();

    const auto library = make();
    library->replayCsvJournal();
    ASSERT_TRUE (library->loadListFile ("Main.xml", 0, { .deferred = true }));
    ASSERT_TRUE (library->applyListText (list (entry (1, "C")), 1, 44, false, true));
    EXPECT_EQ (library->loadLocation (1), program ("C"));
    library->storeProgramTree (1, program ("Edited"));
    library->scanFolders (false);
    EXPECT_EQ (snapshot(), before);
}
} // namespace vorlan
