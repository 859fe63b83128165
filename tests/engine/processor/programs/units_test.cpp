// The units that play a program's elements: their set-up, and the edits that set them up again.
#include "engine/stages/vectors/vector_node.h"
#include "tests/engine/processor/audio/audio_fixture.h"

#include <set>

namespace
{
using namespace vorlan;
using namespace test;

struct Units : AudioFixture
{
    Units() { addKeys ({ { "ZEROLATENCY", "1" }, { "FADEOUTBYPASS", "0" } }); }

    // H1, with these keys in its node's COMMON.
    std::string elementOf (const std::vector<Samples>& kernels, const std::string& common)
    {
        auto content = tag ("COMMON", common);
        for (int weight = 0; const auto& kernel : kernels)
        {
            const auto name = "K" + std::to_string (weight) + ".wav";
            folder.write ("Kernels/" + name, kernelFile (kernel));
            content += tag ("ELEMENT", tag ("WEIGHT", std::to_string (weight++)) + tag ("FILENAME", name));
        }
        return tag ("H1", tag ("ELEMENT", tag ("VECTOR", content)));
    }

    Samples response (int frames) { return run (impulse (frames, 1, 1))[0]; }

    static Samples cutTo (Samples kernel, int length, int frames)
    {
        kernel.resize (length);
        kernel.resize (frames);
        return kernel;
    }

