// What a load makes of a program document, and what it leaves after a failure.
#include "engine/runtime/log/message_lines.h"
#include "tests/engine/program/program_rig.h"
#include "tests/engine/runtime/log/captured_log.h"

#include <gtest/gtest.h>

namespace
{
using namespace vorlan;
using namespace test;

void expectEmpty (ProgramRig& rig)
{
    const auto& used = rig.program.inUse();
    for (const auto last :
         { used.lastLfo, used.lastFun, used.lastRawFun, used.lastEvf, used.lastDnm, used.lastEnv,
           used.lastCon, used.lastBlender, used.lastInputBlender, used.lastExternal })
        EXPECT_EQ (last, -1);

    const auto& parts = rig.program.components();
    const bool switches[] = { used.clipperOn,
                              used.inputClipperOn,
                              used.delayerOn,
                              used.gainPadProgram,
                              used.hasAuxSection,
                              parts.clipper->isActive(),
                              parts.inputClipper->isActive(),
                              parts.delayer->isActive(),
                              parts.blenders[1]->isEnabled(),
                              parts.inputBlenders[0]->isEnabled(),
                              parts.externals[0]->isLoaded(),
                              parts.timeStretch->isActive(),
                              parts.rawFuns[0]->isActive(),
                              parts.cons[0]->isActive(),
                              parts.evfs[0]->isActive(),
                              parts.prms[0]->isActive(),
                              parts.auxControls[1]->isBound(),
                              rig.program.trims().hasInputTrim(),
                              rig.program.element (0).active };
    for (std::size_t index = 0; index < std::size (switches); ++index)
        EXPECT_FALSE (switches[index]) << index;

    EXPECT_EQ (rig.program.elementCount(), 0);
    EXPECT_EQ (rig.program.latency(), 0);
    rig.tick();
}

TEST (ProgramLoad, aNewProgramIsEmptyAndOneWithOnlyANameToo)
{
    ProgramRig rig;
    expectEmpty (rig);
    EXPECT_EQ (rig.program.programRate(), 44100);

    const auto lines = CoreRef<MessageLines>::make (4, 20);
    rig.program.setMessageLines (lines);
    rig.program.nameChanged = true;
    ASSERT_TRUE (rig.load ("NAME=Bare"));
    expectEmpty (rig);
    EXPECT_EQ (rig.program.header.name, "Bare");
    EXPECT_FALSE (rig.program.nameChanged);
    EXPECT_EQ (lines->line (0), "Parsing");
    EXPECT_EQ (lines->line (1), "Executing");
}

TEST (ProgramLoad, aDocumentWithoutAProgramChangesNothing)
{
    ProgramRig rig;
    rig.addExampleFiles();
    ASSERT_TRUE (rig.load (exampleProgram));
    EXPECT_FALSE (rig.loadText ("<SETUP><NAME>x</NAME></SETUP>"));
    EXPECT_EQ (rig.program.header.name, "Example");
    EXPECT_EQ (rig.program.elementCount(), 2);
}

TEST (ProgramLoad, aGainPadProgramHasItsGainsAtOnceAndPassesOverItsElements)
{
    struct Case
    {
        const char* section;
        double left, right;
    };
    for (const auto& c :
         { Case { "A1{}", 1, 1 },
           { "A1{ CONTROL{ GAINPADFACTOR=-20 } CONTROL{ GAINPADFACTOR=-20 GAINPADSOURCE=0 } MUTERIGHT=0.5 }",
             0.055, 0 },
           { "A1{ MUTE=1 }", 0, 0 } })
    {
        ProgramRig rig;
        ASSERT_TRUE (rig.load (c.section + leafElement ("H1", "", { "missing.wav" })));
        EXPECT_TRUE (rig.program.inUse().gainPadProgram);
        EXPECT_NEAR (rig.program.components().gainPad->leftGain(), c.left, 1e-15) << c.section;
        EXPECT_EQ (rig.program.components().gainPad->rightGain(), c.right) << c.section;
        EXPECT_EQ (rig.program.hostParameterRef (8)->normalized(), 0.5);
        EXPECT_EQ (rig.program.hostParameterRef (9)->normalized(), 0.5);
    }
}

TEST (ProgramLoad, readsTheHeaderByTheRulesForValues)
{
    ProgramRig rig;
    ASSERT_TRUE (rig.load (
        "GAINPADIN=-20 GAINPADOUT=1e9 GAINIR=inf FEEDBACKFACTOR=35 FEEDBACKSOURCE=0 LOOKAHEADSOURCE='' "
        "SMOOTH=0 HDIM=1 HDIM=1e12 GROUP=257 NOEDIT=0.5 DISABLE=0 SYNCINITBEGIN=4 BLENDERASFIRST=1"));
    const auto& header = rig.program.header;
    EXPECT_DOUBLE_EQ (header.gainPadIn, 0.1);
    EXPECT_EQ (header.gainPadOut, 1);
    EXPECT_EQ (header.gainIr, 1);
    EXPECT_EQ (header.feedbackFactor, 0.35);
    EXPECT_EQ (rig.program.components().feedbackControl->value(), 0.5);
    EXPECT_EQ (rig.program.components().lookaheadControl->value(), 0);
    EXPECT_EQ (header.smooth, 0);
    EXPECT_EQ (header.hDim, 32767);
    EXPECT_EQ (header.group, 1);
    EXPECT_TRUE (header.noEdit);
    EXPECT_FALSE (header.disable);
    EXPECT_EQ (header.syncInitEnd, 4);
    EXPECT_EQ (header.blenderPosition(), BlenderPosition::afterOutputGain);

    ASSERT_TRUE (rig.load (""));
    EXPECT_EQ (header.smooth, -1);
    EXPECT_EQ (header.gainPadIn, 1);
    EXPECT_EQ (rig.program.components().feedbackControl->value(), 1);
}

TEST (ProgramLoad, aForcedRateHoldsOnRequestAndForThatProgramOnly)
{
    struct Case
    {
        const char* keys;
        bool apply;
        int rate;
    };

    ProgramRig rig;
    rig.program.setProgramRate (48000);
    rig.program.setProgramRate (0);
    for (const auto& c : { Case { "FORCERATE=96000", true, 96000 },
                           { "", true, 48000 },
                           { "FORCERATE=96000", false, 48000 },
                           { "FORCERATE=999", true, 48000 },
                           { "FORCERATE=1000001", true, 48000 } })
    {
        ASSERT_TRUE (rig.load (c.keys, { .applyForcedRate = c.apply }));
        EXPECT_EQ (rig.program.programRate(), c.rate) << c.keys;
        EXPECT_EQ (rig.program.secondVectorRate(), c.rate) << c.keys;
    }
}

TEST (ProgramLoad, keepsTheHostParametersThatStayActiveUnlessTheProgramHasForceMemory)
{
    ProgramRig rig;
    const auto values = [&]
    {
        Samples plain;
        for (const auto index : { 0, 1, 2, 8, 127 })
            plain.push_back (rig.program.hostParameterRef (index)->plain());
        return plain;
    };

    ASSERT_TRUE (rig.load ("MIX1=0.25 MIX2=0.5 MIX128=0 GAININ=20 MIX9=0.75"));
    EXPECT_EQ (values(), (Samples { 0.25, 0.5, -1, 5, 0 }));

    const std::string next = "MIX1=1 MIX3=0.75 MIX128=1 ";
    ASSERT_TRUE (rig.load (next, { .keepParameters = true }));
    EXPECT_EQ (values(), (Samples { 0.25, -1, 0.75, 5, 0 }));
    EXPECT_FALSE (rig.program.hostParameterRef (1)->isActive());
    EXPECT_EQ (rig.signal ("MIX1"), 0.25);

    ASSERT_TRUE (rig.load (next + "FORCEMEMORY=1", { .keepParameters = true }));
    EXPECT_EQ (values(), (Samples { 1, -1, 0.75, 0.5, 1 }));
}

TEST (ProgramLoad, parameterNineInItsMixFormPassesOverTheGainKey)
{
    ProgramRig rig ({ .mix9 = true });
    ASSERT_TRUE (rig.load ("MIX9=0.75 GAININ=20 MIX10=0.75 GAINOUT=20"));
    EXPECT_EQ (rig.signal ("MIX9"), 0.75);
    EXPECT_EQ (rig.signal ("GAINOUT"), 5);
}

TEST (ProgramLoad, configuresEveryKindOfSectionAndLeavesTheDocumentAlone)
{
    ProgramRig rig;
    rig.addExampleFiles();
    rig.document.parse (programText (everySectionProgram));
    const std::string before = rig.document.toText (true, false).text();
    ASSERT_TRUE (rig.program.load (*rig.document.root()));
    EXPECT_EQ (rig.document.toText (true, false).text(), before);

    const auto& used = rig.program.inUse();
    EXPECT_EQ (
        (std::vector { used.lastLfo, used.lastFun, used.lastRawFun, used.lastEvf, used.lastDnm, used.lastEnv,
                       used.lastCon, used.lastBlender, used.lastInputBlender, used.lastExternal }),
        (std::vector { 1, 13, 1, 2, 1, 0, 1, 1, 0, 0 }));
    EXPECT_TRUE (used.clipperOn && used.inputClipperOn && used.delayerOn && used.hasAuxSection);
    EXPECT_EQ (rig.program.elementCount(), 4);
    EXPECT_FALSE (rig.program.element (2).active);

    const auto& parts = rig.program.components();
    EXPECT_TRUE (parts.timeStretch->isAttached());
    EXPECT_EQ (parts.evfs[0]->settings().maxAttack, 220);
    EXPECT_EQ (parts.evfs[0]->settings().order, 1);
    EXPECT_EQ (parts.envs[0]->settings().levelFactor, 1);
    EXPECT_EQ (parts.envs[0]->settings().timeSource, "ON");
    EXPECT_FALSE (parts.dnms[1]->settings().compression);
    EXPECT_FALSE (parts.dnms[1]->settings().curveEnabled);
    EXPECT_EQ (parts.prms[0]->display.barMin, -12);
    EXPECT_TRUE (parts.prms[1]->isTeskII());
    EXPECT_EQ (parts.blenders[1]->toolKey(), "spread");
    EXPECT_EQ (parts.delayer->maxDelay(), 220);
    EXPECT_EQ (parts.externals[0]->material().samples[0].size(), 10);
    EXPECT_EQ (parts.externals[0]->material().texts[0], "tanhmys");
    EXPECT_EQ (rig.program.lookaheadSamples(), 44);

    // The load's own tick has run, and a CON has passed the value on.
    EXPECT_NEAR (rig.signal ("LFO1"), parts.auxControls[1]->value() * 2 - 1, 1e-15);
    EXPECT_NEAR (rig.signal ("BUS4"), rig.signal ("LFO1"), 1e-15);
    EXPECT_GT (std::abs (rig.signal ("BUS4")), 0.1);
    EXPECT_LT (std::abs (rig.signal ("BUS4")), 1);
}

TEST (ProgramLoad, rawElementsFeedTheirTargetsRawFunsAndClippers)
{
    ProgramRig rig ({ .vectorSubPath = "Vectors/" });
    rig.files->setItemData ("Vectors/a.csv", "0.25;");
    rig.files->setItemData ("Vectors/b.csv", "0.5;0.75;");
    ASSERT_TRUE (rig.load ("MIX1=0 RAWFUN1{ C=RAW1 FUN=first(c) } RAWFUN2{ C=other FUN=first(c) } RAWFUN3{ "
                           "C=RAW2 FUN=first(c) } "
                           "CLIPPER{ FUN=sampled RAW2=1 RAW3=1 RAW4=0 } "
                           + leafElement ("RAW1", "SOURCE=MIX1 LIQUIDFACTOR=50 GAINPADFACTOR=-20",
                                          { "a.csv", "b.csv" }, "TARGET=BUS1 FUN=first(c)")
                           + leafElement ("RAW2", "", { "b.csv", "missing.csv" }, "NAME=other")
                           + "RAW3{ ELEMENT{ VECTOR{ ELEMENT{ WEIGHT=-20 FILENAME=b.csv } ELEMENT{ WEIGHT=0 "
                             "FILENAME=a.csv } }}}"));

    // Half of the way to 0.375, as a bipolar signal.
    EXPECT_DOUBLE_EQ (rig.signal ("BUS1"), 2 * 0.1875 - 1);
    for (int tick = 0; tick < 100; ++tick)
        rig.tick();
    EXPECT_NEAR (rig.signal ("RAWFUN1"), -0.25, 1e-12);
    EXPECT_NEAR (rig.signal ("RAWFUN2"), 0, 1e-12);
    EXPECT_EQ (rig.signal ("RAWFUN3"), -1);

    // Between the points (0.1, 0.05) and (1, 0.25).
    auto sample = 0.55;
    rig.program.clipperRef (0)->applySampledSource();
    rig.program.clipperRef (0)->processSample (sample, 0);
    EXPECT_NEAR (sample, 0.15, 1e-12);
}

TEST (ProgramLoad, logsItsClippersExternalStagesAndDelayer)
{
    ProgramRig rig;
    const CapturedLog log (3);
    ASSERT_TRUE (rig.load ("CLIPPER{ A=MIX1 FUN=tanh THRESHOLD=0.5 RANGE=ON CEILING=-1 } "
                           "EXTERNAL1{ FUN=basicclipper } DELAYER{ DELAY=10000 }"));
    for (const auto* expected :
         { "CLIPPER:MIX1:tanh:0.5:ON:0:-1", "EXTERNAL:basicclipper", "DELAYER:441:ON" })
        EXPECT_TRUE (
            std::ranges::any_of (log.lines(), [=] (auto& line) { return line.find (expected) != line.npos; }))
            << expected;
}

TEST (ProgramLoad, findsTheLastIndexOfAKind)
{
    struct Case
    {
        const char* keys;
        int ComponentsInUse::*last;
        int expected;
    };

    ProgramRig rig;
    for (const auto& c : { Case { "FUN20{ A=1 }", &ComponentsInUse::lastFun, 12 },
                           { "FUN20{ A=1 } FUNSEXTENSION=12", &ComponentsInUse::lastFun, 19 },
                           { "FUN2{ A=0 } FUN5{ B=1 }", &ComponentsInUse::lastFun, 1 },
                           { "FUN2{ A=0 } FUNSEXTENSION=-99", &ComponentsInUse::lastFun, -1 },
                           { "LFO3{} LFO5{}", &ComponentsInUse::lastLfo, 2 },
                           { "BLENDER{ FUN=spread }", &ComponentsInUse::lastBlender, 0 } })
    {
        ASSERT_TRUE (rig.load (c.keys));
        EXPECT_EQ (rig.program.inUse().*c.last, c.expected) << c.keys;
        rig.tick();
    }
}

TEST (ProgramLoad, theSettingsCanSwitchFollowersAndTheSideChainOff)
{
    for (const auto disableEvf : { false, true })
        for (const auto disableSideChain : { false, true })
        {
            ProgramRig rig ({ .disableEvf = disableEvf, .disableSideChain = disableSideChain });
            ASSERT_TRUE (rig.load ("EVF2{ EXP=4 SIDECHAIN=1 }"));
            EXPECT_EQ (rig.program.anyFollower(), ! disableEvf);
            EXPECT_EQ (rig.program.anySideChainFollower(), ! disableEvf && ! disableSideChain);
            EXPECT_EQ (rig.program.evfRef (1)->settings().detectorType, 4);
        }
}

TEST (ProgramLoad, putsExchangedPrmsBackAndKeepsItsComponents)
{
    ProgramRig rig;
    const auto first = rig.program.prmRef (0), second = rig.program.prmRef (1);
    rig.program.setPrm (0, second);
    rig.program.setPrm (1, first);
    rig.program.setPrm (16, first);
    EXPECT_EQ (rig.program.prmRef (0), second);
    EXPECT_FALSE (rig.program.prmRef (16).isSet());
    EXPECT_FALSE (rig.program.lfoRef (-1).isSet());

    ASSERT_TRUE (rig.load ("DISPLAY{ PRM1{ A=0.5 } TESKIIPRM2{ A=0.25 } PRM2{ A=1 } }"));
    first->evaluate();
    second->evaluate();
    EXPECT_EQ (rig.signal ("PRM1"), 0.5);
    EXPECT_EQ (rig.signal ("PRM2"), 0.25);
}

TEST (ProgramLoad, nothingOfAProgramOutlastsTheNext)
{
    ProgramRig rig;
    rig.addExampleFiles();
    CoreXml_ full, bare;
    full.parse (programText (everySectionProgram));
    bare.parse (programText ("NAME=Bare"));

    int afterFirstRound = 0;
    for (int round = 0; round < 1000; ++round)
    {
        ASSERT_TRUE (rig.program.load (*full.root()));
        ASSERT_TRUE (rig.program.load (*bare.root()));
        if (round == 0)
            afterFirstRound = rig.pool->allocated();
    }

    EXPECT_EQ (rig.pool->allocated(), afterFirstRound);
    EXPECT_EQ (rig.bank->fetchValue (3), 0);
    expectEmpty (rig);
}

TEST (ProgramLoad, anElementOfTheWrongShapeIsLoggedAndLeavesTheProgramEmpty)
{
    const std::string file = "ELEMENT{ FILENAME=unit.wav }", inner = "ELEMENT{ VECTOR{" + file + "}}";
    const std::string shapes[] = { inner + inner,
                                   file,
                                   "ELEMENT{}",
                                   "ELEMENT{ VECTOR{} }",
                                   "ELEMENT{ VECTOR{" + file + inner + "}}",
                                   "ELEMENT{ VECTOR{ ELEMENT{ WEIGHT=1 } }}",
                                   "ELEMENT{ VECTOR{ ELEMENT{ FILENAME=unit.wav VECTOR{" + file + "} } }}",
                                   "ELEMENT{ VECTOR{" + file + "} VECTOR{" + file + "} }" };
    ProgramRig rig;
    rig.addExampleFiles();
    for (const std::string name : { "H3", "RAW5" })
        for (const auto& shape : shapes)
        {
            const CapturedLog log (1);
            EXPECT_FALSE (rig.load (everySectionProgram + name + "{" + shape + "}")) << shape;
            ASSERT_EQ (log.lines().size(), 1u);
            EXPECT_NE (log.lines()[0].find ("Error in tag " + name), std::string::npos) << log.lines()[0];
            expectEmpty (rig);
        }

    EXPECT_TRUE (rig.load ("H1{ FORCEOT2=1 } RAW1{} H11{ ELEMENT{} }"));
    expectEmpty (rig);
}

TEST (ProgramLoad, aFileThatCannotBeReadIsLoggedAndThrown)
{
    ProgramRig rig;
    rig.addExampleFiles();
    rig.files->setItemData ("damaged.wav", "RIFF");
    rig.addWave ("slow.wav", { 1 }, 100);

    for (const auto& [element, file] : { std::pair { "H3", "missing.wav" },
                                         { "H3", "damaged.wav" },
                                         { "H3", "slow.wav" },
                                         { "RAW3", "missing.wav" } })
    {
        const CapturedLog log (1);
        try
        {
            rig.load (everySectionProgram + leafElement (element, "", { "unit.wav", file }));
            ADD_FAILURE() << file;
        }
        catch (const CoreAnsx& error)
        {
            EXPECT_NE (error.message().find (file), std::string::npos);
        }

        ASSERT_EQ (log.lines().size(), 1u);
        EXPECT_NE (log.lines()[0].find ("Error in file \"" + std::string (file) + "\""), std::string::npos);
        expectEmpty (rig);
    }
}

TEST (ProgramLoad, lackOfMemoryAtAnyPointIsAPlainFailure)
{
    ProgramRig rig;
    rig.addExampleFiles();
    const auto base = rig.pool->allocated();

    int failures = 0;
    for (rig.pool->setLimit (base); ! rig.load (everySectionProgram);
         rig.pool->setLimit (base + 150 * failures))
    {
        expectEmpty (rig);
        ASSERT_LT (++failures, 1000);
    }
    EXPECT_GT (failures, 20);
}

TEST (ProgramLoad, refusesMoreThanTwoGibibytesBeforeItTakesThem)
{
    ProgramRig rig ({ .longestKernelMicroseconds = 2000000000 });
    rig.addExampleFiles();
    rig.addWave ("long.wav", Samples (100000));

    EXPECT_FALSE (rig.load (leafElement ("H1", "LENGTH=1000000000", { "unit.wav", "unit.wav" })));
    EXPECT_FALSE (rig.load (leafElement ("H1", "", std::vector<std::string> (1400, "long.wav"))));
    EXPECT_FALSE (rig.load (leafElement ("RAW1", "", std::vector<std::string> (1400, "long.wav"))));
    EXPECT_LT (rig.pool->peakAllocated(), 10 << 20);
    expectEmpty (rig);
}
} // namespace
