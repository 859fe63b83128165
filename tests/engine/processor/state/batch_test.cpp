// The batches that load programs and rearrange the library, and the two stores that they read.
#include "tests/engine/processor/processor_fixture.h"

namespace vorlan
{
namespace
{
using namespace test;
using Texts = std::vector<std::string>;

constexpr auto kMix1 = element (0), kGainIn = element (ProgramComponents::kGainIn);

// A, B and C at the locations 1 to 3, of which A plays.
struct Batch : ProcessorFixture
{
    Batch()
    {
        for (const std::string name : { "A", "B", "C" })
            addProgram (name, kGainPad + tag ("MIX1", "0"), name == "A");
    }

    // The first letters of the locations 0 to 4; "0" is an unused one.
    std::string locations() const
    {
        std::string letters;
        for (int location = 0; location < 5; ++location)
            letters += text (TextId::locationName, element (location)).front();
        return letters;
    }
};
} // namespace

TEST_F (Batch, eachLeavesItsMessagesItsProgramAndItsLibrary)
{
    folder.write ("Lists/Other.xml", tag ("SETUP", listEntry (0, "Init.xml") + listEntry (1, "C.xml")));
    struct Case
    {
        std::string step;
        Keys arguments;
        Texts messages;
        std::string playing, locations = "IABC0";
    };
    const Case cases[] = {
        { "READPROGRAM", { { "NEWPROGRAM", "2" } }, { "loading 2", "loaded B" }, "B" },
        { "READPROGRAM", { { "NEWPROGRAM", "0" } }, { "loading 0 ", "loaded Init" }, "Init" },
        { "READPROGRAM", { { "NEWPROGRAM", "50" } }, { "loading 50", "loaded Init" }, "Init" },
        { "READPROGRAMSKIPINIT", { { "NEWPROGRAM", "9" } }, { "" }, "B" },
        { "READSETUP",
          { { "BANK", "0" }, { "LIBRARY", "Other.xml" } },
          { "cleared", "loaded Other.xml", "loaded C" },
          "C",
          "IC000" },
        { "CLEARBANK", { { "BANK", "1" } }, { "cleared", "loaded A" }, "A" },
        { "DELETEMEMORYLOC", { { "PROG", "2" } }, { "deleted 2" }, "A", "IA0C0" },
        { "REPLACEMEMORYLOC",
          { { "NEWPROGRAM", "3" }, { "OLDPROGRAM", "1" } },
          { "loading 3", "loaded C", "deleted 1" },
          "C",
          "I0BC0" },
        { "REPLACEMEMORYLOC_2", { { "OLDPROGRAM", "4" } }, { "loaded Init", "deleted 4" }, "Init" },
        { "OVERWRITEMEMORYLOC",
          { { "NEWPROGRAM", "4" }, { "OLDPROGRAM", "2" } },
          { "moved 2" },
          "A",
          "IA0CB" },
        { "OVERWRITEMEMORYLOC", { { "NEWPROGRAM", "2" }, { "OLDPROGRAM", "2" } }, { "moved 2" }, "A" },
        { "DYNAMICRELOAD", {}, { "DYNAMICRELOAD" }, "A" },
        { "NOSUCHSTEP", {}, {}, "A" },
    };

    for (auto c : cases)
    {
        SCOPED_TRACE (c.step);
        c.arguments.insert ({ { "LOADING", "loading" },
                              { "LOADED", "loaded" },
                              { "BANKCLEARED", "cleared" },
                              { "DELETED", "deleted" },
                              { "MOVED", "moved" } });
        boot();
        EXPECT_EQ (runBatch (c.step, c.arguments), c.messages);
        EXPECT_EQ (programName(), c.playing);
        EXPECT_EQ (locations(), c.locations);
        EXPECT_FALSE (processor->getbb (BoolId::standby));
    }
}

TEST_F (Batch, aLoadWaitsForItsNumberAndThenHoldsStandbyToTheEnd)
{
    auto& p = boot();
    parts().batch.store.set ("NEXTSTEP", "READPROGRAM");
    EXPECT_FALSE (p.getbb (BoolId::runBatchStep));
    EXPECT_FALSE (p.getbb (BoolId::standby));

    parts().batch.store.set ("NEWPROGRAM", "2");
    for (const bool isOver : { false, false, true, true })
    {
        EXPECT_EQ (p.getbb (BoolId::runBatchStep), isOver);
        EXPECT_EQ (p.getbb (BoolId::standby), ! isOver);
    }
}

TEST_F (Batch, theLoadsDifferInWhatTheyCarryOver)
{
    struct Case
    {
        std::string step, key;
        bool carriesMix, carriesGain, remembersEdits;
    };
    for (const auto& c : { Case { "READPROGRAM", "UNUSED", false, false, true },
                           { "READPROGRAMSKIPINIT", "UNUSED", false, false, true },
                           { "READPROGRAMSKIPINITNOMEMORY", "UNUSED", true, true, true },
                           { "READPROGRAMGAINNOMEMORY", "UNUSED", false, true, true },
                           { "READPROGRAMNOMEMORY", "UNUSED", true, true, true },
                           { "READPROGRAMNOMEMORY", "NOMEMORY", true, true, false },
                           { "READPROGRAMNOMEMORY", "FORCENOMEMORY", false, false, false } })
    {
        SCOPED_TRACE (c.step + " " + c.key);
        keys[c.key] = "1";
        auto& p = boot();
        keys.erase (c.key);
        p.setbd (DoubleId::parameterBase, 0.25, kMix1);
        p.setbd (DoubleId::parameterBase, 0.25, kGainIn);

        runBatch (c.step, { { "NEWPROGRAM", "2" } });
        EXPECT_EQ (programName(), "B");
        EXPECT_EQ (p.getbd (DoubleId::parameterBase, kMix1), c.carriesMix ? 0.25 : 0.5);
        EXPECT_EQ (p.getbd (DoubleId::parameterBase, kGainIn), c.carriesGain ? 0.25 : 0.5);

        select (1);
        EXPECT_EQ (p.getbd (DoubleId::parameterBase, kMix1), c.remembersEdits ? 0.25 : 0.5);
    }
}

TEST_F (Batch, theNextLocationIsNeverZeroAndItsSearchEnds)
{
    boot();
    select (3);
    runBatch ("READPROGRAMSKIPINIT", { { "NEWPROGRAM", "1" } });
    EXPECT_EQ (programName(), "A");

    listEntries.resize (1);
    boot();
    runBatch ("READPROGRAMSKIPINIT", { { "NEWPROGRAM", "1" } });
    EXPECT_EQ (processor->getbi (IntId::currentLocation), 0);
}

TEST_F (Batch, aLoadIsOnlyForItsMidiChannel)
{
    struct Case
    {
        std::string own, meant;
        bool attached, loads;
    };
    for (const auto& c : { Case { "3", "5", false, false },
                           { "3", "3", false, true },
                           { "3", "", false, true },
                           { "3", "-1", false, true },
                           { "-1", "5", false, true },
                           { "42", "", false, false },
                           { "42", "", true, true } })
    {
        keys["MIDICHANNEL"] = c.own;
        boot().setbb (BoolId::controllerAttached, c.attached);
        runBatch ("READPROGRAM", { { "NEWPROGRAM", "2" }, { "MIDICHANNEL", c.meant } });
        EXPECT_EQ (programName(), c.loads ? "B" : "A") << c.own << " " << c.meant;
    }
}

TEST_F (Batch, monoAndHybridTakeEffectWithTheirReload)
{
    keys["SKIPDUPLICATES"] = "1"; // which is not meant for these
    const auto location = std::to_string (addKernelProgram ("Long", std::vector (256, 1.0 / 512), true));
    auto& p = boot();
    for (const bool on : { true, false })
    {
        runBatch ("CHANGEMONO", { { "BVFORCEMONO", std::to_string (on) }, { "NEWPROGRAM", location } });
        runBatch ("CHANGEHYBRID", { { "BVFORCEHYBRID", std::to_string (on) }, { "NEWPROGRAM", location } });
        EXPECT_EQ (p.getbb (BoolId::monoMode), on);
        EXPECT_EQ (parts().units.hybridMode, on);
        EXPECT_NEAR (settledGain(), 0.5, 1e-9);
    }
}

TEST_F (Batch, aStepThatFailsEndsItAndStandbyWithIt)
{
    // The new rate needs new crossfade tables.
    addKernelProgram ("Smooth", { 0.5 }, true, tag ("SMOOTH", "1"));
    auto& p = boot();
    p.setck (tag ("SETUP", tag ("PROGRAMLAZY", tag ("FORCERATE", "96000"))), true);
    arguments.pool->setLimit (1);

    EXPECT_EQ (runBatch ("DELAYEDCHUNK"), Texts { "" });
    EXPECT_TRUE (p.getbb (BoolId::loadFinished)) << "the chunk is no longer in progress";
    EXPECT_NEAR (settledGain(), 0.5, 1e-9);
}

TEST_F (Batch, aChoiceGoesThroughTheCombinationIndex)
{
    // Two groups of two buttons, which weigh 0 and 1, and 0 and 2.
    auto& p = boot();
    for (const auto& [button, weight, group] :
         { std::tuple { 0, 0, 0 }, { 1, 1, 0 }, { 2, 0, 1 }, { 3, 2, 1 } })
        p.setbi (IntId::combinationEntry, button, element (weight, group));
    p.setbv (CommandId::rebuildCombinations);
    EXPECT_TRUE (p.getbb (BoolId::combinationsEnabled));

    for (const auto& [button, program] : { std::pair { 3, "C" }, { 0, "B" } })
    {
        EXPECT_FALSE (p.getbb (BoolId::combinationHasItem, element (button)));
        runBatch ("READPROGRAM", { { "NEWPROGRAM", std::to_string (button + 1) } });
        EXPECT_EQ (programName(), program);
        EXPECT_TRUE (p.getbb (BoolId::combinationHasItem, element (button)));
    }
}

TEST (CombinationIndex, keepsTheLocationWhereItCannotCombine)
{
    CombinationIndex index;
    EXPECT_EQ (index.combine (10, 1), 1) << "it is off";

    for (const auto& [item, weight, level] :
         { std::tuple { 0, 0, 0 }, { 1, 1, 0 }, { 2, 0, 1 }, { 3, 10, 1 } })
        index.setItem (item, weight, level);
    index.setItem (2'000'000'000, 1, 0);
    index.setItem (4, 1, 2'000'000'000);
    index.rebuild();

    for (const auto& [location, choice, result] :
         { std::tuple { 10, 1, 11 }, { 11, 2, 1 }, { 5, 1, 5 }, { 10, 4, 10 }, { 10, -1, 10 } })
        EXPECT_EQ (index.combine (location, choice), result) << location << " " << choice;
}

TEST (CombinationIndex, takesTheLastOfTheCombinationsThatLeadToALocation)
{
    CombinationIndex index;
    for (const auto& [item, weight, level] :
         { std::tuple { 0, 0, 0 }, { 1, 1, 0 }, { 2, 0, 1 }, { 3, 1, 1 } })
        index.setItem (item, weight, level);
    index.rebuild();
    EXPECT_EQ (index.combine (1, 0), 0);
    EXPECT_TRUE (index.combinationHas (1, 1));
}

TEST (CombinationIndex, staysEmptyBeyond65536Combinations)
{
    for (const int levels : { 16, 17 })
    {
        CombinationIndex index;
        for (int item = 0; item < 2 * levels; ++item)
            index.setItem (item, (item % 2) << (item / 2), item / 2);
        index.rebuild();
        EXPECT_EQ (index.combine (1, 31), levels == 16 ? 32769 : 1);
    }
}

TEST (XmlValueStore, keysIgnoreCaseAndBlanksAndZeroIsAValue)
{
    XmlValueStore store;
    for (const auto* zero : { "0", "NULL" })
    {
        store.set (" nextstep ", zero);
        EXPECT_EQ (store.get ("NEXTSTEP"), "0");
    }
    store.reset();
    EXPECT_EQ (store.get ("NEXTSTEP"), "");
}
} // namespace vorlan