    static std::string microseconds (int samples) { return std::to_string ((samples + 0.5) * 1e6 / 44100); }
    bool playsSet (int unit, int set)
    {
        return processor->getbb (BoolId::unitUsesLengthSet, element (unit, set));
    }
};

TEST_F (Units, eachShapesItsPowerOfTheInputAsFarAsBothLimitsAllow)
{
    folder.write ("Kernels/Unit.wav", kernelFile ({ 1 }));
    addProgram ("Powers",
                elementWith ("Unit.wav", 1) + elementWith ("Unit.wav", 2) + elementWith ("Unit.wav", 4),
                true);
    boot();
    EXPECT_EQ (outputFor (0.5, 0)[0], 0.5);

    for (const auto& [limit, expected] : { std::pair { 2, 0.75 }, { 3, 0.75 }, { 0, 0.0 }, { 9, 0.8125 } })
    {
        processor->setbh (ShortId::unitLimit, std::int16_t (limit));
        EXPECT_EQ (outputFor (0.5, 0)[0], expected) << limit;
    }
    EXPECT_EQ (processor->getbh (ShortId::unitCount), 4);

    processor->setbh (ShortId::programUnitLimit, 2);
    EXPECT_EQ (outputFor (0.5, 0)[0], 0.75);
}

TEST_F (Units, aProgramWithGapsOrWithoutElementsIsAdoptedAndTheNextOneSounds)
{
    addKeys ({ { "HDIMMAX", "4" }, { "HDIM", "4" }, { "ZEROLATENCY", "0" } });
    folder.write ("Kernels/Unit.wav", kernelFile ({ 1 }));
    const auto third = addProgram ("Third", elementWith ("Unit.wav", 3) + tag ("SMOOTH", "1"));
    const auto empty = addProgram ("Empty", tag ("FORCEHYBRID", "1"));
    const auto pad = addProgram ("Pad", kGainPad + tag ("SMOOTH", "1"));
    const auto mono = addKernelProgram ("Mono", { 0.5 }, false, tag ("FORCEMONO", "1"));
    boot();

    struct Case
    {
        int location, subBlock;
        double right;
    };
    for (const auto& c :
         { Case { third, 128, 0.125 }, { empty, 128, 0 }, { pad, 1, 0.5 }, { mono, 128, 0.125 } })
    {
        select (c.location);
        EXPECT_EQ (outputFor (0.25, 0.5)[1], c.right) << programName();
        EXPECT_EQ (processor->getbi (IntId::subBlockLength), c.subBlock) << programName();
        EXPECT_EQ (processor->getbh (ShortId::crossfadeType), -1) << programName();
    }
}

TEST_F (Units, oneThatComesBackIntoUseHasNoOldTail)
{
    keys["HDIM"] = "2";
    folder.write ("Kernels/Long.wav", kernelFile (Samples (3000, 1e-4)));
    addKernelProgram ("Two", { 1 }, true, elementWith ("Long.wav", 2));
    boot();
    outputFor (0.5, 0.5);

    processor->setbh (ShortId::unitLimit, 1);
    outputFor (0, 0);
    processor->setbh (ShortId::unitLimit, 2);
    EXPECT_EQ (run (constant (3000, 0, 0)), constant (3000, 0, 0));
}

TEST_F (Units, theOptimisationLevelPicksTheLengthSetUnlessTheProgramForcesTheSecond)
{
    const auto kernel = noise (400, 5);
    const auto twoSets = elementOf ({ kernel }, tag ("OT1", tag ("LENGTH", microseconds (100)))
                                                    + tag ("OT2", tag ("LENGTH", microseconds (300))));
    addProgram ("Free", twoSets, true);
    const auto forced = addProgram ("Forced", twoSets + tag ("FORCEOT2", "1"));
    boot();
    EXPECT_LT (largestDifference (response (500), cutTo (kernel, 100, 500)), 1e-12);
    EXPECT_TRUE (playsSet (0, 0) && ! playsSet (0, 1) && ! playsSet (1, 0));

    processor->setbh (ShortId::optimisationLevel, 20);
    EXPECT_LT (largestDifference (response (500), cutTo (kernel, 300, 500)), 1e-12);
    EXPECT_TRUE (playsSet (0, 1));

    processor->setbh (ShortId::optimisationLevel, 3);
    select (forced);
    EXPECT_LT (largestDifference (response (500), cutTo (kernel, 300, 500)), 1e-12);

    for (const auto& [wanted, taken] : { std::pair { 9, 9 }, { 12, 9 }, { 3, 9 }, { -1, 9 }, { 27, 9 } })
    {
        processor->setbh (ShortId::defaultAlgorithm, std::int16_t (wanted));
        EXPECT_EQ (parts().units[0].level, taken) << wanted;
    }
}

TEST_F (Units, aHostsStepStillMeansTheSameFileAfterARecall)
{
    for (const std::string mode : { "2", "3" })
    {
        addProgram ("Switched" + mode,
                    elementOf ({ { 0.125 }, { 0.25 }, { 0.5 }, { 1 } },
                               tag ("SOURCE", "MIX1") + tag ("SWITCHMODE", mode))
                        + tag ("MIX1", "-1"),
                    true);
        for (const bool lazy : { false, true })
        {
            boot().setbd (DoubleId::parameter, float (2.0 / 3), element (0));
            EXPECT_NEAR (outputFor (1, 1)[0], 0.5, 1e-12) << mode;

            const auto chunk = processor->getck (lazy);
            boot().setck (chunk);
            EXPECT_NEAR (outputFor (1, 1)[0], 0.5, 1e-12) << mode << (lazy ? ", lazy" : "");
        }
    }
}

TEST_F (Units, aLengthEditMayAlsoMakeAKernelLonger)
{
    const auto kernel = noise (5000, 5);
    const auto length = tag ("LENGTH", microseconds (100));
    addProgram ("Short", elementOf ({ kernel }, tag ("OT1", length) + tag ("OT2", length)), true);

    for (const auto& [level, set, samples] : { std::tuple { "3", 0, 400 }, { "20", 1, 4500 } })
    {
        keys["OTIMED"] = level;
        boot().setbd (DoubleId::elementLength, std::stod (microseconds (samples)), element (0, set));
        EXPECT_LT (largestDifference (response (5000), cutTo (kernel, samples, 5000)), 1e-12) << level;
    }
}

TEST_F (Units, aHybridsHeadAndTailPlayTheWholeKernelAlsoAfterLengthEdits)
{
    const auto kernel = noise (1000, 5);
    addProgram ("Hybrid",
                elementOf ({ kernel }, tag ("OT1", tag ("LENGTH", microseconds (64)))
                                           + tag ("OT2", tag ("LENGTH", microseconds (1000))))
                    + tag ("FORCEHYBRID", "1") + tag ("SMOOTH", "1"),
                true);
    boot();
    EXPECT_LT (largestDifference (response (1200), cutTo (kernel, 1000, 1200)), 1e-12);
    EXPECT_FALSE (processor->getbb (BoolId::selectCrossfade, element (1)));

    processor->setbd (DoubleId::elementLength, std::stod (microseconds (128)), element (0, 0));
    processor->setbd (DoubleId::elementLength, std::stod (microseconds (600)), element (0, 1));
    EXPECT_LT (largestDifference (response (1200), cutTo (kernel, 600, 1200)), 1e-12);
    EXPECT_NEAR (processor->getbd (DoubleId::elementLength, element (0, 0)), 128e6 / 44100, 1e-6);
    EXPECT_NEAR (processor->getbd (DoubleId::elementLength, element (0, 1)), 600e6 / 44100, 1e-6);

    processor->setbd (DoubleId::elementFadeOut, std::stod (microseconds (101)), element (0));
    settle();
    const auto faded = response (1200);
    EXPECT_NEAR (faded[400], kernel[400], 1e-12);
    EXPECT_NEAR (faded[549], kernel[549] / 2, 1e-12);
}

TEST_F (Units, aHybridThatIsStretchedIsPlayedWholeAndSmooth)
{
    addProgram ("Stretched",
                elementOf ({ noise (1000, 5) }, tag ("LENGTH", microseconds (64))) + tag ("TMS1", "")
                    + tag ("FORCEHYBRID", "1") + tag ("SMOOTH", "1"),
                true);
    boot();
    EXPECT_EQ (processor->getbh (ShortId::crossfadeType), 1);
    EXPECT_TRUE (processor->getbb (BoolId::hybridMode)) << "the key is kept";
}

TEST_F (Units, areStretchedFromTheStartOfAnOfflineRenderAndAfterARecall)
{
    constexpr std::int16_t offline = 4;
    const auto stretched = elementOf ({ noise (30000, 5) }, tag ("LIQUIDSOURCE", "OFF"))
                           + tag ("TMS1", tag ("A", "MIX1") + tag ("BMIN", "0.5"));
    const auto still = addProgram ("Still", stretched + tag ("MIX1", "-1"));
    addProgram ("Moved", stretched + tag ("MIX1", "1"), true);

    // Two impulses: one while the player still fades to the moved kernel, and one behind that.
    constexpr int second = 20000;
    const auto render = [&]
    {
        constexpr int frames = 60000, perCall = 500;
        Samples left (frames), right (frames);
        left[0] = left[second] = 1;
        for (int done = 0; done < frames; done += perCall)
            call (&left[done], &right[done], perCall, offline);
        return left;
    };

    boot();
    select (still);
    const auto expected = render();

    CoreString chunk;
    std::set<Samples> renders;
    for (int pass = 0; pass < 3; ++pass)
    {
        boot().setbd (DoubleId::parameter, 0, element (0));
        chunk = processor->getck (true);
        renders.insert (render());
    }
    EXPECT_EQ (renders.size(), 1u);
    EXPECT_LT (largestDifference (std::span (*renders.begin()).subspan (second),
                                  std::span (expected).subspan (second)),
               1e-9);

    // A real-time call doesn't wait, so the recall must have done so.
    boot().setck (chunk);
    run (constant (1, 0, 0));
    EXPECT_EQ (parts().program.element (0).node->mixedLeft()[15000], 0);
}

TEST (SmoothUnits, glideToAMovedKernelWithoutAStepAndCanBeSwitchedOffAndOn)
{
    for (const auto* zeroLatency : { "0", "1" })
    {
        AudioRig rig;
        rig.addKeys ({ { "ZEROLATENCY", zeroLatency }, { "HDIM", "2" }, { "CONVXFADE", "0" } });
        rig.folder.write ("Kernels/Unit.wav", kernelFile ({ 1 }));
        rig.addProgram (
            "Smooth",
            tag ("H1", tag ("ELEMENT", tag ("VECTOR", tag ("COMMON", tag ("GAINPADFACTOR", "-20")
                                                                         + tag ("GAINPADSOURCE", "MIX1"))
                                                          + tag ("ELEMENT", tag ("FILENAME", "Unit.wav")))))
                + elementWith ("Unit.wav", 2) + tag ("MIX1", "-1") + tag ("SMOOTH", "1"),
            true);
        rig.start();
        auto& processor = *rig.processor;
        EXPECT_NEAR (rig.outputFor (0.5, 0.5)[0], 0.75, 1e-12);

        processor.setbd (DoubleId::parameter, 1, element (0));
        const auto glide = rig.run (constant (4000, 0.5, 0.5))[0];
        EXPECT_NEAR (glide.back(), 0.3, 1e-12);
        for (std::size_t i = 1; i < glide.size(); ++i)
            ASSERT_LT (std::abs (glide[i] - glide[i - 1]), 0.004) << i;

        for (const auto& [type, position, expected] : { std::tuple { -1, 0, 0.75 }, { 2, 1, 0.3 } })
        {
            EXPECT_TRUE (processor.getbb (BoolId::selectCrossfade, element (type)));
            EXPECT_EQ (processor.getbh (ShortId::crossfadeType), type);
            rig.settle();
            processor.setbd (DoubleId::parameter, position, element (0));
            EXPECT_NEAR (rig.outputFor (0.5, 0.5)[0], expected, 1e-12);
        }
    }
}

TEST_F (Units, playTheSyncBusSteadilyWithSmooth)
{
    const auto node = [this] (const std::string& common, double kernel)
    {
        const auto file = std::to_string (kernel) + ".wav";
        folder.write ("Kernels/" + file, kernelFile ({ kernel }));
        return tag ("ELEMENT",
                    tag ("VECTOR", tag ("COMMON", common) + tag ("ELEMENT", tag ("FILENAME", file))));
    };
    arguments.syncBusBank = CoreRef<SyncBusBank>::make (arguments.pool);
    addProgram ("Listener",
                tag ("H1", tag ("SYNCBEGIN", "5") + node ("", 0.125))
                    + tag ("H2", node (tag ("SYNC", "5"), 0.5)) + tag ("SMOOTH", "1"),
                true);
    start();
    EXPECT_LT (largestDifference (run (constant (5000, 1, 1)), constant (5000, 0.5, 0.5)), 1e-12);
}

TEST_F (Units, aSmoothThatAwaitsItsReloadCanBeSwitchedOff)
{
    const auto half = addKernelProgram ("Half", { 0.5 }, true);
    boot();
    EXPECT_FALSE (processor->getbb (BoolId::selectCrossfade, element (2)));
    EXPECT_TRUE (processor->getbb (BoolId::selectCrossfade, element (-1)));
    runBatch ("READPROGRAM", { { "NEWPROGRAM", std::to_string (half) } });
    EXPECT_EQ (processor->getbh (ShortId::crossfadeType), -1);
}

TEST_F (Units, theDiagnosticPicksATimeDomainLevelAndLeavesTheProgramPlaying)
{
    keys["OTIMED"] = "20";
    addKernelProgram ("Half", { 0.5 }, true);
    boot();
    parts().unitSetup.runDiagnostic();

    const auto level = processor->getbh (ShortId::optimisationLevel);
    EXPECT_TRUE (level >= 1 && level <= 5) << level;
    EXPECT_EQ (outputFor (1, 1)[0], 0.5);
}

TEST_F (Units, aContainersProgramForAnotherEngineIsRefused)
{
    const auto old = programText ("Old", tag ("A1", tag ("MUTE", "1")) + tag ("VT", "1.4.5"));
    folder.write ("Programs/Old.xml", old);
    const auto location = addListEntry ("Old.xml");
    boot();
    select (location);
    EXPECT_EQ (outputFor (1, 1)[0], 0);

    folder.write ("Lib.V2S", containerFile ({ { "Lists/Boot.xml", folder.read ("Lists/Boot.xml") },
                                              { "Programs/Init.xml", programText ("Init", kGainPad) },
                                              { "Programs/Old.xml", old } }));
    arguments.container = CoreFsys::constructBare (arguments.pool);
    keys["DATAPATH"] = "Lib.V2S";
    boot();
    select (location);
    EXPECT_EQ (programName(), "Init");
    EXPECT_EQ (outputFor (1, 1)[0], 1);
}

TEST_F (Units, whenMemoryRunsOutAtAnyPointOfALoadTheOutputStaysSound)
{
    const auto heavy = addKernelProgram ("Heavy", cutTo ({ 0.5 }, 1, 20'000), false,
                                         tag ("SMOOTH", "1") + externalStage (1));
    boot();
    const auto base = arguments.pool->allocated();

    bool hasFailed = false;
    for (int room = 0; programName() != "Heavy" && room < 100'000'000; room += 150'000)
    {
        arguments.pool->setLimit (base + room);
        select (heavy);
        hasFailed |= programName() != "Heavy";
        EXPECT_NEAR (outputFor (1e-3, 1e-3)[0], programName() == "Heavy" ? 5e-4 : 1e-3, 1e-9) << room;
    }
    EXPECT_TRUE (hasFailed);
    EXPECT_EQ (programName(), "Heavy");
}

TEST_F (Units, aParameterIsBoundToTheFirstShownPrmThatBearsItsNumber)
{
    const auto prm = [] (int number, const std::string& preLabel)
    { return tag ("PRM" + std::to_string (number), tag ("LABEL", "Knob") + tag ("PRELABEL", preLabel)); };
    addProgram ("Bound", kGainPad + tag ("DISPLAY", prm (1, "9") + prm (4, "2") + prm (6, "2")), true);
    boot();

    for (const auto& [parameter, index] : { std::pair { 0, -1 }, { 1, 3 }, { 8, -1 } })
        EXPECT_EQ (processor->getbh (ShortId::parameterTag, element (parameter)), index) << parameter;
}
} // namespace
