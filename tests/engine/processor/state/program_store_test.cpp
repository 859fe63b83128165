// Saving programs and banks, and the files that must survive it.
#include "tests/engine/processor/processor_fixture.h"
#include "tests/engine/runtime/log/captured_log.h"

namespace vorlan
{
namespace
{
using namespace test;

struct Saving : ProcessorFixture
{
    void describe (std::string_view description) const
    {
        processor->setbs (TextId::programDescription, description);
    }

    std::string descriptionAfterRestart (int location)
    {
        boot();
        select (location);
        return text (TextId::programDescription);
    }

    int addPackedProgram (const std::string& vectorFile = "Lead.v2v")
    {
        const auto program = programText ("Lead", elementWith ("k.wav") + tag ("VECTORFILENAME", vectorFile));
        folder.write ("Programs/Lead.v2p",
                      containerFile ({ { "Lead.xml", program }, { "Notes.txt", "mine" } }));
        folder.write ("Kernels/" + vectorFile, containerFile ({ { "k.wav", kernelFile ({ 0.5 }) } }));
        return addListEntry ("Lead.v2p", tag ("LOAD", "1"));
    }

    std::vector<std::string> itemsOf (std::string_view file) const
    {
        CoreFsys container (arguments.pool);
        EXPECT_TRUE (container.load (folder.path (file)));
        std::vector<std::string> names;
        for (int index = 0; index < container.itemCount(); ++index)
            names.push_back (container.itemName (index).text());
        return names;
    }
};
} // namespace

TEST_F (Saving, aLooseProgramKeepsItsForm)
{
    folder.write ("Programs/Json.xml", R"({"PROGRAM":{"NAME":"Json","A1":{"X":"1"}}})");
    const std::pair<std::string, int> programs[] = { { "Init", 0 },
                                                     { "Warm", addProgram ("Warm", kGainPad) },
                                                     { "Json", addListEntry ("Json.xml") } };
    for (const auto& [name, location] : programs)
    {
        boot();
        select (location);
        describe ("edited");
        runBatch ("SAVEPROGRAM");
        EXPECT_EQ (descriptionAfterRestart (location), "edited") << name;
        EXPECT_EQ (folder.read ("Programs/" + name + ".xml").starts_with ('{'), name == "Json");
    }
}

TEST_F (Saving, aContainerKeepsItsOtherItems)
{
    const auto lead = addPackedProgram();
    boot();
    describe ("edited");
    runBatch ("SAVEPROGRAM");

    EXPECT_EQ (descriptionAfterRestart (lead), "edited");
    CoreFsys container (arguments.pool);
    container.load (folder.path ("Programs/Lead.v2p"));
    EXPECT_EQ (container.itemCount(), 2);
    EXPECT_EQ (container.readItemText ("Notes.txt"), CoreString ("mine"));
}

TEST_F (Saving, aDotInANameStartsNoExtension)
{
    addProgram ("Mix 1.5", kGainPad, true);
    boot();
    for (const std::string name : { "Mix 1.5_01", "Mix 1.5_02" })
    {
        ASSERT_EQ (text (TextId::suggestedFileName), name);
        runBatch ("VERSIONING", { { "VERSIONINGNAME", name } });
        EXPECT_TRUE (folder.holds ("Programs/" + name + ".xml"));
    }
    processor->setbs (TextId::programFileName, "Mix 2.0.XML");
    EXPECT_EQ (text (TextId::locationFileName, element (processor->getbi (IntId::currentLocation))),
               "Mix 2.0.xml");
}

TEST_F (Saving, aDeletedProgramThatStillPlaysIsSavedAsWhatItWas)
{
    const auto lead = addPackedProgram ("Shared.v2v");
    const auto container = folder.read ("Programs/Lead.v2p");
    const auto deleteLead = [&]
    {
        boot();
        describe ("edited");
        runBatch ("DELETEMEMORYLOC", { { "PROG", std::to_string (lead) } });
        ASSERT_EQ (text (TextId::locationName, element (lead)), "0");
    };
    const auto reopen = [&] (std::string project)
    {
        boot().setck (project);
        EXPECT_NEAR (settledGain(), 0.5, 1e-6);
    };
    const auto asUnpacked = [] (std::string project)
    {
        const std::string packed = "<WASCRYPTED> 1";
        return project.replace (project.find (packed), packed.size(), "<WASCRYPTED> 0");
    };

    const std::pair<const char*, std::function<void()>> ways[] = {
        { "at once", [] {} },
        { "from a project", [&] { reopen (processor->getck (false).text()); } },
        { "from a project that calls it unpacked",
          [&] { reopen (asUnpacked (processor->getck (false).text())); } },
    };
    for (const auto& [why, bringAbout] : ways)
    {
        SCOPED_TRACE (why);
        folder.write ("Programs/Lead.v2p", container);
        deleteLead();
        bringAbout();
        runBatch ("SAVEPROGRAM");
        EXPECT_EQ (text (TextId::locationName, element (lead)), "Lead");
        EXPECT_EQ (itemsOf ("Programs/Lead.v2p").size(), 2u);
        EXPECT_EQ (descriptionAfterRestart (lead), "edited");
        EXPECT_NEAR (settledGain(), 0.5, 1e-6);
    }

    deleteLead();
    runBatch ("VERSIONING", { { "VERSIONINGNAME", "Lead_01" } });
    EXPECT_EQ (itemsOf ("Programs/Lead_01.v2p").size(), 1u);
}

TEST_F (Saving, aFileThatIsListedTwiceHasOneText)
{
    const auto warm = addProgram ("Warm", kGainPad, true);
    const auto again = addListEntry ("warm.XML");
    boot();
    describe ("edited");
    processor->setbs (TextId::programName, "Warmer");
    runBatch ("SAVEPROGRAM");
    EXPECT_EQ (text (TextId::locationName, element (again)), "Warmer");

    select (again);
    EXPECT_EQ (text (TextId::programDescription), "edited");
    runBatch ("SAVEPROGRAM");
    EXPECT_EQ (descriptionAfterRestart (warm), "edited");
}

TEST_F (Saving, aRenamedProgramThatAListHasNamedIsStillThere)
{
    keys["LAZYLOADING"] = "1";
    const auto warm = addProgram ("Warm", kGainPad, true);
    const auto listing = tag ("SETUP", listEntry (warm, "Warm.xml"));
    boot().setbs (TextId::setupText, listing);
    processor->setbs (TextId::programFileName, "New");
    select (0);
    select (warm);
    EXPECT_EQ (programName(), "Warm");
}

TEST_F (Saving, aContainerThatCannotBeReadStaysAsItIs)
{
    addPackedProgram();
    boot();
    folder.write ("Programs/Lead.v2p", "damaged");
    runBatch ("SAVEPROGRAM");
    EXPECT_EQ (folder.read ("Programs/Lead.v2p"), "damaged");
}

TEST_F (Saving, anExplicitProgramRateIsSavedUnrounded)
{
    addKernelProgram ("Warm", { 1 }, true, tag ("PROGRAMRATE", "4000"));
    auto& p = boot();
    ASSERT_EQ (p.getbl (LongId::programRate), 5804);
    EXPECT_GT (p.getbs (TextId::programDocument).find (tag ("PROGRAMRATE", " 4000 ")), 0);

    p.setbl (LongId::programRate, 7000);
    EXPECT_GT (p.getbs (TextId::programDocument).find (tag ("PROGRAMRATE", " 7000 ")), 0);

    p.setbb (BoolId::programRateFromProgram, false);
    EXPECT_EQ (p.getbs (TextId::programDocument).find ("<PROGRAMRATE>"), 0);
}

TEST_F (Saving, aTimeThatIsSetToItselfIsNotEdited)
{
    addProgram ("Warm",
                kGainPad + tag ("EVF1", tag ("MINATTACK", "333"))
                    + tag ("ENV1", tag ("TIME", tag ("ATTACK", "333"))),
                true);
    auto& p = boot();
    p.setbl (LongId::evfMinAttack, p.getbl (LongId::evfMinAttack, element (0)), element (0));
    p.setbl (LongId::envTime, p.getbl (LongId::envTime, element (0, 0)), element (0, 0));
    p.setbv (CommandId::applyEnv, element (0));

    const auto document = readTreeOrNull (p.getbs (TextId::programDocument));
    EXPECT_EQ (document->findPath ({ "PROGRAM", "EVF1" })->getDouble ("MINATTACK"), 333);
    EXPECT_EQ (document->findPath ({ "PROGRAM", "ENV1", "TIME" })->getDouble ("ATTACK"), 333);
}

TEST_F (Saving, aTimeStaysWhatItWasWhenItWasSetWhateverRateTheHostHasByNow)
{
    addKernelProgram ("Warm", std::vector<double> (4410, 0.001), true,
                      tag ("EVF1", tag ("MINATTACK", "100000") + tag ("MAXATTACK", "200000"))
                          + tag ("ENV1", tag ("TIME", tag ("ATTACK", "100000") + tag ("DECAY", "200000"))));
    auto& p = boot();
    p.setbi (IntId::updateSampleRate, 96000);
    p.setbl (LongId::evfMaxAttack, 9600, element (0));
    p.setbl (LongId::envTime, 9600, element (0, 1));
    p.setbv (CommandId::applyEnv, element (0));
    p.setbd (DoubleId::elementLength, 10'000, element (0, 1));

    const auto document = readTreeOrNull (p.getbs (TextId::programDocument));
    const auto savedTime = [&] (KeyPath section, std::string_view key)
    { return document->findPath (section)->getDouble (key); };
    EXPECT_EQ (savedTime ({ "PROGRAM", "EVF1" }, "MINATTACK"), 100'000);
    EXPECT_EQ (savedTime ({ "PROGRAM", "EVF1" }, "MAXATTACK"), 100'000);
    EXPECT_EQ (savedTime ({ "PROGRAM", "ENV1", "TIME" }, "ATTACK"), 100'000);
    EXPECT_EQ (savedTime ({ "PROGRAM", "ENV1", "TIME" }, "DECAY"), 100'000);
    EXPECT_NEAR (savedTime ({ "PROGRAM", "H1", "ELEMENT", "VECTOR", "COMMON", "OT1" }, "LENGTH"), 100'000,
                 100);
    EXPECT_EQ (savedTime ({ "PROGRAM", "H1", "ELEMENT", "VECTOR", "COMMON", "OT2" }, "LENGTH"), 10'000);
    EXPECT_EQ (savedTime ({ "PROGRAM" }, "FORCERATE"), 96'000);
}

TEST_F (Saving, aVersionGetsTheNextFreeLocationAndAFileOfItsOwn)
{
    keys["SKIPDUPLICATES"] = "1"; // it has its original's name, but is no duplicate
    const auto warm = addProgram ("Warm", kGainPad, true);
    addProgram ("Cold", kGainPad);
    auto& p = boot();
    const auto original = folder.read ("Programs/Warm.xml");

    describe ("edited");
    ASSERT_EQ (text (TextId::suggestedFileName), "Warm_01");
    runBatch ("VERSIONING", { { "VERSIONINGNAME", "Warm_01" } });
    EXPECT_EQ (p.getbi (IntId::currentLocation), 3);
    EXPECT_EQ (folder.read ("Programs/Warm.xml"), original);

    select (warm);
    EXPECT_EQ (text (TextId::programDescription), "");
    EXPECT_EQ (text (TextId::suggestedFileName), "Warm_02");
    EXPECT_EQ (descriptionAfterRestart (addListEntry ("Warm_01.xml")), "edited");
}

TEST_F (Saving, aVersionFindsRoomBehindAFullBank)
{
    keys["LAZYLOADING"] = "1";
    while (addListEntry ("Init.xml") < ProgramLibrary::kBankSize - 1)
        ;
    auto& p = boot();
    runBatch ("VERSIONING", { { "VERSIONINGNAME", "Init_01" } });
    EXPECT_EQ (p.getbi (IntId::currentLocation), ProgramLibrary::kBankSize);
    EXPECT_TRUE (folder.holds ("Programs/Init_01.xml"));
}

TEST_F (Saving, aPackedVersionStillFindsTheVectorsOfItsOriginal)
{
    addPackedProgram();
    boot();
    runBatch ("VERSIONING", { { "VERSIONINGNAME", "Lead_01" } });

    const auto version = addListEntry ("Lead_01.v2p");
    boot();
    select (version);
    EXPECT_NEAR (settledGain(), 0.5, 1e-6);
}

TEST_F (Saving, noNameReachesAFileOfAnotherProgramOrOutsideTheFolder)
{
    const auto warm = addProgram ("Warm", kGainPad, true);
    folder.write ("Programs/Warm_01.xml", "mine");
    auto& p = boot();

    for (const auto& name : { std::string ("warm_01"), { "../Outside" }, folder.path ("Outside"), {} })
    {
        SCOPED_TRACE (name);
        runBatch ("VERSIONING", { { "VERSIONINGNAME", name } });
        EXPECT_EQ (p.getbi (IntId::currentLocation), warm);
        EXPECT_EQ (text (TextId::locationName, element (warm + 1)), "0");

        p.setbs (TextId::programFileName, name);
        EXPECT_EQ (text (TextId::locationFileName, element (warm)), "Warm.xml");
    }

    p.setck (tag ("SETUP", programText ("Warm", kGainPad + tag ("ORIGINALFILENAME", "../Outside.xml"))));
    runBatch ("SAVEPROGRAM");
    runBatch ("SAVEBANK", { { "BANK", "0" }, { "LIBRARY", "../Outside.xml" } });
    EXPECT_FALSE (folder.holds ("Outside.xml"));
    EXPECT_EQ (folder.read ("Programs/Warm_01.xml"), "mine");
}

TEST_F (Saving, aNewNameIsLostToTheProcessorThatSavesItFirst)
{
    addProgram ("Warm", kGainPad, true);
    boot().setbs (TextId::programFileName, "Mix");
    folder.write ("Programs/mix.xml", "another's");
    runBatch ("SAVEPROGRAM");
    EXPECT_EQ (folder.read ("Programs/mix.xml"), "another's");

    for (const auto* description : { "first", "second" })
    {
        describe (description);
        processor->setbs (TextId::programFileName, "Mix_01");
        runBatch ("SAVEPROGRAM");
        EXPECT_NE (folder.read ("Programs/Mix_01.xml").find (description), std::string::npos);
    }
}

TEST_F (Saving, aRenamedProgramThatWasSavedAndThenDeletedIsSavedAgain)
{
    const auto warm = addProgram ("Warm", kGainPad, true);
    boot().setbs (TextId::programFileName, "New");
    runBatch ("SAVEPROGRAM");

    runBatch ("DELETEMEMORYLOC", { { "PROG", std::to_string (warm) } });
    describe ("edited");
    runBatch ("SAVEPROGRAM");
    EXPECT_NE (folder.read ("Programs/New.xml").find ("edited"), std::string::npos);
}

TEST_F (Saving, aRenamedProgramAndItsBankCanBeReadAgain)
{
    addProgram ("Warm", kGainPad, true);
    boot().setbs (TextId::programFileName, "Warmer");
    describe ("edited");
    runBatch ("SAVEPROGRAM");
    runBatch ("SAVEBANK", { { "BANK", "0" }, { "LIBRARY", "Saved.xml" } });
    EXPECT_EQ (descriptionAfterRestart (1), "");

    keys["SETUPROMNAME"] = "Saved.xml";
    EXPECT_EQ (descriptionAfterRestart (1), "edited");
}

TEST_F (Saving, aNewNameShowsAtTheNextBootAlsoFromACache)
{
    keys["SCANBOOT"] = keys["CACHE2NDLEVEL"] = "1";
    keys["CACHESUBPATH"] = "Cache/";
    folder.write ("Programs/Scanned.xml", programText ("Old", kGainPad));
    const auto scanned = kScannedBank * ProgramLibrary::kBankSize;
    boot();
    boot();
    ASSERT_EQ (text (TextId::locationName, element (scanned)), "Old");
    select (scanned);
    processor->setbs (TextId::programName, "New");
    runBatch ("SAVEPROGRAM");
    boot();
    EXPECT_EQ (text (TextId::locationName, element (scanned)), "New");
}

TEST_F (Saving, aLazyLibraryKnowsItsProgramsByNameOnceTheyWereRead)
{
    keys["LAZYLOADING"] = "1";
    keys["CACHESUBPATH"] = "Cache/";
    const auto category = tag ("CATEGORY", "Reverb");
    folder.write ("Programs/File.xml", programText ("Hall", kGainPad + category));
    const auto hall = addListEntry ("File.xml");
    const auto other = addProgram ("Other", kGainPad);
    const auto listing = tag ("SETUP", listEntry (hall, "Other.xml"));

    const std::pair<const char*, std::function<void()>> ways[] = {
        { "loaded twice", [] {} },
        { "saved", [&] { runBatch ("SAVEPROGRAM"); } },
        { "replaced by a list", [&] { processor->setbs (TextId::setupText, listing); } },
    };
    for (const auto& [why, bringAbout] : ways)
    {
        SCOPED_TRACE (why);
        boot();
        for (const auto location : { hall, other, hall })
            select (location);
        bringAbout();

        boot();
        EXPECT_EQ (text (TextId::locationName, element (hall)), "Hall");
        EXPECT_EQ (text (TextId::locationCategory, element (hall, 0)), "REV");
    }
}

TEST_F (Saving, aLocationWhoseProgramIsNotTheOneThatPlaysKeepsItsFileAndItsText)
{
    const auto warm = addProgram ("Warm", kGainPad, true);
    const auto cold = addKernelProgram ("Cold", { 0.5 });
    const auto original = folder.read ("Programs/Cold.xml");
    folder.write ("Lists/Cold.xml", tag ("SETUP", listEntry (warm, "Cold.xml")));

    const std::pair<const char*, std::function<void()>> ways[] = {
        { "location 0 plays in its place",
          [&]
          {
              folder.write ("Kernels/Cold.wav", "rubbish");
              select (cold);
              folder.write ("Kernels/Cold.wav", kernelFile ({ 0.5 }));
          } },
        { "a list waits for its reload",
          [&]
          {
              processor->setbs (TextId::listFileName, "Cold.xml");
              processor->getbb (BoolId::applyListFile);
          } },
        { "it was moved onto the current one",
          [&]
          {
              runBatch ("OVERWRITEMEMORYLOC",
                        { { "OLDPROGRAM", std::to_string (cold) }, { "NEWPROGRAM", std::to_string (warm) } });
          } },
    };
    for (const auto& [why, bringAbout] : ways)
    {
        SCOPED_TRACE (why);
        auto& p = boot();
        bringAbout();

        const CapturedLog log (1);
        p.getck (false);
        p.setbs (TextId::programFileName, "Cold");
        for (const auto* step : { "SAVEPROGRAM", "SAVEPROGRAM_1", "VERSIONING" })
            runBatch (step, { { "VERSIONINGNAME", "Cold_01" } });

        EXPECT_EQ (folder.read ("Programs/Cold.xml"), original);
        EXPECT_FALSE (folder.holds ("Programs/Cold_01.xml"));
        EXPECT_EQ (std::ranges::count_if (log.lines(), [] (auto& line)
                                          { return line.find ("nothing is saved") != line.npos; }),
                   3);

        runBatch ("READPROGRAM", { { "NEWPROGRAM", std::to_string (p.getbi (IntId::currentLocation)) } });
        EXPECT_EQ (programName(), "Cold");
    }
}

TEST_F (Saving, aProgramThatWasMovedIsStillSavedToItsOwnFile)
{
    const auto warm = addProgram ("Warm", kGainPad, true);
    boot().setbi (IntId::currentLocation, 7);
    runBatch ("OVERWRITEMEMORYLOC", { { "OLDPROGRAM", std::to_string (warm) }, { "NEWPROGRAM", "7" } });
    describe ("edited");
    runBatch ("SAVEPROGRAM");
    EXPECT_EQ (descriptionAfterRestart (warm), "edited");
}
} // namespace vorlan
