// The kernels that a program makes of its elements and files, and the edits of their lengths.
#include "engine/runtime/files/text_files.h"
#include "tests/engine/program/program_rig.h"
#include "tests/support/temporary_folder.h"

#include <gtest/gtest.h>

#include <numeric>

namespace
{
using namespace vorlan;
using namespace test;

testing::AssertionResult near (const Samples& actual, const Samples& expected, double tolerance = 1e-12)
{
    if (largestDifference (actual, expected) <= tolerance)
        return testing::AssertionSuccess();
    return testing::AssertionFailure()
           << testing::PrintToString (actual) << " for " << testing::PrintToString (expected);
}

Samples impulseAt (int position, int length, double height = 1)
{
    Samples samples (length);
    samples[position] = height;
    return samples;
}

double sumOf (const Samples& samples)
{
    return std::accumulate (samples.begin(), samples.end(), 0.0);
}

TEST (ProgramKernels, theExampleIsRightFromItsFirstSample)
{
    ProgramRig rig;
    rig.addExampleFiles();
    ASSERT_TRUE (rig.load (exampleProgram));

    EXPECT_EQ (rig.program.latency(), 2);
    EXPECT_EQ (rig.program.element (0).lengths.greatest, 12);
    for (const auto side : { 0, 1 })
        EXPECT_TRUE (near (rig.kernel (0, side), { 0, 0, 0.875, 0.25, 0.25, 0.25, 0.125, 0 }));
    EXPECT_TRUE (near (rig.kernel (1), { 0, 0, 0.1, 0 }));
    EXPECT_TRUE (rig.root().sets[0].dirty);
    EXPECT_TRUE (
        near (rig.play (impulseAt (0, 9, 0.5)), { 0, 0, 0.4625, 0.125, 0.125, 0.125, 0.0625, 0, 0 }));

    ProgramRig withoutLookAhead ({ .lookAheadSamples = 0 });
    withoutLookAhead.addExampleFiles();
    ASSERT_TRUE (withoutLookAhead.load (exampleProgram));
    EXPECT_TRUE (near (withoutLookAhead.kernel(), { 0.875, 0.25, 0.25, 0.25, 0.25, 0.25, 0.125, 0 }));
}

TEST (ProgramKernels, theExampleInTheDocumentationIsThatProgram)
{
    const std::string page = readWholeFile (REPOSITORY_FOLDER "docs/programs.md").text();
    const auto start = page.rfind ("<PROGRAM>"), end = page.rfind ("</PROGRAM>");
    ASSERT_LT (start, end);

    const auto plainText = [] (const std::string& text)
    {
        CoreXml_ document;
        document.parse (text);
        return std::string (document.toText (false, false).text());
    };
    EXPECT_EQ (plainText (page.substr (start, end - start)), plainText (programText (exampleProgram)));
}

TEST (ProgramKernels, aSingleOnePassesTheSignalBitForBit)
{
    ProgramRig rig ({ .lookAheadSamples = 0 });
    rig.addExampleFiles();
    ASSERT_TRUE (rig.load ("H1{ ELEMENT{ VECTOR{ ELEMENT{ FILENAME=unit.wav } }}}"));
    rig.tick();

    EXPECT_EQ (rig.program.latency(), 0);
    EXPECT_EQ (rig.kernel(), (Samples { 1, 0, 0, 0 }));
    EXPECT_EQ (rig.play (noise (300, 1)), noise (300, 1));
}

TEST (ProgramKernels, aLiquidKernelStartsAtItsTargetAndGlidesFromThere)
{
    ProgramRig rig;
    rig.addWave ("1.wav", { 1 });
    rig.addWave ("3.wav", { 3 });
    ASSERT_TRUE (
        rig.load ("MIX1=-1 " + leafElement ("H1", "SOURCE=MIX1 LIQUIDFACTOR=50", { "1.wav", "3.wav" })));
    EXPECT_EQ (rig.kernel()[0], 1);

    rig.setMix (1, 1);
    for (const auto expected : { 2.0, 2.5, 2.75 })
    {
        rig.tick();
        EXPECT_EQ (rig.kernel()[0], expected);
    }
}

TEST (ProgramKernels, aNodesKeysShapeItsKernel)
{
    struct Case
    {
        std::string header, common;
        Samples left, right;
    };
    const Case cases[] = {
        { "", "", { 3, 3, 3, 3 }, { 1, 1, 1, 1 } },
        { "", "SOURCE=0 MINVALUE=0.5", { 1.75, 1.75, 1.75, 1.75 }, { 1.25, 1.25, 1.25, 1.25 } },
        { "", "SOURCE=0.5 SWITCHMODE=2 GAINSOURCE=0", { 0.5, 0.5, 0.5, 0.5 }, { -0.5, -0.5, -0.5, -0.5 } },
        { "", "SOURCE=ON PANFACTOR=90 PANSOURCE=ON", { 0, 0, 0, 0 }, { 4, 4, 4, 4 } },
        { "GAINIR=0.5 ", "SOURCE=ON GAINLIMITER=1", { 0.5, 0.5, 0.5, 0.5 }, { 0.5, 0.5, 0.5, 0.5 } },
        { "", "SOURCE=ON FADEOUT=" + timeOf (3) + " FADEOUTCURVE=2", { 2, 2, 0.5, 0 }, { 2, 2, 0.5, 0 } },
        { "",
          "SOURCE=ON OFFSET=" + timeOf (3) + " FADEIN=1e6 FADEINCURVE=2",
          { 0, 1.5, 2, 2 },
          { 0, 1.5, 2, 2 } },
    };

    ProgramRig rig;
    rig.addWave ("stereo.wav", Samples (4, 1), 44100, Samples (4, -1));
    rig.addWave ("mono.wav", Samples (4, 2));
    for (const auto& c : cases)
    {
        ASSERT_TRUE (rig.load (c.header + leafElement ("H1", c.common, { "stereo.wav", "mono.wav" })));
        EXPECT_TRUE (near (rig.kernel (0, 0), c.left)) << c.common;
        EXPECT_TRUE (near (rig.kernel (0, 1), c.right)) << c.common;
    }
}

TEST (ProgramKernels, derivesTheLengthsOfBothSets)
{
    using Pair = ElementLengths::Pair;
    struct Case
    {
        std::string common;
        Pair length, fadeOut;
        int greatest;
    };
    const auto lengthOf = [] (int samples) { return " LENGTH=" + timeOf (samples); };
    const Case cases[] = {
        { "", { 52, 52 }, { 0, 0 }, 52 },
        { "LENGTH=0 FADEOUT=1e9", { 4, 4 }, { 4, 4 }, 52 },
        { lengthOf (70), { 72, 72 }, { 0, 0 }, 72 },
        { "LENGTH=1e300", { 444, 444 }, { 0, 0 }, 444 },
        { "OT1{" + lengthOf (9) + " } OT2{ FADEOUT=" + timeOf (5) + " }", { 12, 52 }, { 0, 5 }, 52 },
        { lengthOf (30) + " OT2{" + lengthOf (9) + " }", { 12, 12 }, { 0, 0 }, 52 },
        { "OFFSET=" + timeOf (20) + lengthOf (24) + " FADEOUT=1e6", { 24, 24 }, { 4, 4 }, 52 },
        { "OFFSET=1e6 FADEOUT=1000", { 4, 4 }, { 0, 0 }, 136 },
    };

    ProgramRig rig ({ .longestKernelMicroseconds = 10000, .lookAheadSamples = 132 });
    rig.addWave ("50.wav", noise (50, 1));
    for (const auto& c : cases)
    {
        ASSERT_TRUE (rig.load (leafElement ("H1", c.common, { "50.wav" })));
        const auto& lengths = rig.program.element (0).lengths;
        EXPECT_EQ (lengths.greatest, c.greatest) << c.common;
        EXPECT_EQ (lengths.fadeOutLength, c.fadeOut) << c.common;
        EXPECT_EQ (lengths.length, c.length) << c.common;
    }
}

TEST (ProgramKernels, aLongFileIsAlignedAndCutAndOnlyItsKernelStays)
{
    ProgramRig rig ({ .longestKernelMicroseconds = 10000, .lookAheadSamples = 0 });
    const auto samples = noise (50000, 1);
    rig.addWave ("long.wav", samples);
    const auto before = rig.pool->allocated();
    ASSERT_TRUE (rig.load (leafElement ("H1", "OFFSET=" + timeOf (1000), { "long.wav" })));

    EXPECT_EQ (rig.kernel(), Samples (&samples[1000], &samples[1444]));
    EXPECT_EQ (rig.program.element (0).lengths.requested[0], 49000);

    // The pairs of the input, the mix and the set.
    EXPECT_NEAR (rig.pool->allocated() - before, 3 * 2 * 444 * 8, 500);
}

TEST (ProgramKernels, aFileAtAnotherRateKeepsItsGain)
{
    ProgramRig rig, withoutLookAhead ({ .lookAheadSamples = 0 });
    for (auto* each : { &rig, &withoutLookAhead })
    {
        each->addWave ("late.wav", impulseAt (144, 1000), 48000);
        ASSERT_TRUE (each->load (leafElement ("H1", "OFFSET=3000", { "late.wav" })));
        EXPECT_NEAR (sumOf (each->kernel()), 1, 1e-12);
    }
    EXPECT_EQ (rig.program.latency(), 132);
    EXPECT_NEAR (rig.kernel()[132], 0.858248, 1e-6);
    EXPECT_EQ (rig.program.firstVectorRate(), 48000);
    EXPECT_EQ (rig.program.secondVectorRate(), 44100);

    rig.addWave ("48.wav", { 1 }, 48000);
    ASSERT_TRUE (rig.load (leafElement ("H1", "", { "48.wav" })));
    EXPECT_TRUE (near (rig.kernel(), impulseAt (0, 64), 1e-9));

    rig.addWave ("44.wav", { 1 });
    rig.program.setProgramRate (96000);
    ASSERT_TRUE (rig.load (leafElement ("H1", "", { "44.wav" })));
    EXPECT_EQ (rig.program.element (0).lengths.requested[0], 142);
    EXPECT_NEAR (rig.kernel()[0], 0.729688, 1e-6);
    EXPECT_NEAR (rig.kernel()[1], 0.315595, 1e-6);
}

TEST (ProgramKernels, forceDiracLeavesOnlyASingleOneInTheFirstElement)
{
    ProgramRig rig ({ .lookAheadSamples = 132, .forceDirac = true });
    rig.addExampleFiles();
    ASSERT_TRUE (rig.load (exampleProgram));
    EXPECT_TRUE (near (rig.kernel (0), impulseAt (2, 8)));
    EXPECT_EQ (rig.kernel (1), Samples (4));
}

TEST (ProgramKernels, readsLooseFilesAlsoOutsideTheBaseFolder)
{
    ProgramRig rig ({ .vectorSubPath = "Vectors\\" });
    rig.addExampleFiles();
    const TemporaryFolder folder;
    folder.makeFolder ("Base/Vectors");
    folder.write ("Shared/k.wav", rig.files->itemBytes (rig.files->openItem ("unit.wav")));
    rig.program.setFileSystem (CoreRef<CoreFsys>::make (rig.pool, folder.path ("Base/")));

    ASSERT_TRUE (rig.load (leafElement ("H1", "", { "..\\../Shared/k.wav" })));
    EXPECT_EQ (rig.kernel(), impulseAt (0, 4));
}

TEST (ProgramKernels, readsTheItemsOfAContainer)
{
    ProgramRig rig;
    rig.addExampleFiles();
    const TemporaryFolder folder;
    ASSERT_TRUE (rig.files->save (folder.path ("Example.v2v")));
    rig.files->clear();
    ASSERT_TRUE (rig.files->loadFile (folder.path ("Example.v2v")));

    ASSERT_TRUE (rig.load (exampleProgram));
    EXPECT_TRUE (near (rig.kernel(), { 0, 0, 0.875, 0.25, 0.25, 0.25, 0.125, 0 }));
}

TEST (ProgramKernels, aLengthEditCutsAKernelAndGivesItBackWhole)
{
    const std::string nested =
        "GAINIR=0.25 H1{ ELEMENT{ VECTOR{ COMMON{ LIQUIDFACTOR=90 } ELEMENT{ VECTOR{ "
        "COMMON{ GAINLIMITER=1 LIQUIDFACTOR=90 VECTORPROGRAMRATE=1e6 } ELEMENT{ FILENAME=k.wav } }} }}}";
    for (const auto& keys : { leafElement ("H1", "", { "k.wav" }), nested })
    {
        ProgramRig rig;
        rig.addWave ("k.wav", noise (1000, 1));
        ASSERT_TRUE (rig.load (keys));
        const auto whole = rig.kernel();
        ASSERT_EQ (whole.size(), 1000u);

        EXPECT_TRUE (rig.program.reloadElement (0, 0, 101));
        EXPECT_FALSE (rig.program.reloadElement (0, 0, 101));
        EXPECT_EQ (rig.kernel(), Samples (whole.begin(), whole.begin() + 104));
        rig.program.selectElementVariant (0, 1);
        EXPECT_EQ (rig.kernel(), whole);

        // The set that was playing goes on playing.
        EXPECT_TRUE (rig.program.reloadElement (0, 0, 5000));
        EXPECT_EQ (rig.program.element (0).variant, 1);
        rig.program.selectElementVariant (0, 0);
        rig.tick();
        EXPECT_EQ (rig.kernel(), whole);
    }
}

TEST (ProgramKernels, editsOfWhatIsNotThereChangeNothing)
{
    ProgramRig rig;
    rig.addExampleFiles();
    ASSERT_TRUE (rig.load (exampleProgram));
    const auto writeCount = rig.root().writeCount;

    for (const auto& [element, variant] :
         { std::pair { -1, 0 }, { 2, 0 }, { 10, 1 }, { 11, 0 }, { 0, 2 }, { 0, -1 } })
    {
        EXPECT_FALSE (rig.program.reloadElement (element, variant, 4));
        rig.program.selectElementVariant (element, variant);
    }
    EXPECT_FALSE (rig.program.setElementFadeOut (2, 4));
    EXPECT_EQ (rig.root().writeCount, writeCount);
    EXPECT_FALSE (rig.program.element (0).lengthsEdited);
}

TEST (ProgramKernels, theSecondSetsFadeOutCanBeEditedWithinWhatFits)
{
    ProgramRig rig;
    rig.addWave ("ones.wav", Samples (8, 1));
    ASSERT_TRUE (rig.load (leafElement ("H1", "OFFSET=" + timeOf (3), { "ones.wav" })));
    rig.program.selectElementVariant (0, 1);

    EXPECT_TRUE (rig.program.setElementFadeOut (0, 1000));
    EXPECT_FALSE (rig.program.setElementFadeOut (0, 5));
    EXPECT_EQ (rig.kernel(), (Samples { 1, 1, 1, 1, 0.75, 0.5, 0.25, 0 }));

    EXPECT_TRUE (rig.program.reloadElement (0, 1, 4));
    EXPECT_EQ (rig.program.element (0).lengths.fadeOutLength[1], 1);
    EXPECT_FALSE (rig.program.setElementFadeOut (0, 0));
}

TEST (ProgramKernels, aHybridEqualsTheKernelPlayedWhole)
{
    const auto input = noise (1500, 2);
    const auto nested = [] (const std::string& lengths)
    {
        return "H1{ ELEMENT{ VECTOR{ COMMON{ OFFSET=500 FADEIN=500 " + lengths
               + " } ELEMENT{ VECTOR{ COMMON{ GAINLIMITER=1 } ELEMENT{ FILENAME=k.wav } }} }}}";
    };

    ProgramRig rig;
    rig.addWave ("k.wav", noise (1000, 1));
    ASSERT_TRUE (rig.load (nested ("FADEOUT=2000")));
    const auto expected = convolved (input, rig.kernel());

    ASSERT_TRUE (rig.load ("FORCEHYBRID=1 SMOOTH=1 "
                           + nested ("OT1{ FADEOUT=500 LENGTH=" + timeOf (64) + " } OT2{ FADEOUT=2000 }")));
    for (const auto head : { 64, 128, 32 })
    {
        EXPECT_EQ (rig.program.reloadElement (0, 0, head), head != 64);
        for (const auto algorithm : { 3, 20 })
        {
            EXPECT_LT (largestDifference (rig.play (input, algorithm), expected), 1e-12)
                << head << " " << algorithm;
            EXPECT_EQ (rig.root().currentLength, head);
        }
    }
}

TEST (ProgramKernels, aStretchedElementIsPlayedWholeAndStretchedFromItsFirstSample)
{
    ProgramRig rig ({ .stretchFadeMicroseconds = 0, .stretchTailMicroseconds = 0 });
    rig.addWave ("k.wav", noise (1000, 1));
    const auto keys = "FORCEHYBRID=1 SMOOTH=2 MIX1=-0.3 "
                      + leafElement ("H1", "OT1{ LENGTH=" + timeOf (64) + " } OT2{}", { "k.wav" });

    ASSERT_TRUE (rig.load (keys + "TMS1{ A=MIX1 TARGET=2 }"));
    EXPECT_TRUE (rig.program.isHybrid() && rig.program.element (10).active);

    ASSERT_TRUE (rig.load (keys + "TMS1{ A=MIX1 BMIN=0.5 }"));
    EXPECT_FALSE (rig.program.isHybrid() || rig.program.element (10).active);
    ASSERT_TRUE (rig.loadText (rig.save()));
    EXPECT_TRUE (rig.program.header.forceHybrid);

    rig.program.selectElementVariant (0, 1);
    const auto loaded = rig.kernel();
    EXPECT_NE (loaded[849], 0);
    EXPECT_EQ (Samples (loaded.begin() + 850, loaded.end()), Samples (150));
}

TEST (ProgramKernels, aProgramPlaysWhatAnotherPublishesOnTheSyncBus)
{
    ProgramRig writer, reader ({ .lookAheadSamples = 0 }, writer.bank);
    writer.addWave ("k.wav", { 0, 0, 1, 0.5 });
    reader.addExampleFiles();
    ASSERT_TRUE (writer.load (leafElement ("H1", "OFFSET=50 SYNC=5", { "k.wav" })));
    ASSERT_TRUE (reader.load (leafElement ("H1", "", { "soft.wav" }, "SYNCBEGIN=5")));
    const auto heard = [&] { return reader.play (impulseAt (0, 3)); };
    EXPECT_EQ (heard(), (Samples { 1, 0.5, 0 }));

    const auto changeCount = writer.bank->changeCount (5);
    writer.tick();
    EXPECT_EQ (writer.bank->changeCount (5), changeCount);

    ASSERT_TRUE (reader.load ("SYNCINITBEGIN=4 SYNCINITEND=99 "
                              + leafElement ("H1", "", { "soft.wav" }, "SYNCBEGIN=5")));
    EXPECT_EQ (heard(), Samples (3));
    writer.tick();
    EXPECT_EQ (heard(), (Samples { 1, 0.5, 0 }));
}

TEST (ProgramKernels, twoNodesFillAnEntrySideBySideAndOneIsTurnedPositive)
{
    ProgramRig rig;
    rig.addWave ("a.wav", { 0, -1, 0.5 });
    rig.addWave ("b.wav", { 0, -2, 1 });
    const auto toEntry = "OFFSET=" + timeOf (1) + " SYNC=5 ";
    ASSERT_TRUE (rig.load (leafElement ("H1", toEntry + "SYNCCHAN=1 SYNCFORCEPOSITIVE=1", { "a.wav" })
                           + leafElement ("H2", toEntry + "SYNCCHAN=0", { "b.wav" })));

    Samples left (3), right (3);
    ASSERT_TRUE (
        rig.bank->sumKernels ({ 5, 5 }, 1, { left.data(), right.data() }, 3, SyncBusBank::WhenBusy::wait));
    EXPECT_EQ (left, (Samples { 0, -2, 1 }));
    EXPECT_EQ (right, (Samples { 0, 1, -0.5 }));
}

TEST (ProgramKernels, twoNodesThatShareAnEntryComeToRest)
{
    ProgramRig rig;
    rig.addExampleFiles();
    ASSERT_TRUE (rig.load (leafElement ("H1", "SYNC=5 SYNCCHAN=0", { "soft.wav" })
                           + leafElement ("H2", "SYNC=5 SYNCCHAN=1", { "unit.wav" })));
    rig.tick();
    const auto changeCount = rig.bank->changeCount (5);
    for (int tick = 0; tick < 3; ++tick)
        rig.tick();
    EXPECT_EQ (rig.bank->changeCount (5), changeCount);
}
} // namespace
