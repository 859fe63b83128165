// Locations: their fields, searches, and copies within and between libraries.
#include "tests/engine/library/library_fixture.h"

namespace vorlan
{
using namespace test;
using Locations = LibraryFixture;

TEST_F (Locations, namingOneMakesAllBelowItExistUpToTheLimit)
{
    const auto library = make();
    for (const int beyond : { -1, 100'000, 2'000'000'000 })
    {
        EXPECT_EQ (library->locationName (beyond), "0");
        EXPECT_EQ (library->loadLocation (beyond), "0");
        library->storeProgramTree (beyond, program ("A"));
        library->copyLocation (0, beyond);
        library->clearBank (beyond);
        EXPECT_FALSE (library->loadListFile ("Main.xml", beyond, {}));
        EXPECT_FALSE (library->writeListFile ("Out.xml", beyond));
    }
    EXPECT_EQ (library->locationCount(), 0);

    EXPECT_EQ (library->firstFreeLocation(), 0);
    EXPECT_EQ (library->locationCount(), 1);
    EXPECT_EQ (library->locationName (7), "0");
    EXPECT_EQ (library->locationOriginalFileName (7), "");
    EXPECT_EQ (library->locationCount(), 8);
    EXPECT_EQ (library->countUsedLocations(), 0);
}

TEST_F (Locations, aFullLibraryHasNoFreeOne)
{
    const auto library = make();
    library->storeProgramTree (0, program ("A"));
    for (int index = 1; index < ProgramLibrary::kMostLocations; ++index)
        library->copyLocation (0, index);
    EXPECT_EQ (library->firstFreeLocation(), -1);

    library->setDefaultListText (listOf ({ "B" }));
    EXPECT_TRUE (library->loadListFile (texts::none, 999, { .deferred = true }));

    library->clearBank (2);
    EXPECT_EQ (library->firstFreeLocation(), 200);
    EXPECT_EQ (library->countUsedLocations(), ProgramLibrary::kMostLocations - 100);
    library->clearAllLocations();
    EXPECT_EQ (library->countUsedLocations(), 0);
}

TEST_F (Locations, aSearchByStepsAlwaysEnds)
{
    addProgram ("Hall.xml", program ("Hall", "Reverb"));
    const auto library = withList (list (entry (5, "Hall")));

    struct Case
    {
        int start, step;
        std::vector<CoreString> filter;
        int found;
    };
    for (const auto& c : { Case { 3, -1, {}, 0 },
                           { 3, -1, { "REV" }, 5 },
                           { 3, -1, { " REV " }, 5 },
                           { 3, -1, { "rev" }, 0 },
                           { 3, -1, { "0" }, 0 },
                           { 3, 1, { "0" }, 5 },
                           { 100, 1, { "REV" }, 0 },
                           { 3, 0, {}, 0 },
                           { 0, 2, {}, 0 },
                           { 9, 1, {}, 5 },
                           { -1, 1, {}, 5 },
                           { 0, 1, { "REV", "X" }, 0 },
                           { 4, INT32_MAX, {}, 0 } })
        EXPECT_EQ (library->findLocations (c.start, c.step, c.filter), c.found) << c.start << ' ' << c.step;
    EXPECT_EQ (make()->findLocations (0, 1), 0);
}

TEST_F (Locations, areFoundByNameAndByFile)
{
    addProgram ("Hall.xml", program ("Big Hall"));
    const auto library = withList (list (entry (2, "Hall.xml") + entry (4, "Hall.xml")));

    EXPECT_EQ (library->findLocationByName (" BIG hall "), 2);
    EXPECT_EQ (library->findLocationByName ("big hall", true), -1);
    EXPECT_EQ (library->findLocationByName ("0"), -1);
    EXPECT_EQ (library->findLocationByFile (" hall.XML"), 2);
    EXPECT_EQ (library->findLocationByFile ("programs/Hall.xml"), 2);
    EXPECT_EQ (library->findLocationByFile ("Other/Hall.xml"), -1);
}

TEST_F (Locations, categoriesAreStoredAsGroupKeys)
{
    EXPECT_EQ (make()->groupKey (" ambient pads "), "AMB");
    EXPECT_EQ (make()->groupKey ("eq curves"), "EQ");
    settings.noCategoryTruncation = true;

    const auto library = make();
    library->storeProgramTree (1, program ("A"));
    for (const int level : { -1, 2, 3 })
        library->setLocationCategory (1, level, " ambient pads ");
    EXPECT_EQ (library->locationCategory (1, 2), "AMBIENT PADS");
    EXPECT_EQ (library->locationCategory (1, 3), "0");
}

TEST_F (Locations, onlyAUsedOneTakesTextsAndItsFileGetsTheExtensionOfItsKind)
{
    addProgram ("A.xml", program ("A"));
    addProgram ("B.v2p", packed ("B", program ("B")));
    const auto library = withList (listOf ({ "A", "B" }));
    for (const int index : { 0, 1, 2 })
    {
        library->setLocationFile (index, "New 1.5");
        library->setLocationName (index, "Renamed");
        library->setLocationDescription (index, "Told");
    }

    EXPECT_EQ (library->locationProgramFile (0).name, "Programs/New 1.5.xml");
    EXPECT_EQ (library->locationExtraText (0), "0") << "no file of that name has been read";
    EXPECT_EQ (library->locationProgramFile (1, true).name, "New 1.5.v2p");
    EXPECT_EQ (library->locationDescription (1), "Told");
    EXPECT_EQ (namesOf (*library), (Names { { 0, "Renamed" }, { 1, "Renamed" } }));
    library->storeProgramTree (2, program ("C"));
    EXPECT_EQ (library->locationName (2), "");
}

TEST_F (Locations, aDeferredContainerProgramStillLoadsAfterAMove)
{
    addBank ("Bank.v2s", { { "Lead.v2p", packed ("Lead", program ("Lead")) } });
    addBank ("Other.v2s", { { "Lead.v2p", packed ("Lead", program ("Wrong")) } });
    const auto library = withList (list (entry (1, "Lead.v2p", kInBank + kPatch)), { .deferred = true });
    library->applyListText (list (entry (300, "Lead.v2p", tag ("VECTORSUBPATH", "Other.v2s/"))), 0, 0, false,
                            false);

    library->copyLocation (1, 300, true);
    EXPECT_FALSE (library->isLocationUsed (1));
    EXPECT_TRUE (library->hasContainerPath (300));
    EXPECT_EQ (library->locationResolvedPath (300), folder.path ("Banks/BANK.V2S"));
    EXPECT_EQ (library->loadLocation (300), program ("Lead"));
    EXPECT_EQ (library->locationSourceText (300), kPatch);
}

TEST_F (Locations, onlyAMoveTakesTheRateNameAlongAndOneOntoItselfChangesNothing)
{
    addProgram ("A44.xml", program ("A"));
    const auto library = withList (listOf ({ "A$RATEKHZ.xml" }), { .rateKhz = 44 });

    library->copyLocation (0, 0, true);
    library->copyLocation (0, 1);
    library->copyLocation (0, 2, true);
    EXPECT_EQ (library->loadLocation (1), program ("A"));
    EXPECT_FALSE (library->locationProgramFile (1).hasRateVariants);
    EXPECT_TRUE (library->locationProgramFile (2).hasRateVariants);
}

TEST_F (Locations, aCopyOfTheLibraryKeepsThemAsTheyWere)
{
    addProgram ("A.xml", program ("A", "Reverb", tag ("VENDOR", "We")));
    settings.programSubPath = "";
    const auto library = withList (list (entry (1, "Programs/A", kPatch)));
    const auto before = fieldsOf (*library);
    const auto copy = ProgramLibrary::constructCopy (*library);

    library->setLocationName (1, "Edited");
    library->storeProgramTree (1, program ("Edited"));
    library->storeProgramTree (0, program ("Extra"));

    library->copyLocationFrom (0, 0, *copy);
    library->copyLocationFrom (1, 1, *copy, true);
    EXPECT_EQ (fieldsOf (*library), before);
    EXPECT_EQ (library->loadLocation (1), program ("Edited"));

    library->copyLocationFrom (1, 1, *copy);
    library->copyLocationFrom (2, 1, *library);
    EXPECT_EQ (library->loadLocation (2), program ("A", "Reverb", tag ("VENDOR", "We")));
}

TEST_F (Locations, theListingHasALineForEachUsedOne)
{
    addProgram ("A.xml", program ("Hall"));
    const auto library = withList (list (entry (0, "A") + entry (2, "B$RATEKHZ.v2p", kInBank)),
                                   { .rateKhz = 48, .deferred = true });
    EXPECT_EQ (library->listingText ("> "),
               "> 0- Hall-V(A.xml)-P(A.xml)-A(0)-S(0)-PACKED0-CACHED0\n"
               "> 2- B48-V(B48.v2p)-P(B48.v2p)-A(B$RATEKHZ.v2p)-S(Bank.v2s/)-PACKED1-CACHED1\n");
}
} // namespace vorlan
