// Cache files, the index and the journal: they change nothing but the time, and cost no file of the user's.
#include "tests/engine/library/library_fixture.h"

namespace vorlan
{
using namespace test;

namespace
{
struct Form
{
    bool asLines, withIndex;
};

struct CacheFixture : LibraryFixture
{
    explicit CacheFixture (Form form)
    {
        settings.useCache = true;
        settings.cacheCsv = form.asLines;
        settings.secondLevelCache = form.withIndex;
    }

    std::string cacheOf (std::string baseName) const
    {
        return "Cache/" + baseName + (settings.cacheCsv ? ".csv" : ".xml");
    }

    // Still newer than the programs, but a file that is written again will show.
    void dateAllWrittenFilesBack() const
    {
        for (const auto& [name, file] : snapshot())
            if (name.starts_with ("Cache/") || name.starts_with ("Setups/"))
                setAge (name, 5);
    }
};

struct Caches : CacheFixture, testing::WithParamInterface<Form>
{
    Caches() : CacheFixture (GetParam()) {}
};

struct Index : CacheFixture
{
    Index() : CacheFixture ({ .asLines = false, .withIndex = true }) {}
};

struct Journal : CacheFixture
{
    Journal() : CacheFixture ({ .asLines = true, .withIndex = true }) {}

