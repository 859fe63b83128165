// What a program does on the audio thread: its ticks, its followers and its trims.
#include "tests/engine/program/program_rig.h"
#include "tests/support/allocation_watch.h"

#include <gtest/gtest.h>

namespace
{
using namespace vorlan;
using namespace test;

// The ticks, counted from 1, after which a player would see the kernels marked as changed.
std::vector<int> ticksWithMarks (ProgramRig& rig, int element, int count)
{
    std::vector<int> marked;
    auto& root = rig.root (element);
    for (int tick = 1; tick <= count; ++tick)
    {
        root.selectBufferSet (tick % 2);
        rig.tick();
        if (std::exchange (root.sets[std::size_t (root.currentSet)].dirty, false))
            marked.push_back (tick);
    }
    return marked;
}

TEST (ProgramTick, theKernelTimerLetsTheMarksThroughOncePerPeriod)
{
    struct Case
    {
        const char* keys;
        int element;
        std::vector<int> marked;
    };
    const Case cases[] = { { "KERNELPROGRAMRATE=17415", 0, { 1, 4, 7 } },
                           { "KERNELPROGRAMRATE=17415 SMOOTH=0", 0, { 1, 2, 4, 5, 7, 8 } },
                           { "KERNELPROGRAMRATE=17415 FORCEHYBRID=1", 10, { 1, 4, 7 } },
                           { "KERNELPROGRAMRATE=100", 0, { 1, 2, 3, 4, 5, 6, 7, 8 } },
                           { "", 0, { 1, 2, 3, 4, 5, 6, 7, 8 } } };

    // One program for all, since every load must start the timer anew.
    ProgramRig rig;
    rig.addExampleFiles();
    for (const auto& c : cases)
    {
        ASSERT_TRUE (rig.load (c.keys + exampleProgram));
        EXPECT_EQ (ticksWithMarks (rig, c.element, 8), c.marked) << c.keys;
    }
}

TEST (ProgramTick, theKernelTimerKeepsNoDebtAndWaitsForTime)
{
    KernelTimer timer (1000);
    for (int tick = 0; tick < 5; ++tick)
        EXPECT_TRUE (timer.advance (INT32_MAX, true));

    EXPECT_FALSE (timer.advance (0, true));
    EXPECT_TRUE (timer.advance (1, false));
    EXPECT_TRUE (timer.advance (1000, true));
    EXPECT_FALSE (timer.advance (0, true));
    EXPECT_TRUE (timer.advance (1, true));
    EXPECT_FALSE (timer.advance (1, true));
}

TEST (ProgramTick, forcedAndKeepingTicksLeaveTheMarksAndOthersDoNotMix)
{
    ProgramRig rig;
    rig.addExampleFiles();
    ASSERT_TRUE (rig.load ("KERNELPROGRAMRATE=1e6" + exampleProgram));
    rig.tick();
    rig.tick();
    const auto before = rig.kernel();

    rig.setMix (1, 1);
    rig.program.tickModulators (false, 0, 0, 0, false, false);
    EXPECT_FALSE (rig.root().sets[0].dirty);
    EXPECT_EQ (rig.kernel(), before);

    for (const auto force : { false, true })
    {
        rig.program.tickModulators (true, 256, 0, 0, force, ! force);
        EXPECT_TRUE (std::exchange (rig.root().sets[0].dirty, false));
    }
    EXPECT_NE (rig.kernel(), before);
}

TEST (ProgramTick, aFadedKernelAtRestIsNeverWrittenAgain)
{
    ProgramRig rig;
    rig.addWave ("k.wav", noise (500, 1));
    ASSERT_TRUE (rig.load (
        leafElement ("H1", "OFFSET=1000 FADEIN=1000 FADEOUT=5000 LIQUIDFACTOR=80 SYNC=0", { "k.wav" })));
    const auto loaded = rig.kernel();
    const auto writeCount = rig.root().writeCount;
    EXPECT_EQ (loaded.front(), 0);
    EXPECT_NEAR (loaded.back(), 0, 1e-12);

    for (int tick = 0; tick < 10000; ++tick)
        rig.tick();
    EXPECT_EQ (rig.kernel(), loaded);
    EXPECT_EQ (rig.root().writeCount, writeCount);
}

TEST (ProgramTick, aDividerCountsInTicksOfTheProgramsOwnRate)
{
    ProgramRig rig;
    rig.addExampleFiles();
    for (const auto& [header, mixes] :
         { std::pair { "", 4u }, { "PROGRAMRATE=1500", 2u }, { "PROGRAMRATE=1e6", 12u } })
    {
        ASSERT_TRUE (rig.load (
            std::string (header) + " LFO1{ MINRATE=1 MAXRATE=1 } "
            + leafElement ("H1", "SOURCE=LFO1 VECTORPROGRAMRATE=9999", { "soft.wav", "unit.wav" })));
        const auto before = rig.root().writeCount;
        for (int tick = 0; tick < 12; ++tick)
            rig.tick();
        EXPECT_EQ (rig.root().writeCount - before, mixes) << header;
    }
}

TEST (ProgramTick, aChildThatIsNotHeardWorksAtTheSpotOffRate)
{
    struct Case
    {
        std::string header, common;
        unsigned mixes;
    };
    const std::string children =
        "ELEMENT{ WEIGHT=0 VECTOR{ ELEMENT{ FILENAME=unit.wav } }} "
        "ELEMENT{ WEIGHT=1 VECTOR{ ELEMENT{ FILENAME=unit.wav } }} "
        "ELEMENT{ WEIGHT=2 VECTOR{ COMMON{ GAINSOURCE=LFO1 } ELEMENT{ FILENAME=soft.wav } }}";
    ProgramRig rig;
    rig.addExampleFiles();
    for (const auto& c : { Case { "", "", 12 },
                           { "SPOTOFFPROGRAMRATE=9000", "", 4 },
                           { "SPOTOFFPROGRAMRATE=9000", "VECTORSPOTOFFPROGRAMRATE=18000", 2 } })
    {
        ASSERT_TRUE (rig.load (c.header
                               + " LFO1{ MINRATE=1 MAXRATE=1 } H1{ ELEMENT{ VECTOR{ COMMON{ SOURCE=OFF "
                               + c.common + " } " + children + " }}}"));
        const auto& unheard = rig.root().child (2);
        auto mixes = 0u;
        for (int tick = 0; tick < 12; ++tick)
        {
            const auto before = unheard.mixedLeft()[2];
            rig.tick();
            mixes += unheard.mixedLeft()[2] != before;
        }
        EXPECT_EQ (mixes, c.mixes) << c.header << c.common;
    }
}

TEST (ProgramTick, aStepSeesEarlierStepsOfThisTickAndLaterOnesOfTheLast)
{
    ProgramRig rig;
    ASSERT_TRUE (rig.load (
        "FUN1{ A=BUS1 } FUN2{ A=LSTO } CON1{ SYNC=0 A=FUN2 } CON2{ SYNC=0 TARGET=BUS1 } CON3{ TARGET=BUS2 } "
        "A1{ CONTROL{ GAINPADFACTOR=-400 GAINPADSOURCE=BUS1 } }"));

    rig.program.tickModulators (true, 256, -0.25, 120, false, false);
    EXPECT_EQ (rig.signal ("BUS1"), -0.5);
    EXPECT_EQ (rig.program.components().gainPad->leftGain(), 0.75);
    EXPECT_EQ (rig.signal ("FUN1"), -1);
    EXPECT_EQ (rig.signal ("BUS2"), -1);

    rig.tick();
    EXPECT_EQ (rig.signal ("FUN1"), -0.5);
}

TEST (ProgramTick, clippersFollowTheirSourcesOnlyInAGainPadProgram)
{
    ProgramRig rig;
    for (const auto isGainPad : { false, true })
    {
        ASSERT_TRUE (rig.load (std::string (isGainPad ? "A1{} " : "")
                               + "MIX1=1 INPUTCLIPPER{ THRESHOLD=MIX1 RANGE=0 FUN=tanh }"));
        rig.setMix (1, -0.5);
        rig.tick();

        auto sample = 0.9;
        rig.program.clipperRef (1)->processSample (sample, 0);
        EXPECT_EQ (sample < 0.9, isGainPad);
    }
}

TEST (ProgramTick, sideChainFollowersTakeTheMainInputOnlyWhileThereIsNoSideChain)
{
    ProgramRig rig;
    const std::string times = "MINATTACK=100 MAXATTACK=100 MINRELEASE=100 MAXRELEASE=100";
    ASSERT_TRUE (rig.load ("EVF1{ " + times + " } EVF2{ SIDECHAIN=1 " + times + " }"));

    for (const auto hasSideChain : { false, true })
    {
        for (int frame = 0; frame < 1024; ++frame)
        {
            rig.program.feedEnvelopeFollowers (0.5, 0.5, 0, 0, hasSideChain);
            if (hasSideChain)
                rig.program.feedSideChainFollowers (0.25, 0.25, 0, 0);
        }
        rig.tick();
        EXPECT_NEAR (rig.program.evfRef (0)->output(), 0.5, 1e-9);
        EXPECT_NEAR (rig.program.evfRef (1)->output(), hasSideChain ? 0.25 : 0.5, 1e-9);
    }
}

TEST (ProgramTrims, moveInOneDirectionByAtMostTheStepPerCall)
{
    const auto valueFor = [] (double gain) { return 2 * gain / 65463.61740672747 - 1; };
    const auto expectCalls = [] (auto gainOfCall, const Samples& expected)
    {
        for (const auto gain : expected)
            EXPECT_NEAR (gainOfCall(), gain, 1e-9);
    };

    ProgramRig rig;
    auto& program = rig.program;
    const std::string sources = "GAINPADINTRIMSOURCE=MIX1 GAINPADOUTTRIMSOURCE=MIX2 "
                                "GAINPADINTRIMRIGHTSOURCE=MIX1 GAINPADOUTTRIMLEFTSOURCE=MIX2 ";
    const auto load = [&] (const std::string& keys)
    {
        ASSERT_TRUE (rig.load (sources + keys));
        rig.setMix (1, valueFor (8));
        rig.setMix (2, valueFor (0.125));
        rig.setMix (3, valueFor (4));
    };

    for (int round = 0; round < 2; ++round)
    {
        load ("GAINPADTRIMRAISESTEP=2");
        expectCalls ([&] { return program.inputTrimGain(); }, { 2, 4, 8, 8 });
        expectCalls ([&] { return program.outputTrimGain(); }, { 0.5, 0.25, 0.125, 0.125 });
        expectCalls ([&] { return program.inputTrimSideGain (7); }, { 2, 4 });
        expectCalls ([&] { return program.inputTrimSideGain (0); }, { 1 });
        expectCalls ([&] { return program.outputTrimSideGain (0); }, { 0.5, 0.25 });
    }

    // The middle of a source's range is no trim, and in this direction there is no limit.
    rig.setMix (1, 0);
    rig.setMix (2, -1);
    EXPECT_EQ (program.inputTrimGain(), 1);
    EXPECT_EQ (program.outputTrimGain(), 1);

    load ("GAINPADINTRIM2SOURCE=MIX3 GAINPADOUTTRIM2SOURCE=MIX3");
    EXPECT_NEAR (program.inputTrimGain(), 2, 1e-9);
    EXPECT_NEAR (program.outputTrimGain(), 0.5, 1e-9);
}

TEST (ProgramTick, theLookAheadGetsWhatThePreDelayLeaves)
{
    ProgramRig rig;
    rig.addExampleFiles();
    ASSERT_TRUE (rig.load ("LOOKAHEAD=1e9 " + leafElement ("H1", "OFFSET=" + timeOf (100), { "unit.wav" })));
    EXPECT_EQ (rig.program.lookaheadSamples(), 32);
}

TEST (ProgramTick, allocatesNothing)
{
    for (const std::string variant : { "", "FORCEHYBRID=1", "A1{ CONTROL{ GAINPADSOURCE=LFO1 } }" })
    {
        ProgramRig rig;
        rig.addExampleFiles();
        ASSERT_TRUE (rig.load (everySectionProgram + variant));
        rig.program.externalRef (0)->prepare (44100);
        const auto input = noise (ProgramRig::kTick, 1);
        const auto poolPeak = rig.pool->peakAllocated();

        const auto play = [&]
        {
            for (int tick = 0; tick < 300; ++tick)
            {
                for (const auto sample : input)
                {
                    rig.program.feedEnvelopeFollowers (sample, sample, sample, sample, true);
                    rig.program.feedSideChainFollowers (sample, sample, sample, sample);
                }
                if (const auto& first = rig.program.element (0); first.active)
                    first.node->selectBufferSet (tick % 2);
                rig.setMix (1, input[std::size_t (tick % 100)]);
                rig.tick();
                rig.program.inputTrimGain();
                rig.program.outputTrimSideGain (0);
            }
        };
        EXPECT_EQ (allocationsDuring (play), 0) << variant;
        EXPECT_EQ (rig.pool->peakAllocated(), poolPeak) << variant;
    }
}
} // namespace
