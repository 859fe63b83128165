// What a processor's state chunk holds, and what comes back from it.
#include "tests/engine/processor/processor_fixture.h"

namespace vorlan
{
namespace
{
using namespace test;

constexpr auto kMix3 = element (2), kGainOut = element (ProgramComponents::kGainOut);

struct Recall : ProcessorFixture
{
    Recall()
    {
        for (const std::string name : { "Warm", "Cold", "Bright" })
            folder.write ("Lists/" + name + ".xml", tag ("SETUP", listEntry (warm, name + ".xml")));
    }

    double mix3() const { return processor->getbd (DoubleId::parameterBase, kMix3); }
    void setMix3 (double value) const { processor->setbd (DoubleId::parameterBase, value, kMix3); }

    bool request (std::string_view list) const
    {
        processor->setbs (TextId::listFileName, list);
        return processor->getbb (BoolId::applyListFile);
    }

    // Each has MIX3 at 0.75.
    const int warm = addKernelProgram ("Warm", { 0.5 }, false, tag ("MIX3", "0.5"));
    const int cold = addProgram ("Cold", kGainPad + tag ("MIX3", "0.5"));
    const int bright = addProgram ("Bright", kGainPad + tag ("MIX3", "0.5"));
};
} // namespace

TEST_F (Recall, bothFormsBringBackProgramAndParameters)
{
    for (const bool lazy : { false, true })
    {
        SCOPED_TRACE (lazy);
        auto& p = boot();
        EXPECT_EQ (p.getck (false), "NOCHUNK");

        select (warm);
        setMix3 (0.5); // stored as 0, which is a value like any other
        p.setbd (DoubleId::parameterBase, 0.25, kGainOut);
        const auto chunk = p.getck (lazy);

        setMix3 (1);
        select (cold);
        p.setck ({ chunk.text(), chunk.view().size() + 1 });
        EXPECT_EQ (programName(), "Warm");
        EXPECT_EQ (mix3(), 0.5);

        // A save during the restore must not put the playing program in place of the chunk's.
        setMix3 (1);
        settle(); // the restore then waits for a fade
        {
            const std::jthread saves (
                [&] (std::stop_token stop)
                {
                    while (! stop.stop_requested())
                        p.getck (false);
                });
            p.setck (chunk);
        }
        EXPECT_EQ (mix3(), 0.5);

        construct().setck (chunk);
        EXPECT_EQ (processor->getbi (IntId::currentLocation), warm);
        EXPECT_NEAR (settledGain(), 0.25, 1e-6);
    }
}

TEST_F (Recall, aLazyOneHoldsTheSelectionTheActiveParametersAndTheRate)
{
    auto& p = boot();
    select (warm);
    setMix3 (0.5);
    const auto values = "<PROGRAMLAZY><MIX3> 0 </MIX3><MIX9> 0.5 </MIX9><MIX10> 0.5 </MIX10>"
                        "<FORCERATE> 44100 </FORCERATE></PROGRAMLAZY>";
    EXPECT_EQ (p.getck (true).text(), tag ("SETUP", tag ("SELECTEDPROGRAM", " 1 ") + values));

    p.setbb (BoolId::chunkOption, false);
    EXPECT_EQ (p.getck (true).text(), tag ("SETUP", values));
}

TEST_F (Recall, inModeFourALazyOneFindsItsFileAtAnotherLocation)
{
    boot().setbi (IntId::chunkMode, 4);
    select (warm);
    const auto chunk = processor->getck (true);

    listEntries = { listEntry (0, "Init.xml"), listEntry (1, "Cold.xml"), listEntry (2, "Warm.xml") };
    boot().setck (chunk);
    EXPECT_EQ (programName(), "Warm");
}

TEST_F (Recall, onlyTheFirstLazyOneForcesItsRate)
{
    auto& p = boot();
    for (const auto* rate : { "48000", "96000" })
        p.setck (tag ("SETUP", tag ("PROGRAMLAZY", tag ("FORCERATE", rate))));
    EXPECT_EQ (p.getbi (IntId::sampleRate), 48000);
}

TEST_F (Recall, aProgramBringsItsForcedRateUnlessThatIsDisabled)
{
    const auto chunk =
        tag ("SETUP", programText ("Fast", kGainPad + tag ("SEQUENCE", "9") + tag ("FORCERATE", "96000")));
    for (const bool disabled : { false, true })
    {
        keys["DISABLEFORCERATE"] = std::to_string (disabled);
        boot().setck (chunk);
        EXPECT_EQ (programName(), "Fast");
        EXPECT_EQ (processor->getbi (IntId::sampleRate), disabled ? 44100 : 96000);
    }
}

TEST_F (Recall, withLazyOptimizationTheSameProgramIsNotLoadedAgain)
{
    keys["LAZYOPTIMIZATION"] = "1";
    auto& p = boot();
    select (warm);
    const auto chunk = p.getck (true);

    setMix3 (0);
    p.setbd (DoubleId::gainPadIn, 0.5);
    p.setck (chunk);
    EXPECT_EQ (mix3(), 0.75);
    EXPECT_EQ (p.getbd (DoubleId::gainPadIn), 0.5);

    request ("Cold.xml");
    p.setck ("NOCHUNK");
    const auto withList = p.getck (true);
    boot();
    select (warm);
    processor->setck (withList);
    EXPECT_EQ (programName(), "Cold") << "the same location, but another program";
}

TEST_F (Recall, listsComeBackForAllTheirLocationsOrWithAddOnSetupForTheCurrentOne)
{
    struct Case
    {
        bool lazy, addOnSetup;
        int location;
        std::string playing, first, seventh;
    };
    for (const auto& c : { Case { false, false, warm, "Cold", "Cold", "Bright" },
                           { true, false, warm, "Cold", "Cold", "Bright" },
                           { true, true, warm, "Cold", "Cold", "0" },
                           { true, true, bright, "Bright", "Warm", "0" } })
    {
        keys["CHUNKADDONSETUP"] = std::to_string (c.addOnSetup);
        boot().setbs (TextId::setupText, tag ("SETUP", listEntry (warm, "Cold.xml")));
        processor->setbs (TextId::setupText, tag ("SETUP", listEntry (7, "Bright.xml")));
        select (c.location);

        const auto chunk = processor->getck (c.lazy);
        SCOPED_TRACE (chunk.text());
        boot().setck (chunk);
        EXPECT_EQ (programName(), c.playing);
        EXPECT_EQ (text (TextId::locationName, element (warm)), c.first);
        EXPECT_EQ (text (TextId::locationName, element (7)), c.seventh);
    }
}

TEST_F (Recall, aTagInAUsersTextCostsNothingElse)
{
    auto& p = boot();
    select (warm);
    setMix3 (0.25);
    p.setbs (TextId::programFileName, "</A>");
    p.setbs (TextId::setupText, "<SETUP>"); // cut off, it must not stand in the next list's way
    p.setbs (TextId::setupText, R"({"SETUP":{"PROGRAM":{"NOTE":"</A></A></A>","SEQUENCE":7,)"
                                R"("FILENAME":"Bright.xml"}}})");

    const auto chunk = p.getck (false);
    boot().setck (chunk);
    EXPECT_EQ (programName(), "Warm");
    EXPECT_EQ (mix3(), 0.25);
    EXPECT_EQ (text (TextId::locationName, element (7)), "Bright");
}

TEST_F (Recall, theLastOneThatWasTakenIsAppliedOnceOnCommand)
{
    auto& p = boot();
    select (warm);
    p.getck (false);
    for (const auto* name : { "Warm", "Cold" })
    {
        select (cold);
        p.setbv (CommandId::applyChunkBuffer);
        EXPECT_EQ (programName(), name);
    }
}

TEST_F (Recall, aProgramWhoseFileIsGoneStillFindsItsKernels)
{
    boot();
    select (warm);
    const auto chunk = processor->getck (false);

    std::filesystem::remove (folder.path ("Programs/Warm.xml"));
    boot().setck (chunk);
    EXPECT_NEAR (settledGain(), 0.5, 1e-6);
}

TEST_F (Recall, oneThatIsUnusableOrIgnoredChangesNothing)
{
    const auto selection = tag ("SELECTEDPROGRAM", "2");
    struct Case
    {
        std::string chunk, key = "UNUSED";
    };
    for (const auto& c :
         { Case { "" },
           { "rubbish" },
           { "<SETUP><SELECTEDPROGRAM>2</SELECTED" },
           { tag ("OTHER", selection) },
           { tag ("SETUP", selection + std::string (StateChunk::kLargestChunk, ' ')) },
           { " NOCHUNK " },
           { tag ("SETUP", selection + tag ("CHUNKIGNORE", "1")) },
           { tag ("SETUP", selection), "CHUNKIGNORE" },
           { tag ("SETUP", selection + tag ("PROGRAMLAZY", tag ("MIX3", "1"))), "CHUNKIGNORELAZY" } })
    {
        SCOPED_TRACE (c.chunk.substr (0, 80));
        keys[c.key] = "1";
        auto& p = boot();
        keys.erase (c.key);
        select (warm);
        setMix3 (0.25);

        p.setck (c.chunk);
        EXPECT_EQ (programName(), "Warm");
        EXPECT_EQ (mix3(), 0.25);
        EXPECT_TRUE (p.getbb (BoolId::loadFinished));
    }
}

TEST_F (Recall, aDelayedOneIsAppliedOnceByItsBatch)
{
    auto& p = boot();
    p.setck (tag ("SETUP", tag ("SELECTEDPROGRAM", "2")), true);
    EXPECT_EQ (programName(), "Init");
    runBatch ("DELAYEDCHUNK");
    EXPECT_EQ (programName(), "Cold");

    select (warm);
    runBatch ("DELAYEDCHUNK");
    EXPECT_EQ (programName(), "Warm");
}

TEST_F (Recall, aListWaitsForItsReloadThroughFurtherRequestsAndSaves)
{
    auto& p = boot();
    select (warm);
    EXPECT_FALSE (request ("Warm.xml"));
    EXPECT_FALSE (request ("Missing.xml"));
    EXPECT_TRUE (request ("Cold.xml"));
    EXPECT_TRUE (request ("Cold.xml")) << "the reload is still due";

    p.getck (false);
    EXPECT_EQ (programName(), "Warm");
    p.setck ("NOCHUNK");
    EXPECT_EQ (programName(), "Cold");
    EXPECT_FALSE (request ("Cold.xml"));
}

TEST_F (Recall, aListComesFromTheAddOnFolderAContainerOrAText)
{
    keys["ADDONSUBPATH"] = "Addons/";
    folder.write ("Addons/Extra.xml", folder.read ("Lists/Cold.xml"));
    folder.write ("Addons/Pack.v2s",
                  containerFile ({ { "Lists/Boot.xml", folder.read ("Lists/Bright.xml") } }));
    auto& p = boot();
    select (warm);

    for (const auto& [list, name] : { std::pair { "Extra.xml", "Cold" }, { "Pack.v2s", "Bright" } })
    {
        EXPECT_TRUE (request (list));
        p.setck ("NOCHUNK");
        EXPECT_EQ (programName(), name);
    }
    p.setbs (TextId::setupText, folder.read ("Lists/Warm.xml"));
    EXPECT_EQ (programName(), "Warm");
}

TEST_F (Recall, theReloadKeepsTheParametersWhenAskedTo)
{
    for (const bool keep : { false, true })
    {
        keys["ADDONREPLACERECALL"] = std::to_string (keep);
        boot();
        select (warm);
        setMix3 (0.25);
        request ("Cold.xml");
        processor->setck ("NOCHUNK");
        EXPECT_EQ (mix3(), keep ? 0.25 : 0.75);
    }
}

TEST_F (Recall, theLastListAndTheEditsOfItsProgramSurviveSessionAfterSession)
{
    listEntries.resize (2);
    for (const bool lazy : { false, true })
    {
        boot();
        select (warm);
        for (const std::string name : { "Cold", "Bright", "Cold" })
        {
            SCOPED_TRACE (name + (lazy ? ", lazy" : ""));
            request (name + ".xml");
            processor->setck ("NOCHUNK");
            setMix3 (0.25);

            const auto chunk = processor->getck (lazy);
            boot().setck (chunk);
            EXPECT_EQ (programName(), name);
            EXPECT_EQ (mix3(), 0.25);
            EXPECT_FALSE (request (name + ".xml"));
        }
    }
}
} // namespace vorlan