    static std::string record (std::string name)
    {
        return "A\bA.xml\t\t" + name + "\t\t\t\t\t\t0\t0\tA.xml\t\b\r";
    }
};

INSTANTIATE_TEST_SUITE_P (Forms, Caches,
                          testing::Values (Form { false, false }, Form { false, true }, Form { true, false },
                                           Form { true, true }),
                          [] (const auto& row)
                          {
                              return std::string (row.param.asLines ? "lines" : "documents")
                                     + (row.param.withIndex ? "WithIndex" : "");
                          });
} // namespace

TEST_P (Caches, aLaterBootShowsTheSameAndWritesNothing)
{
    const auto rich = tag ("SUBCATEGORY2", "Deep") + tag ("VENDOR", "We") + tag ("DESCRIPTION", "Two\nlines");
    addProgram ("Lead.xml", program ("Lead", "EQ curves", rich));
    addProgram ("Old/Lead.xml", program ("Old lead", "Old"));
    addProgram ("Rate44.xml", program ("Rate", "0", tag ("SUBCATEGORY1", "0")));
    addProgram ("Packed.v2p", packed ("Packed", program ("Packed", "Amp", tag ("VECTORFILENAME", "Shared"))));
    addProgram ("Scanned.xml", program ("Scanned", "Reverb", rich));
    addProgram ("Scanned 1.5.xml", program ("Dotted"));
    addBank ("A.v2s", { { "Pad.v2p", packed ("Pad", program ("Pad of A", "Synth")) } });
    addBank ("B.v2s", { { "Pad.v2p", packed ("Pad", program ("Pad of B")) },
                        { "Z.v2p", packed ("Z", program ("Z")) } });
    folder.write ("Setups/Main.xml",
                  list (entry (0, "Lead.xml", kPatch + tag ("VECTORSUBPATH", "Mine/"))
                        + entry (1, "Old/Lead.xml") + entry (2, "Rate$RATEKHZ") + entry (3, "Packed")
                        + entry (4, "Pad.v2p", tag ("VECTORSUBPATH", "A.v2s/"))
                        + entry (5, "Pad.v2p", tag ("VECTORSUBPATH", "B.v2s/"))));

    const auto first = boot ({ .rateKhz = 44 });
    ASSERT_EQ (first->countUsedLocations(), 9);
    dateAllWrittenFilesBack();
    const auto files = snapshot();

    const auto second = boot ({ .rateKhz = 44 });
    EXPECT_EQ (deferredIn (*second), (std::vector { 0, 2, 3, 4, 200, 201, 202 }));
    EXPECT_EQ (fieldsOf (*second), fieldsOf (*first));
    for (const auto& [index, name] : namesOf (*first))
    {
        EXPECT_EQ (second->loadLocation (index), first->loadLocation (index)) << name;
        EXPECT_EQ (second->locationVectorFile (index), first->locationVectorFile (index)) << name;
    }
    second->storeProgramTree (0, program ("Edited"));
    EXPECT_EQ (fieldsOf (*second), fieldsOf (*first));
    EXPECT_EQ (snapshot(), files);
}

TEST_P (Caches, aProgramThatIsNewerIsReadAgainUnlessTheIndexHasItFromTheScan)
{
    folder.write ("Setups/Main.xml",
                  list (entry (0, "Listed.xml") + entry (1, "Pad.v2p", kInBank) + entry (2, "Gone.xml")));
    const auto writeAll = [&] (std::string name)
    {
        addProgram ("Listed.xml", program (name));
        addProgram ("Scanned.xml", program (name));
        addBank ("Bank.v2s", { { "Pad.v2p", packed ("Pad", program (name)) } });
    };
    writeAll ("Old");
    addProgram ("Gone.xml", program ("Gone"));
    boot();

    dateAllWrittenFilesBack();
    writeAll ("New");
    for (const auto* file : { "Programs/Listed.xml", "Programs/Scanned.xml", "Banks/Bank.v2s" })
        setAge (file, 1);
    platform::deleteFile (folder.path ("Programs/Gone.xml"));

    const auto scanned = GetParam().withIndex ? "Old" : "New";
    EXPECT_EQ (namesOf (*boot()), (Names { { 0, "New" }, { 1, "New" }, { 2, "Gone" }, { 200, scanned } }));

    platform::deleteFile (folder.path (cacheOf ("SCANNED")));
    EXPECT_EQ (boot()->locationName (200), "New") << "an index entry counts only while its file exists";
}

TEST_P (Caches, aNameWithoutExtensionIsTheProgramThatAReadChoosesUnlessAllAreGone)
{
    folder.write ("Setups/Main.xml", listOf ({ "FOO", "GONE", "LAST" }));
    addProgram ("Foo.xml", program ("Loose"));
    addProgram ("Gone.v2p", packed ("Gone", program ("Gone")));
    addProgram ("Last.xml", program ("Last"));
    boot();

    dateAllWrittenFilesBack();
    addProgram ("Foo.v2p", packed ("Foo", program ("Packed")));
    platform::deleteFile (folder.path ("Programs/Gone.v2p"));
    EXPECT_EQ (namesOf (*boot()), (Names { { 0, "Packed" }, { 1, "Gone" }, { 2, "Last" } }));
}

TEST_P (Caches, aProgramThatWasOnlyTouchedIsReadOnceMore)
{
    folder.write ("Setups/Main.xml", listOf ({ "A.xml" }));
    addProgram ("A.xml", program ("A"));
    boot();
    dateAllWrittenFilesBack();
    setAge ("Programs/A.xml", 1);

    EXPECT_EQ (deferredIn (*boot()), std::vector<int> {});
    EXPECT_EQ (deferredIn (*boot()), std::vector { 0 });
}

TEST_P (Caches, aFileFromTheSameMomentAsItsProgramIsUpToDate)
{
    folder.write ("Setups/Main.xml", listOf ({ "A.xml" }));
    addProgram ("A.xml", program ("A"));
    boot();
    const auto written = std::filesystem::last_write_time (folder.path ("Programs/A.xml"));
    std::filesystem::last_write_time (folder.path (cacheOf ("A")), written);
    EXPECT_EQ (deferredIn (*boot()), std::vector { 0 });
}

TEST_P (Caches, aBracketCategoryComesBackUncut)
{
    addProgram ("Hall [Big rooms].xml", list (""));
    boot ({ .bracketCategory = true });
    const auto library = boot ({ .bracketCategory = true });
    ASSERT_EQ (deferredIn (*library), std::vector { 200 });
    EXPECT_EQ (library->locationCategory (200, 0), "BIG ROOMS");
}

TEST_P (Caches, aRecordThatWasCutShortIsAMissAndIsWrittenAgain)
{
    folder.write ("Setups/Main.xml", listOf ({ "A.xml" }));
    addProgram ("A.xml", program ("A", "Reverb"));
    boot();

    const auto whole = folder.read (cacheOf ("A"));
    const auto cut = whole.substr (0, whole.rfind ("Programs"));
    for (const auto& damaged : { cut, std::string(), std::string (whole.size(), '\0') })
    {
        folder.write (cacheOf ("A"), damaged);
        EXPECT_EQ (deferredIn (*boot()), std::vector<int> {});
        EXPECT_EQ (folder.read (cacheOf ("A")), whole);
    }
}

TEST_P (Caches, textsThatAFormCannotHoldSpoilNoOtherField)
{
    addProgram ("A.xml", program ("a\tb\bc\rd", "Reverb"));
    addProgram ("B.xml", R"({"PROGRAM":{"NAME":"x </y> z","CATEGORY":"Delay"}})");
    addProgram ("C.xml", program ("C"));
    boot();

    const auto library = boot();
    EXPECT_EQ (namesOf (*library), (Names { { 200, GetParam().asLines ? "a b c d" : "a\tb\bc\rd" },
                                            { 201, "x </y> z" },
                                            { 202, "C" } }));
    EXPECT_EQ (library->locationCategory (200, 0), "REV");
    EXPECT_EQ (library->locationCategory (201, 0), "DEL");
}

TEST_P (Caches, aHostsDocumentLeavesNoCacheAndAProgramKeepsItsOwn)
{
    addProgram ("A.xml", program ("A"));
    addProgram ("B.xml", program ("B"));
    const auto library = boot();
    const auto files = snapshot();

    library->applyListText (list (entry (200, "Missing")), 0, 0, false, false);
    library->loadLocation (201);
    library->locationFromProgramTree (list (program ("Project", "", tag ("ORIGINALFILENAME", "A.xml"))), {});
    library->storeProgramTree (0, program ("Project"));
    library->storeProgramTree (1, program ("Nameless"));
    library->copyLocation (201, 2);
    library->setLocationFile (2, "Version");
    library->storeProgramTree (2, program ("Version"));

    EXPECT_EQ (snapshot(), files);
}

TEST_P (Caches, laterBootsListWhatTheLastOfSeveralInstancesHasSaved)
{
    const auto write = [&] (std::string file, std::string name)
    { addProgram (file + ".xml", program (name)); };
    write ("A", "A");
    write ("B", "B");
    const auto first = boot(), second = boot();
    const auto namesAfter = [&] (Library saving, int location, std::string name)
    {
        write (location == 200 ? "A" : "B", name);
        saving->reloadSavedFile (location);
        return namesOf (*boot());
    };

    EXPECT_EQ (namesAfter (first, 200, "New"), (Names { { 200, "New" }, { 201, "B" } }));
    EXPECT_EQ (namesAfter (second, 201, "Other"), (Names { { 200, "New" }, { 201, "Other" } }));
    EXPECT_EQ (namesAfter (first, 201, "B"), (Names { { 200, "New" }, { 201, "B" } }));

    namesAfter (first, 200, "Newer");
    platform::deleteFile (folder.path ("Cache/~2ndlevel.xml"));
    EXPECT_EQ (namesAfter (second, 201, "Last"), (Names { { 200, "Newer" }, { 201, "Last" } }));
}

TEST_P (Caches, aProgramWhoseFileIsAwayKeepsItsName)
{
    addProgram ("A.xml", program ("Hall"));
    boot();
    platform::deleteFile (folder.path ("Programs/A.xml"));
    for (int round = 0; round < 2; ++round)
    {
        const auto library = withList (listOf ({ "A.xml" }));
        EXPECT_EQ (library->locationName (0), "Hall");
        EXPECT_EQ (library->loadLocation (0), CoreString ("0"));
    }
}

TEST_P (Caches, noFileOfTheUsersIsReplacedOrDeletedWhereTheFoldersAreTheSame)
{
    settings.cacheSubPath = settings.programSubPath;
    folder.write ("Setups/Main.xml", listOf ({ "hall.xml" }));
    addProgram ("Hall.XML", std::string (texts::xmlDeclaration) + program ("Hall"));
    addProgram ("HALL.csv", "frequency\tgain\n100\t3\n");
    addProgram ("~2ndlevel.xml", program ("Odd"));
    addProgram ("~2NDLEVEL.CSV", "a line\nwith\ba backspace");
    addProgram ("Empty.txt", "");
    addProgram ("Packed.v2p", packed ("Packed", program ("Packed")));
    auto usersFiles = snapshot();

    const auto library = boot();
    EXPECT_EQ (namesOf (*boot()), (Names { { 0, "Hall" }, { 200, "Packed" } }));
    EXPECT_EQ (deferredIn (*boot()), std::vector { 200 });
    library->storeProgramTree (0, program ("Edited"));
    library->loadLocation (0);
    library->applyListText (listOf ({ "Hall.xml" }), 0, 0, false, false);
    library->clearCacheFiles();

    auto left = snapshot();
    left.erase ("Setups/~scanboot.xml");
    EXPECT_EQ (left, usersFiles);
}

TEST_P (Caches, clearingLeavesTheCacheFolderEmptyAndNamesStayInsideIt)
{
    addProgram ("A.xml", program ("A"));
    folder.write ("Outside.xml", program ("Outside"));
    folder.write ("Setups/Main.xml", listOf ({ "../Outside.xml" }));
    auto expected = snapshot();

    boot()->clearCacheFiles();
    auto left = snapshot();
    EXPECT_EQ (left.erase ("Cache") + left.erase ("Setups/~scanboot.xml"), 2u);
    EXPECT_EQ (left, expected);
}

TEST_P (Caches, whatCannotBeWrittenIsNoError)
{
    addProgram ("A.xml", program ("A", "Reverb"));
    folder.write ("Cache", "a file in the folder's place");
    folder.makeFolder ("Setups/~scanboot.xml");
    const auto files = snapshot();

    const auto library = boot();
    settings.useCache = false;
    EXPECT_EQ (fieldsOf (*library), fieldsOf (*boot()));
    EXPECT_EQ (library->locationName (200), "A");
    EXPECT_EQ (snapshot(), files);
}

TEST_P (Caches, theFilesHaveTheirStatedForm)
{
    addProgram ("Foo.xml", program ("Hall", "Reverb", tag ("VENDOR", "We")));
    boot();

    const auto path = folder.path ("Programs/FOO.xml");
    const auto line = "FOO.xml\t\tHall\tREV\tWe\t\t\t\t0\t0\t" + path + "\t";
    const auto element =
        tag ("CACHE", tag ("ORIGINALFILENAME", "FOO.xml") + tag ("NAME", "Hall") + tag ("VENDOR", "We")
                          + tag ("CATEGORY", "REV") + tag ("DESCRIPTION", "") + tag ("WASCRYPTED", "0")
                          + tag ("CACHEDFILE", path));
    const auto head = std::string (texts::xmlDeclaration).append (texts::generatorLine);
    const auto index = GetParam().asLines ? "FOO\b" + line + "\b\r" : tag ("CACHE2NDLEVEL", element) + "\r\n";

    EXPECT_EQ (folder.read (cacheOf ("FOO")), GetParam().asLines ? line : head + element);
    EXPECT_EQ (folder.read (cacheOf ("~2ndlevel")), GetParam().withIndex ? index : "");
}

TEST_F (Index, loadingPutsNoOldEntryOverAFreshOne)
{
    addProgram ("A.xml", program ("Old"));
    boot();

    addProgram ("A.xml", program ("New"));
    setAge ("Cache/A.xml", 20);
    folder.write ("Setups/Main.xml", listOf ({ "A.xml" }));
    ASSERT_EQ (boot()->locationName (0), "New");

    folder.write ("Setups/Main.xml", list (""));
    EXPECT_EQ (boot()->locationName (200), "New");
}

TEST_F (Index, onceItIsSwitchedOffItsNamesAreGone)
{
    addProgram ("A.xml", program ("Old"));
    boot();
    dateAllWrittenFilesBack();
    addProgram ("A.xml", program ("New"));
    setAge ("Programs/A.xml", 1);

    EXPECT_EQ (boot()->locationName (200), "Old");
    settings.secondLevelCache = false;
    EXPECT_EQ (boot()->locationName (200), "New");
}

TEST_F (Index, oneThatWasLostIsMadeAgainFromTheCacheFiles)
{
    addProgram ("A.xml", program ("A"));
    boot();
    const auto index = folder.read ("Cache/~2ndlevel.xml");
    platform::deleteFile (folder.path ("Cache/~2ndlevel.xml"));

    EXPECT_EQ (deferredIn (*boot()), std::vector { 200 });
    EXPECT_EQ (folder.read ("Cache/~2ndlevel.xml"), index);
}

TEST_F (Index, aProgramThatOneInstanceHasTakenOutStaysOut)
{
    addProgram ("A.xml", program ("A"));
    addProgram ("B.xml", program ("B"));
    const auto first = boot(), second = boot();

    addProgram ("A.xml", R"({"PROGRAM":{"NAME":"fits no <document>"}})");
    first->reloadSavedFile (200);
    addProgram ("B.xml", program ("New"));
    second->reloadSavedFile (201);
    EXPECT_EQ (folder.read ("Cache/~2ndlevel.xml").find ("A.xml"), std::string::npos);
}

TEST_F (Journal, isRewrittenWhenItHasTooManyRepeatsOrEndsInAStump)
{
    struct Case
    {
        int threshold;
        std::string before, after;
    };
    const auto three = record ("1") + record ("2") + record ("3");
    for (const auto& c : { Case { 1, three, record ("3") },
                           { 2, three, three },
                           { 9, record ("3") + "B\bB.xm", record ("3") } })
    {
        settings.compactionThreshold = c.threshold;
        folder.write ("Cache/~2ndlevel.csv", c.before);
        folder.write ("Cache/A.csv", "");
        addProgram ("A.xml", program ("Not read"));

        EXPECT_EQ (boot()->locationName (200), "3");
        EXPECT_EQ (folder.read ("Cache/~2ndlevel.csv"), c.after);
    }
}

TEST_F (Journal, anAppendKeepsWhatIsThereAndARemovalWritesNothing)
{
    folder.write ("Cache/~2ndlevel.csv", record ("1"));
    addProgram ("B.xml", program ("B"));
    const auto library = withList (listOf ({ "B" }));

    const auto journal = folder.read ("Cache/~2ndlevel.csv");
    EXPECT_EQ (journal, record ("1") + "B\b" + folder.read ("Cache/B.csv") + "\b\r");
    library->loadLocation (0);
    EXPECT_EQ (folder.read ("Cache/~2ndlevel.csv"), journal);
}
} // namespace vorlan
