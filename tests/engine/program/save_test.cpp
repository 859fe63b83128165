// What a save writes into a program's document, and that it loads as the same program.
#include "engine/program/reading/section.h"
#include "engine/program/times.h"
#include "tests/engine/program/program_rig.h"

#include <gtest/gtest.h>

namespace
{
using namespace vorlan;
using namespace test;

// Saves, loads that text, and gives its PROGRAM.
Section saveAndLoad (ProgramRig& rig, const SaveOptions& options = {})
{
    EXPECT_TRUE (rig.loadText (rig.save (options)));
    return Section (rig.document.root()).child ("PROGRAM");
}

// "A=1 B{C=2}", without the sections whose names begin like one of the list.
std::string notationOf (const CoreNode& section, const std::vector<std::string_view>& leftOut = {})
{
    std::string text;
    for (const auto& key : section.children())
    {
        if (std::ranges::any_of (leftOut,
                                 [&] (auto start) { return key->name().view().starts_with (start); }))
            continue;

        text.append (text.empty() ? "" : " ").append (key->name());
        if (key->firstChild()->isValue())
            text.append ("=").append (key->firstChild()->name().trimmed());
        else
            text.append ("{").append (notationOf (*key)).append ("}");
    }
    return text;
}

std::string notationAt (ProgramRig& rig, KeyPath path)
{
    return notationOf (*rig.document.root()->findChild ("PROGRAM")->findPath (path));
}

// All that can be heard of a hundred ticks with noise.
Samples behaviourOf (ProgramRig& rig, const std::vector<std::string_view>& signals)
{
    Samples seen;
    for (unsigned tick = 0; tick < 100; ++tick)
    {
        for (const auto sample : noise (ProgramRig::kTick, tick))
            rig.program.feedEnvelopeFollowers (sample, sample / 2, sample / 3, sample / 4, false);
        rig.tick();

        for (const auto name : signals)
            seen.push_back (rig.signal (name));
        for (const auto element : { 0, 1 })
            std::ranges::copy (rig.kernel (element, 1), std::back_inserter (seen));
    }
    return seen;
}

TEST (ProgramSave, aSavedProgramSoundsTheSameAndIsSavedTheSame)
{
    const std::vector<std::string_view> modulators { "LFO1",  "LFO2", "RATELFO1", "RATELFO2", "FUN1",
                                                     "FUN14", "EVF1", "EAT1",     "EVF2",     "EVF3",
                                                     "ENV1",  "DNM1", "DNM2",     "RAWFUN1",  "RAWFUN2",
                                                     "BUS1",  "BUS2", "BUS3",     "BUS4",     "DELAYER1" };

    // The stretch runs on a thread of its own, so it would come at another tick each time.
    for (const auto& [keys, signals] :
         { std::pair { exampleProgram, std::vector<std::string_view>() },
           { everySectionProgram + "TMS1{ TARGET=0 }", modulators },
           { exampleProgram + "LFO1{ MINRATE=1 SHAPE=Sine PHASEFACTOR=90 PHASESOURCE=NULL }", { "LFO1" } } })
    {
        ProgramRig first, second;
        first.addExampleFiles();
        second.addExampleFiles();
        ASSERT_TRUE (first.load (keys));

        const auto text = first.save();
        EXPECT_EQ (first.save(), text);
        ASSERT_TRUE (second.loadText (text));
        EXPECT_EQ (second.save(), text);
        EXPECT_EQ (behaviourOf (second, signals), behaviourOf (first, signals));
    }
}

TEST (ProgramSave, writesTheHeaderBehindTheKeysThatItDoesNotKnow)
{
    ProgramRig rig;
    ASSERT_TRUE (rig.load ("NAME=old NAME=x GAININ=-6.0206 UNKNOWN=1 MIX2=0 MIX3=inf MIX9=1 MIX11=1 "
                           "FEEDBACKFACTOR=35 PROGRAMRATE=1 GAINPADOUT=-999"));
    rig.program.header.name = "New";
    rig.setMix (1, 0.125);
    for (const auto gain : { ProgramComponents::kGainIn, ProgramComponents::kGainOut })
        rig.program.hostParameterRef (gain)->useSecondSlot (true); // somebody has borrowed their controllers
    saveAndLoad (rig, { .programRate = 5804, .elementIndex = 3, .elementName = "Bus" });

    EXPECT_EQ (rig.program.header.name, "New");
    EXPECT_EQ (notationOf (*rig.document.root()->firstChild(), { "FUN", "EVF", "ENV", "DNM", "DISPLAY" }),
               "NAME=x UNKNOWN=1 MIX9=1 MIX11=1 MIX1=0.125 MIX2=0 GAININ=-6.0206 GAINOUT=0 NAME=New "
               "CATEGORY= SUBCATEGORY1= "
               "SUBCATEGORY2= DESCRIPTION= GAINPADIN=0 GAINPADOUT=-192.64 LOOKAHEAD=0 FEEDBACKFACTOR=35 "
               "FEEDBACKSOURCE=ON "
               "LOOKAHEADSOURCE=ON GAINDRYFACTOR=0 GAINDRYSOURCE= SMOOTH=-1 FORCEOT2=0 INVISIBLETHREAD=0 "
               "FORCEHYBRID=0 FORCEMONO=0 "
               "HDIM=0 SOFTWAREBYPASS=0 FORCERATE=44100 FORCEQUADRORUNNING=0 GROUP=0 PROGRAMRATE=5804 "
               "PEXORAELEMENT=3 PEXORAELEMENTNAME=Bus");

    rig.program.header.vectorFileName = "v.v2v";
    const auto saved = saveAndLoad (rig, { .elementIndex = -2, .elementName = "Other" });
    EXPECT_FALSE (saved.has ("PROGRAMRATE"));
    EXPECT_EQ (saved.text ("PEXORAELEMENTNAME"), "Bus");
    EXPECT_EQ (saved.text ("VECTORFILENAME"), "v.v2v");
}

TEST (ProgramSave, writesTheSectionsOfTheModulators)
{
    ProgramRig rig;
    rig.addExampleFiles();
    ASSERT_TRUE (rig.load (everySectionProgram
                           + "LFO3{ MINRATE=2 OTHER=1 } EVF4{ EXP=5 SOURCE=0 ROUTINGDIRECTREVERSED=1 "
                             "OATTACKSOURCE=ON ORELEASESOURCE=OFF DRELEASESOURCE=MIX1 MINATTACK=-1 }"));
    saveAndLoad (rig);

    const std::pair<std::string_view, std::string_view> sections[] = {
        { "LFO1", "MINRATE=1 MAXRATE=5 SOURCE=NULL SHAPE=Sine PHASEFACTOR=45 RATEQUANTIZE=0" },
        { "LFO2", "MINRATE=2 MAXRATE=8 SOURCE=0 SHAPE=Triang PHASEFACTOR=90 PHASESOURCE=0 RATEQUANTIZE=0.5" },
        { "LFO3", "MINRATE=2 OTHER=1" },
        { "FUN1", "A=LFO1 B=0.2500000000 FUN=a*b DISABLEBOUNDS=0" },
        { "EVF1", "EXP=0 OUTPUTBALANCE=0 STEREOBALANCE=0.25 BUSBALANCESOURCE=BUS3 FILTERSOURCE=ON "
                  "FILTERFREQUENCY=80 FILTERORDER=2 FILTERTYPE=0 "
                  "ENABLEEATERT=1 ENABLEEATERTKS=0 ADJUST=-3 ORDER=1 MINATTACK=2267.57 MAXATTACK=5000 "
                  "ATTACKSOURCE=MIX1 MINRELEASE=10000 MAXRELEASE=10000 RELEASESOURCE=" },
        { "EVF4", "EXP=5 OUTPUTBALANCE=0 SOURCE=0 DATTACKSOURCE=OFF DRELEASESOURCE=MIX1 ENABLEEATERT=0 "
                  "ENABLEEATERTKS=0 ORDER=1 OATTACKSOURCE=ON "
                  "ORELEASESOURCE=OFF MINATTACK=-1 MAXATTACK=0 ATTACKSOURCE= MINRELEASE=0 MAXRELEASE=0 "
                  "RELEASESOURCE=" },
        { "ENV1", "CONTROL{ACTIVSOURCE=LFO1 DEACTIVSOURCE=LFO2} LEVEL{START=0 ATTACK=1 BREAK=0.5 "
                  "SUSTAIN=0.25 COMMON{MODFACTOR=1 MODSOURCE=ON}} "
                  "TIME{ATTACK=22676 DECAY=11338 SLOPE=11338 RELEASE=30000 COMMON{MODFACTOR=2 "
                  "MODSOURCE=ON}} CURVE{ATTACK=0 DECAY=3 SLOPE=0 RELEASE=0}" },
        { "DNM2", "RATIOEXPSOURCE=0.5 THRESHOLDSOURCE=-0.9 INPUTSOURCE=EVF2 RATIOCURVE=-1 RANGELIMIT=12 "
                  "GAINPADFACTOR=-1" },
    };
    for (const auto& [name, expected] : sections)
        EXPECT_EQ (notationAt (rig, { name }), expected);

    EXPECT_EQ (notationAt (rig, { "DISPLAY", "PRM1" }),
               "PRELABEL=1 LABEL=Drive PREUNIT= POSTUNIT= UNIT=dB MINVALUE=-12 MAXVALUE=12 BARMINVALUE=-12 "
               "BARMAXVALUE=12 A=MIX1 B= FUN=a");
    EXPECT_TRUE (notationAt (rig, { "DISPLAY", "TESKIIPRM2" }).starts_with ("VISIBLE=0 "));

    // Nothing of this program may turn up in the next one's document.
    ASSERT_TRUE (rig.load ("NAME=Next"));
    ProgramRig fresh;
    ASSERT_TRUE (fresh.load ("NAME=Next"));
    EXPECT_EQ (rig.save(), fresh.save());
    EXPECT_TRUE (notationAt (rig, { "EVF1" }).starts_with ("EXP=9 "));
}

TEST (ProgramSave, anEditedSourceActsAtOnceAndAfterASave)
{
    ProgramRig rig;
    ASSERT_TRUE (rig.load ("MIX1=-0.5 MIX2=0 MIX3=0.5"));
    rig.program.setFeedbackSource ("MIX1");
    rig.program.setGainDrySource ("MIX2");
    rig.program.setLookaheadSource ("MIX3");

    const auto& parts = rig.program.components();
    for (int round = 0; round < 2; ++round, saveAndLoad (rig))
        EXPECT_EQ ((Samples { parts.feedbackControl->value(), parts.gainDryControl->value(),
                              parts.lookaheadControl->value() }),
                   (Samples { 0.25, 0.5, 0.75 }));
}

TEST (ProgramSave, aRemovedKeyDoesNotComeBackFromADuplicate)
{
    ProgramRig rig;
    ASSERT_TRUE (rig.load ("PROGRAMRATE=1000 PROGRAMRATE=2000"));
    EXPECT_FALSE (saveAndLoad (rig).has ("PROGRAMRATE"));
}

TEST (ProgramSave, timesDoNotShrink)
{
    ProgramRig rig;
    ASSERT_TRUE (rig.load ("EVF1{ MINATTACK=2267.57 MAXATTACK=2267 }"));
    for (int round = 0; round < 10; ++round)
        saveAndLoad (rig);
    EXPECT_EQ (rig.program.evfRef (0)->settings().minAttack, 100);
    EXPECT_EQ (rig.program.evfRef (0)->settings().maxAttack, 99);

    ASSERT_TRUE (rig.load ("EVF1{ MINRELEASE=333 MINCHARGEATTACK=20 } ENV1{ TIME{ ATTACK=333 } }"));
    for (int round = 0; round < 20; ++round)
    {
        rig.program.setProgramRate (round % 2 == 0 ? 48000 : 44100);
        const auto saved = saveAndLoad (rig);
        EXPECT_EQ (saved.child ("EVF1").number ("MINRELEASE"), 333);
        EXPECT_EQ (saved.child ("EVF1").number ("MINCHARGEATTACK"), 20);
        EXPECT_EQ (saved.child ("ENV1").child ("TIME").number ("ATTACK"), 333);
    }

    for (const auto rate : { 44100, 48000, 96000 })
        for (int samples = 0; samples < 9 * rate; samples += 1 + samples / 300)
        {
            const auto written = CoreString::constructFromDouble (samplesToTime (samples, rate));
            ASSERT_EQ (savedTimeToSamples (written.toDouble(), rate), samples) << rate;
        }
}

TEST (ProgramSave, aLessThanSignCannotOpenAnElement)
{
    ProgramRig rig;
    ASSERT_TRUE (rig.load ("SMOOTH=3 DISPLAY{ PRM1{ MAXVALUE=5 } }"));
    rig.program.header.name = "a<b> c";
    rig.program.prmRef (0)->display.label = "</PROGRAM>";
    saveAndLoad (rig);

    EXPECT_EQ (rig.program.header.name, "a(b> c");
    EXPECT_EQ (rig.program.header.smooth, 3);
    EXPECT_EQ (rig.program.prmRef (0)->display.maxValue, 5);
}

TEST (ProgramSave, editedLengthsComeBackInTheirTwoSetForm)
{
    ProgramRig rig;
    rig.addExampleFiles();

    // Of two equal sections the last is the one that was read.
    ASSERT_TRUE (rig.load ("H1{ OTHER=1 }" + exampleProgram));
    EXPECT_TRUE (rig.program.reloadElement (0, 1, { 12, 44100 }));
    rig.program.setElementForceOt2 (0, true);
    const auto before = rig.program.element (0).lengths;

    const auto common = saveAndLoad (rig).child ("H1").child ("ELEMENT").child ("VECTOR").child ("COMMON");
    EXPECT_FALSE (common.has ("LENGTH") || common.has ("FADEOUT"));
    EXPECT_EQ (common.child ("OT2").text ("LENGTH"), "272.109");
    EXPECT_EQ (rig.program.element (0).lengths.length, before.length);
    EXPECT_EQ (rig.program.element (0).lengths.fadeOutLength, before.fadeOutLength);
    EXPECT_TRUE (rig.program.element (0).forceOt2);
    EXPECT_EQ (notationAt (rig, { "H2", "ELEMENT", "VECTOR", "COMMON" }), "GAINPADFACTOR=-20");
}

TEST (ProgramSave, switchingToAHybridAndBackKeepsTheWholeKernelInTheSecondSet)
{
    using Pair = ElementLengths::Pair;
    ProgramRig rig;
    rig.addWave ("k.wav", noise (1000, 1));
    const auto switchHybrid = [&] (bool on)
    {
        rig.program.resetForHybridSwitch();
        rig.program.header.forceHybrid = on;
        saveAndLoad (rig);
    };

    ASSERT_TRUE (rig.load ("SMOOTH=2 FORCEOT2=1 "
                           + leafElement ("H1", "LENGTH=" + timeOf (64), { "k.wav" }, "FORCEOT2=1")));
    switchHybrid (true);
    EXPECT_EQ (rig.program.element (10).lengths.length, (Pair { 64, 1000 }));
    EXPECT_EQ (rig.program.header.smooth, -1);
    EXPECT_FALSE (rig.program.header.forceOt2 || rig.program.element (0).forceOt2);

    // An edit of the tail is saved as H1's second set.
    EXPECT_TRUE (rig.program.reloadElement (10, 1, { 800, 44100 }));
    saveAndLoad (rig);
    EXPECT_EQ (rig.program.element (10).lengths.length, (Pair { 64, 800 }));

    EXPECT_TRUE (rig.program.reloadElement (10, 1, { 600, 44100 }));
    EXPECT_TRUE (rig.program.setElementFadeOut (10, { 50, 44100 }));
    switchHybrid (false);
    EXPECT_FALSE (rig.program.element (10).active);
    EXPECT_EQ (rig.program.element (0).lengths.length, (Pair { 64, 600 }));
    EXPECT_EQ (rig.program.element (0).lengths.fadeOutLength, (Pair { 0, 50 }));

    // Where TMS1 keeps H1 from being split into head and tail, the switch changes nothing.
    ASSERT_TRUE (rig.load ("SMOOTH=2 TMS1{} " + leafElement ("H1", "", { "k.wav" })));
    switchHybrid (true);
    EXPECT_EQ (rig.program.header.smooth, 2);
}
} // namespace
