// A processor's way from its construction into service.
#include "tests/engine/processor/processor_fixture.h"
#include "tests/engine/runtime/log/captured_log.h"

namespace vorlan
{
namespace
{
using namespace test;
using Boot = ProcessorFixture;
} // namespace

TEST_F (Boot, theShippedContentDelaysBy64AndTakesItsPreamps)
{
    arguments.moduleFolder = REPOSITORY_FOLDER "content/";
    arguments.configFileName = "ORVANTHELIUM.XML";
    auto& p = reconstruct();
    ASSERT_TRUE (p.boot (true).succeeded);
    EXPECT_EQ (programName(), "Pre Off");

    settle();
    std::vector<double> impulse (200), late (200);
    impulse[0] = late[64] = 0.5;
    EXPECT_EQ (play (impulse), late);

    for (const std::string preamp : { "X1", "X8", "Off" })
    {
        p.setbs (TextId::listFileName, preamp + ".xml");
        ASSERT_TRUE (p.getbb (BoolId::applyListFile));
        p.setck ("NOCHUNK", true);
        runBatch ("DELAYEDCHUNK");

        EXPECT_EQ (programName(), "Pre " + preamp);
        EXPECT_EQ (p.getbl (LongId::latency), 64);
        EXPECT_EQ (settledGain() < 0.99, preamp != "Off") << preamp;
        EXPECT_FALSE (p.getbb (BoolId::applyListFile)) << "the same request again";
    }
}

TEST_F (Boot, twelveSingleStepsReportInOrder)
{
    addProgram ("Warm", kGainPad, true);
    auto& p = construct();

    const std::string statuses[] = { "KALVIMOR LOADER ver 1.4.556",
                                     "DEBUG level: -1",
                                     "MASTER Ok (engine.xml)",
                                     "ROM MEMORY Ok (boot.xml)",
                                     "PROGRAM MANAGER Ok ",
                                     "SSE2 supported ",
                                     "CONVOLVER ENGINE Ok ",
                                     "GRAPHICS Ok ",
                                     "PROGRAM #0 Ok (Warm)",
                                     "SETTINGS Ok ",
                                     "STARTING...",
                                     "STARTING...",
                                     "" };
    for (int step = 0; step <= 12; ++step)
    {
        SCOPED_TRACE (step);
        p.setbb (BoolId::bootStep, false);
        EXPECT_EQ (text (TextId::bootStatus), statuses[step]);
        EXPECT_EQ (p.getbi (IntId::bootStep), std::min (step, 11));
        EXPECT_EQ (p.getbb (BoolId::bootStepWasFirst), step == 0);
        EXPECT_EQ (p.getbb (BoolId::bootStepWasLast), step >= 11);
        EXPECT_EQ (p.getbb (BoolId::booting), step < 10);
        EXPECT_EQ (p.getbb (BoolId::standby), step < 10);
        EXPECT_TRUE (p.getbb (BoolId::bootStepResult));
    }
}

TEST_F (Boot, aFailedStepEndsItAndTheSignalPassesDry)
{
    struct Case
    {
        std::string file, content;
        int step;
        std::string status, statusEnd = {};
    };
    for (const auto& c :
         { Case { kConfigurationFile, "rubbish", 2, "MASTER Ko: master descriptor not found (" },
           { "Lists/Boot.xml", "rubbish", 3, "ROM MEMORY Ko: rom descriptor not found (",
             "/Lists/Boot.xml)" },
           { "Programs/Init.xml", programText ("Init", elementWith ("gone.wav")), 8, "PROGRAM #0 Ko" } })
    {
        SCOPED_TRACE (c.file);
        construct();
        folder.write (c.file, c.content);
        auto& p = reconstruct();

        const CapturedLog log (1);
        const auto report = p.boot (true);
        EXPECT_FALSE (report.succeeded);
        EXPECT_EQ (report.step, c.step);
        EXPECT_TRUE (report.status.view().starts_with (c.status)) << report.status.text();
        EXPECT_TRUE (report.status.view().ends_with (c.statusEnd)) << report.status.text();
        EXPECT_EQ (std::ranges::count (log.lines(),
                                       "***ERROR***> the boot failed: " + std::string (report.status.view())),
                   1);

        EXPECT_TRUE (p.getbb (BoolId::completeBoot)) << "it is still booting";
        EXPECT_EQ (p.boot (true).status, "");
        EXPECT_TRUE (p.getbb (BoolId::standby));
        EXPECT_EQ (settledGain(), 1);
        EXPECT_EQ (folder.read (c.file), c.content);
    }
}

TEST_F (Boot, aStepThatRunsOutOfMemoryFailsIt)
{
    auto& p = construct();
    arguments.pool->setLimit (1);
    const auto report = p.boot (true);
    EXPECT_FALSE (report.succeeded);
    EXPECT_EQ (report.step, 3);
    EXPECT_EQ (report.status, "") << "the step did not come to its end";
    EXPECT_EQ (settledGain(), 1);
}

TEST_F (Boot, onlyTheTriggerAndAChunkCompleteIt)
{
    auto& p = construct();
    EXPECT_EQ (p.getck (true), "NOCHUNK");
    EXPECT_EQ (p.getbd (DoubleId::gainPadIn), 0);
    EXPECT_TRUE (p.getbb (BoolId::booting));
    EXPECT_FALSE (p.getbb (BoolId::completeBoot));
    EXPECT_EQ (p.getbd (DoubleId::gainPadIn), 1);

    construct().setck ("NOCHUNK");
    EXPECT_FALSE (processor->getbb (BoolId::booting));
}

TEST_F (Boot, theStartUpProgramIsLoadedAtTheRateThatWasAskedForMeanwhile)
{
    addKernelProgram ("Unit", { 1 }, true);
    auto& p = construct();
    p.setbi (IntId::updateSampleRate, 48000);
    p.boot (true);
    EXPECT_EQ (p.getbl (LongId::firstVectorRate), 44100);
    EXPECT_EQ (p.getbl (LongId::secondVectorRate), 48000);
}

TEST_F (Boot, missingKeysAreSavedForTheNextStart)
{
    keys.erase ("DSPBUFFER");
    keys.erase ("FASTBOOT");
    for (const auto& [threshold, block] :
         { std::pair { "3000", 4096 }, { "100", 512 }, { "20000", 8192 }, { "-1", 512 } })
    {
        keys["THREADSMINDIM"] = threshold;
        boot();
        EXPECT_EQ (reconstruct().getbl (LongId::dspBlockLength), block) << threshold;
        EXPECT_EQ (processor->getbh (ShortId::fastBoot), 1);
    }
}

TEST_F (Boot, anOverlayGoesOnlyOnceItIsSavedAndTakesNoOtherFileWithIt)
{
    const auto overlay = "Engine_installer.xml";
    folder.write (overlay, tag ("MASTER", tag ("GUIRATE", "1234")));
    folder.write ("notes.xml", "mine");

    // A configuration that comes as a text is never saved.
    construct();
    arguments.configText = folder.read (kConfigurationFile);
    EXPECT_TRUE (reconstruct().boot (true).succeeded);
    EXPECT_TRUE (folder.holds (overlay));

    arguments.configText = texts::none;
    for (const auto& unsaved : { tag ("MASTER", "") + "</A></B>", tag ("OTHER", tag ("GUIRATE", "1")),
                                 std::string ("<MASTER><GUIRATE>12") })
    {
        folder.write (overlay, unsaved);
        boot();
        EXPECT_EQ (folder.read (overlay), unsaved);
    }

    // A redirect leads away from the document that has its keys.
    folder.write (overlay, tag ("MASTER", tag ("GUIRATE", "1234")));
    construct();
    folder.write ("Other.xml", folder.read (kConfigurationFile));
    folder.write (kConfigurationFile, tag ("MASTER", tag ("REDIRECT", folder.path ("Other.xml"))));
    EXPECT_TRUE (reconstruct().boot (true).succeeded);
    EXPECT_TRUE (folder.holds (overlay));

    EXPECT_FALSE (boot().getbb (BoolId::fastBootInForce));
    EXPECT_FALSE (folder.holds (overlay));
    EXPECT_EQ (folder.read ("notes.xml"), "mine");
    EXPECT_EQ (reconstruct().getbl (LongId::guiRate), 1234);
}

TEST_F (Boot, theScanListsFurtherProgramsFromLocation200)
{
    keys["SCANBOOT"] = "1";
    folder.write ("Programs/Found.xml", programText ("Found", kGainPad));
    for (const auto* frozen : { "0", "1" })
    {
        keys["FROZENBOOT"] = frozen;
        boot();
        EXPECT_EQ (text (TextId::locationName, element (200)), "Found") << frozen;
    }
}

TEST_F (Boot, aProcessorThatCouldNotBeBuiltDoesNothing)
{
    arguments.pool->setLimit (1000);
    auto& p = construct();
    ASSERT_TRUE (p.constructionFailed());

    p.setck ("NOCHUNK");
    p.setbb (BoolId::bootStep, true);
    p.applyMeterType (2, true);
    EXPECT_FALSE (p.boot (true).succeeded);
    EXPECT_FALSE (p.getbb (BoolId::booting));
    EXPECT_EQ (p.getbh (ShortId::instanceCount), 0);
    EXPECT_EQ (p.getck (false).length(), 0);
    EXPECT_EQ (play ({ 0.5 }), std::vector { 0.5 });
}
} // namespace vorlan
