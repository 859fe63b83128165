// Where a processor finds a location's files, and what it plays when it doesn't.
#include "tests/engine/processor/processor_fixture.h"
#include "tests/engine/runtime/log/captured_log.h"

namespace vorlan
{
namespace
{
using namespace test;

struct Loading : ProcessorFixture
{
    // No audio runs beside these loads, so each would wait out its fade.
    Loading() { keys["FADEINBYPASS"] = "0"; }

    // A program with the kernel {gain}, which is the item "k.wav" of the vector container.
    static std::string packedProgram (const std::string& name, const std::string& vectorFile)
    {
        return containerFile ({ { name + ".xml", programText (name, tag ("VECTORFILENAME", vectorFile)
                                                                        + elementWith ("k.wav")) } });
    }

    static std::string vectors (double gain)
    {
        return containerFile ({ { "k.wav", kernelFile ({ gain }) } });
    }

    // "Hall.v2p" with a gain of 0.5 in the one pack, and another with 0.25 in the other.
    void addTwoPacks()
    {
        keys["VIRELSUBPATH"] = "Setups/";
        for (const auto& [pack, gain] : { std::pair { "A", 0.5 }, { "B", 0.25 } })
            folder.write ("Setups/" + std::string (pack) + ".v2s",
                          containerFile ({ { "Hall.v2p", packedProgram ("Hall", "Hall.v2v") },
                                           { "Hall.v2v", vectors (gain) } }));
    }

    static std::string inPack (const std::string& pack) { return tag ("VECTORSUBPATH", pack + ".v2s/"); }

    void addRateVariants (const std::string& listedExtension = ".V2P")
    {
        for (const auto& [name, gain] :
             { std::pair<std::string, double> { "Hall_44", 0.5 }, { "Hall_48", 0.25 } })
        {
            folder.write ("Programs/" + name + ".v2p", packedProgram (name, name + ".v2v"));
            folder.write ("Kernels/" + name + ".v2v", vectors (gain));
        }
        addListEntry ("Hall_$RATEKHZ" + listedExtension, tag ("LOAD", "1"));
        keys["DEFAULTRATEKHZ"] = "44";
        keys["DYNAMICRATECONVERSION"] = "1";
    }
};
} // namespace

TEST_F (Loading, locationZeroPlaysInPlaceOfWhatCannotBeLoaded)
{
    folder.write ("Programs/NoVectors.v2p", packedProgram ("NoVectors", "gone.v2v"));
    const std::pair<int, std::string> cases[] = {
        { addProgram ("NoKernel", elementWith ("gone.wav")), "gone.wav" },
        { addListEntry ("NoVectors.v2p"), "gone.v2v" },
        { addProgram ("Misshapen", tag ("H1", tag ("ELEMENT", "x"))), "H1" },
        { 77, "ldpsm starts: 77" },
        { -5, "ldpsm starts: -5" }
    };
    const auto sound = addKernelProgram ("Half", { 0.5 });
    auto& p = boot();

    for (const auto& [location, logged] : cases)
    {
        SCOPED_TRACE (location);
        select (sound);
        EXPECT_NEAR (settledGain(), 0.5, 1e-12);

        const CapturedLog log (2);
        select (location);
        EXPECT_EQ (programName(), "Init");
        EXPECT_EQ (p.getbi (IntId::currentLocation), location);
        EXPECT_EQ (settledGain(), 1);
        EXPECT_EQ (p.getck (false), "NOCHUNK") << "the fallback is no state of that location";
        EXPECT_TRUE (p.getbb (BoolId::shortLoad));
        EXPECT_NE (log.folder.read ("UVirel.log").find (logged), std::string::npos);
    }
}

TEST_F (Loading, theLogTellsAMissingContainerFromADamagedOne)
{
    keys["LAZYLOADING"] = "1";
    keys["VIRELSUBPATH"] = "Setups/";
    const auto whole = packedProgram ("Cut", "cut.v2v");
    folder.write ("Programs/Cut.v2p", whole.substr (0, whole.size() - 1));
    folder.write ("Programs/NoVectors.v2p", packedProgram ("NoVectors", "rubbish.v2v"));
    folder.write ("Programs/rubbish.v2v", "rubbish");
    folder.write ("Setups/A.V2S", "rubbish");

    const std::pair<int, std::string> cases[] = {
        { addListEntry ("Gone.v2p"), "Programs/Gone.v2p is missing" },
        { addListEntry ("Cut.v2p"), "Programs/Cut.v2p is damaged" },
        { addListEntry ("NoVectors.v2p"), "Programs/rubbish.v2v is damaged" },
        { addListEntry ("Hall.v2p", inPack ("A")), "Setups/A.V2S is damaged" }
    };
    boot();
    for (const auto& [location, fault] : cases)
    {
        const CapturedLog log (1);
        select (location);
        EXPECT_EQ (log.lines(), Lines { "***ERROR***> location " + std::to_string (location)
                                        + " can't be loaded: " + folder.path (fault) });
    }
}

TEST_F (Loading, whenTheFallbackFailsTooTheSignalPassesDryUntilTheNextLoad)
{
    folder.write ("Kernels/init.wav", kernelFile ({ 0.25 }));
    folder.write ("Programs/Init.xml",
                  programText ("Init", tag ("UNIVERSALINIT", "1") + elementWith ("init.wav")));
    const auto half = addKernelProgram ("Half", { 0.5 });
    boot();
    EXPECT_NEAR (settledGain(), 0.25, 1e-12);

    folder.write ("Kernels/init.wav", "rubbish");
    select (50);
    EXPECT_EQ (settledGain(), 1);

    select (half);
    EXPECT_NEAR (settledGain(), 0.5, 1e-12);
}

TEST_F (Loading, vectorsAreFoundInTheirFolderBesideTheProgramsAndInASetupContainer)
{
    keys["VIRELSUBPATH"] = "Setups/";
    keys["LAZYLOADING"] = "1";
    folder.write ("Programs/A.v2p", packedProgram ("A", "a.v2v"));
    folder.write ("Kernels/a.v2v", vectors (0.5));
    folder.write ("Programs/B.v2p", packedProgram ("B", "b.v2v"));
    folder.write ("Programs/b.v2v", vectors (0.25));
    folder.write ("Setups/Pack.v2s", containerFile ({ { "C.v2p", packedProgram ("C", "c.v2v") },
                                                      { "c.v2v", vectors (0.125) } }));

    const std::pair<int, double> cases[] = { { addListEntry ("A.v2p"), 0.5 },
                                             { addListEntry ("B"), 0.25 },
                                             { addListEntry ("C.v2p", tag ("VECTORSUBPATH", "Pack.v2s")),
                                               0.125 } };
    boot();
    for (const auto& [location, gain] : cases)
    {
        select (location);
        EXPECT_NEAR (settledGain(), gain, 1e-12) << location;
    }
}

TEST_F (Loading, aWholeLibraryRunsFromOneContainerWhichIsNeverWritten)
{
    const auto list = listEntry (0, "Init.xml") + listEntry (1, "A.v2p", tag ("LOAD", "1"))
                      + listEntry (2, "A.v2p", tag ("VECTORSUBPATH", "Extra/"));
    const auto library = containerFile ({ { "Lists/Boot.xml", tag ("SETUP", list) },
                                          { "Programs/Init.xml", programText ("Init", kGainPad) },
                                          { "Programs/A.v2p", packedProgram ("A", "a.v2v") },
                                          { "Kernels/a.v2v", vectors (0.5) } });
    folder.write ("Library.v2s", library);
    folder.write ("Extra/a.v2v", vectors (0.25));
    folder.write ("Extra/A.v2p", packedProgram ("A", "a.v2v"));
    keys["DATAPATH"] = "Library.v2s";
    keys["VECTORSUBPATHPRIORITARY"] = "1";
    arguments.container = CoreFsys::constructBare (arguments.pool);

    EXPECT_TRUE (boot().getbb (BoolId::dataInContainer));
    EXPECT_NEAR (settledGain(), 0.5, 1e-12);
    runBatch ("SAVEPROGRAM");
    runBatch ("VERSIONING", { { "VERSIONINGNAME", "A_01" } });
    EXPECT_EQ (processor->getbi (IntId::currentLocation), 1);
    EXPECT_EQ (folder.read ("Library.v2s"), library);
    EXPECT_FALSE (folder.holds ("Programs/A.v2p"));

    select (2);
    EXPECT_NEAR (settledGain(), 0.25, 1e-12) << "the entry's own folder comes first";
}

TEST_F (Loading, aProgramOfAnotherDataFolderTakesItsKernelsFromThere)
{
    keys["ALTERNATIVEDATAPATH"] = folder.path ("More/");
    folder.write ("More/Programs/Far.xml", programText ("Far", elementWith ("k.wav")));
    folder.write ("More/Kernels/k.wav", kernelFile ({ 0.25 }));
    folder.write ("Kernels/k.wav", kernelFile ({ 0.5 }));
    addListEntry ("Far.xml", tag ("LOAD", "1"));
    boot();
    EXPECT_NEAR (settledGain(), 0.25, 1e-12);
}

TEST_F (Loading, patchesOfTheConfigurationAndOfTheListEntryApply)
{
    const auto content = tag ("CONTENT", tag ("PROGRAM", tag ("DESCRIPTION", "patched")));
    keys["PATCH"] = tag ("PATCHLIST", tag ("PATCH", tag ("KEY", "Open") + content));
    folder.write ("Programs/Open.xml", programText ("$REPLACE1", kGainPad));
    addListEntry ("Open.xml", tag ("LOAD", "1") + tag ("PATCH", tag ("REPLACE1", "Filled")));
    boot();
    EXPECT_EQ (programName(), "Filled");
    EXPECT_EQ (text (TextId::programDescription), "patched");
}

TEST_F (Loading, aNewRateBringsItsVariantAndKeepsTheParameters)
{
    addRateVariants();
    const std::pair<const char*, std::function<void (CorePrct&)>> ways[] = {
        { "1", [] (CorePrct& p) { p.setbi (IntId::updateSampleRate, 48000); } },
        { "3",
          [this] (CorePrct& p)
          {
              p.setbi (IntId::hostSampleRate, 48000);
              ASSERT_TRUE (p.getbb (BoolId::takeRateConversionRequest));
              p.setbi (IntId::hostSampleRate, 96000); // ignored until the reload
              runBatch ("DYNAMICRELOAD");
          } },
        { "2",
          [] (CorePrct& p)
          {
              p.setbi (IntId::hostSampleRate, 48000);
              ASSERT_TRUE (p.getbb (BoolId::takeRateConversionRequest));
              p.getbb (BoolId::refreshLastChunk);
              p.setck ("<SETUP></SETUP>");
          } },
    };

    for (const auto& [type, changeRate] : ways)
    {
        SCOPED_TRACE (type);
        keys["DYNAMICRATECONVERSIONTYPE"] = type;
        auto& p = boot();
        EXPECT_EQ (programName(), "Hall_44");
        p.setbd (DoubleId::parameterBase, 0.25, element (ProgramComponents::kGainOut));

        changeRate (p);
        EXPECT_EQ (programName(), "Hall_48");
        EXPECT_EQ (p.getbi (IntId::sampleRate), 48000);
        EXPECT_FALSE (p.getbb (BoolId::takeRateConversionRequest));
        EXPECT_NEAR (settledGain(), 0.25 * 0.5, 1e-6);

        p.getck (false); // the library now has the edit
        select (1);
        EXPECT_NEAR (settledGain(), 0.25 * 0.5, 1e-6);
    }
}

TEST_F (Loading, newRatesBringASavedProgramBackAsItWasSaved)
{
    addRateVariants();
    keys["DYNAMICRATECONVERSIONTYPE"] = "1";
    auto& p = boot();
    p.setbs (TextId::programDescription, "edited");
    runBatch ("SAVEPROGRAM");

    p.setbi (IntId::updateSampleRate, 48000);
    EXPECT_EQ (text (TextId::programDescription), "");
    p.setbi (IntId::updateSampleRate, 44100);
    EXPECT_EQ (text (TextId::programDescription), "edited");
}

TEST_F (Loading, aNewRateWithoutAVariantKeepsTheEdits)
{
    for (const auto* listedExtension : { ".V2P", "" })
    {
        SCOPED_TRACE (listedExtension);
        addRateVariants (listedExtension);
        keys["DYNAMICRATECONVERSIONTYPE"] = keys["LAZYLOADING"] = "1";
        auto& p = boot();
        p.setbs (TextId::programDescription, "edited");

        p.setbi (IntId::updateSampleRate, 96000);
        EXPECT_EQ (p.getbl (LongId::secondVectorRate), 96000);
        EXPECT_EQ (text (TextId::programDescription), "edited");
    }
}

TEST_F (Loading, aNewRateKeepsTheEditsOfAProgramThatAListHasNamed)
{
    addRateVariants();
    const auto patch = tag ("PATCH", tag ("REPLACE9", "x"));
    const auto list = tag ("SETUP", listEntry (1, "Hall_$RATEKHZ.V2P", patch));
    const std::pair<const char*, std::function<void (CorePrct&, int)>> ways[] = {
        { "1", [] (CorePrct& p, int rate) { p.setbi (IntId::updateSampleRate, rate); } },
        { "2",
          [] (CorePrct& p, int rate)
          {
              p.setbi (IntId::hostSampleRate, rate);
              ASSERT_TRUE (p.getbb (BoolId::takeRateConversionRequest));
              p.getbb (BoolId::refreshLastChunk);
              p.setck ("<SETUP></SETUP>");
          } },
        { "3",
          [this] (CorePrct& p, int rate)
          {
              p.setbi (IntId::hostSampleRate, rate);
              ASSERT_TRUE (p.getbb (BoolId::takeRateConversionRequest));
              runBatch ("DYNAMICRELOAD");
          } },
    };
    for (const auto& [type, changeRate] : ways)
    {
        SCOPED_TRACE (type);
        keys["DYNAMICRATECONVERSIONTYPE"] = type;
        auto& p = boot();
        p.setbs (TextId::setupText, list);
        p.setbs (TextId::programDescription, "edited");
        changeRate (p, 96000);
        EXPECT_EQ (p.getbl (LongId::secondVectorRate), 96000);
        EXPECT_EQ (text (TextId::programDescription), "edited");

        // What the list has given the location outlasts the variants.
        const auto patchInForce = parts().libraries.programs->locationSourceText (1);
        EXPECT_NE (patchInForce, "0");
        for (const auto& [rate, name] : { std::pair { 48000, "Hall_48" }, { 44100, "Hall_44" } })
        {
            changeRate (p, rate);
            EXPECT_EQ (programName(), name);
            EXPECT_EQ (parts().libraries.programs->locationSourceText (1), patchInForce);
        }
    }
}

TEST_F (Loading, aNewRateKeepsAProgramThatHasTakenTheListedOnesPlace)
{
    addRateVariants();
    keys["DYNAMICRATECONVERSIONTYPE"] = "1";
    addProgram ("Cold", kGainPad);
    const std::tuple<std::string, std::string, std::function<void()>> ways[] = {
        { "Hall_44", "Mine.v2p", [this] { processor->setbs (TextId::programFileName, "Mine"); } },
        { "Cold", "Cold.xml",
          [this]
          {
              runBatch ("OVERWRITEMEMORYLOC", { { "OLDPROGRAM", "2" }, { "NEWPROGRAM", "1" } });
              select (1);
          } },
    };
    for (const auto& [name, file, bringAbout] : ways)
    {
        boot();
        bringAbout();
        processor->setbi (IntId::updateSampleRate, 48000);
        EXPECT_EQ (programName(), name);
        EXPECT_EQ (text (TextId::locationFileName, element (1)), file);
    }
}

TEST_F (Loading, aRecalledProgramIsNotReplacedByItsRateFile)
{
    addRateVariants();
    keys["DISABLEFORCERATE"] = "1";
    const auto chunk = boot().getck (false);

    arguments.sampleRate = 48000;
    boot().setck (chunk);
    EXPECT_EQ (programName(), "Hall_44");
    select (1);
    EXPECT_EQ (programName(), "Hall_48");
}

TEST_F (Loading, aRecalledProgramKeepsItsEditsWhenItsOwnRateComesAfterIt)
{
    addRateVariants();
    keys["DISABLEFORCERATE"] = keys["DYNAMICRATECONVERSIONTYPE"] = "1";
    arguments.sampleRate = 48000;
    boot().setbs (TextId::programDescription, "edited");
    const auto chunk = processor->getck (false);

    arguments.sampleRate = 44100;
    boot().setck (chunk);
    processor->setbi (IntId::updateSampleRate, 48000);
    EXPECT_EQ (programName(), "Hall_48");
    EXPECT_EQ (text (TextId::programDescription), "edited");
}

TEST_F (Loading, aProgramOfAPackGetsNoLocationForAFileThatIsNeverWritten)
{
    addTwoPacks();
    const auto hall = addListEntry ("Hall.v2p", inPack ("A") + tag ("LOAD", "1"));
    auto& p = boot();

    const CapturedLog log (1);
    runBatch ("VERSIONING", { { "VERSIONINGNAME", "Hall_01" } });
    EXPECT_EQ (p.getbi (IntId::currentLocation), hall);
    EXPECT_EQ (text (TextId::locationName, element (hall + 1)), "0");
    EXPECT_EQ (log.lines().size(), 1u);
}

TEST_F (Loading, duplicatesAreSkippedOnlyWhenAskedFor)
{
    const auto warm = addProgram ("Warm", kGainPad, true);
    for (const bool skip : { false, true })
    {
        keys["SKIPDUPLICATES"] = std::to_string (skip);
        auto& p = boot();
        p.setbd (DoubleId::gainPadIn, 0.5);
        p.setbh (ShortId::requestSlot, 7);
        select (warm);
        EXPECT_EQ (p.getbd (DoubleId::gainPadIn), skip ? 0.5 : 1);
        EXPECT_EQ (p.getbh (ShortId::requestSlot), 7);
        EXPECT_EQ (p.getbh (ShortId::requestSlot), 0);
    }
}

TEST_F (Loading, equallyNamedProgramsOfTwoPacksAreTwo)
{
    addTwoPacks();
    const auto first = addListEntry ("Hall.v2p", inPack ("A")),
               second = addListEntry ("Hall.v2p", inPack ("B"));
    const auto listing = tag ("SETUP", listEntry (first, "Hall.v2p", inPack ("B")));
    for (const auto* on : { "0", "1" })
    {
        SCOPED_TRACE (on);
        keys["SKIPDUPLICATES"] = keys["LAZYLOADING"] = on;
        boot();
        for (const auto& [location, gain] : { std::pair { first, 0.5 }, { second, 0.25 } })
        {
            select (location);
            EXPECT_NEAR (settledGain(), gain, 1e-12);
        }

        for (const bool lazy : { false, true })
        {
            processor->setbi (IntId::chunkMode, 4); // a lazy one names its file
            const auto project = processor->getck (lazy);
            boot().setck (project);
            EXPECT_EQ (processor->getbi (IntId::currentLocation), second);
            EXPECT_NEAR (settledGain(), 0.25, 1e-12);
        }

        select (first);
        processor->setbs (TextId::setupText, listing);
        EXPECT_NEAR (settledGain(), 0.25, 1e-12);

        // A project that has one of them at a location of its own leaves the others alone.
        boot().setbs (TextId::setupText, tag ("SETUP", listEntry (7, "Hall.v2p", inPack ("B"))));
        select (7);
        processor->setbs (TextId::programDescription, "edited");
        const auto project = processor->getck (false);
        boot().setck (project);
        EXPECT_EQ (text (TextId::programDescription), "edited");
        select (first);
        EXPECT_EQ (text (TextId::programDescription), "");
    }
}

TEST_F (Loading, oneFileWithTwoPatchesIsTwoPrograms)
{
    keys["SKIPDUPLICATES"] = "1";
    folder.write ("Programs/Cab.xml", programText ("Cab", elementWith ("$REPLACE1")));
    const auto withKernel = [&] (const std::string& name, double gain)
    {
        folder.write ("Kernels/" + name, kernelFile ({ gain }));
        return tag ("PATCH", tag ("REPLACE1", name));
    };
    const auto half = withKernel ("half.wav", 0.5), quarter = withKernel ("quarter.wav", 0.25);
    const int locations[] = { addListEntry ("Cab.xml", half), addListEntry ("Cab.xml", quarter) };
    boot();
    select (locations[0]);
    EXPECT_NEAR (settledGain(), 0.5, 1e-12);
    select (locations[1]);
    EXPECT_NEAR (settledGain(), 0.25, 1e-12);
    processor->setbs (TextId::setupText, tag ("SETUP", listEntry (locations[1], "Cab.xml", half)));
    EXPECT_NEAR (settledGain(), 0.5, 1e-12);
}

TEST_F (Loading, neitherARecalledProgramNorARateVariantIsADuplicate)
{
    keys["SKIPDUPLICATES"] = keys["DYNAMICRATECONVERSION"] = keys["DYNAMICRATECONVERSIONTYPE"] = "1";
    addKernelProgram ("Warm", { 1 }, true);
    auto& p = boot();

    p.setbd (DoubleId::gainPadIn, 0.5);
    const auto chunk = p.getck (false);
    p.setbd (DoubleId::gainPadIn, 1);
    p.setck (chunk);
    EXPECT_NEAR (p.getbd (DoubleId::gainPadIn), 0.5, 1e-5);

    p.setbi (IntId::updateSampleRate, 48000);
    EXPECT_EQ (p.getbl (LongId::secondVectorRate), 48000);
}

TEST_F (Loading, aPackedProgramAtLocationZeroIsAFallbackLikeAnyOther)
{
    folder.write ("Programs/Zero.v2p", packedProgram ("Zero", "zero.v2v"));
    folder.write ("Programs/zero.v2v", vectors (0.25));
    listEntries = { listEntry (0, "Zero.v2p") };
    const auto half = addKernelProgram ("Half", { 0.5 });
    boot();

    for (const auto& [location, gain] : { std::pair { half, 0.5 }, { 77, 0.25 }, { half, 0.5 }, { 0, 0.25 } })
    {
        select (location);
        EXPECT_NEAR (settledGain(), gain, 1e-12) << location;
    }
}

TEST_F (Loading, aProgramWithSoftwareBypassStaysInStandby)
{
    const auto bypassed = addKernelProgram ("Bypassed", { 0.5 }, false, tag ("SOFTWAREBYPASS", "1"));
    auto& p = boot();
    select (bypassed);
    p.setbb (BoolId::standby, false);
    EXPECT_TRUE (p.getbb (BoolId::bypass));
    EXPECT_EQ (settledGain(), 1);

    p.setbb (BoolId::bypass, false);
    EXPECT_NEAR (settledGain(), 0.5, 1e-12);
}

TEST_F (Loading, aHostedSetupIsLeftToTheCoreButKeepsItsNameAndState)
{
    auto& p = boot();
    p.setck (tag ("SETUP", tag ("VIRELPLUGIN", tag ("NAME", "Desk") + tag ("SEQUENCE", "4")
                                                   + tag ("VIRELFILE", "desk.xml"))));
    EXPECT_TRUE (p.getbb (BoolId::pluginProgram));
    EXPECT_EQ (programName(), "Desk");
    EXPECT_GT (p.getck (false).find ("desk.xml"), 0);

    for (const bool changed : { true, false })
    {
        p.setbb (BoolId::hostedSetupChanged, false);
        select (0);
        EXPECT_FALSE (p.getbb (BoolId::pluginProgram));
        EXPECT_EQ (p.getbb (BoolId::hostedSetupChanged), changed);
    }
}

TEST_F (Loading, aThousandLoadsLeaveThePoolAsItWas)
{
    folder.write ("Programs/A.v2p", packedProgram ("A", "a.v2v"));
    folder.write ("Kernels/a.v2v", vectors (0.5));
    addListEntry ("A.v2p");
    addKernelProgram ("Smooth", std::vector (300, 0.01), false, tag ("SMOOTH", "1"));
    addProgram ("NoKernel", elementWith ("gone.wav"));
    auto& p = boot();

    std::int32_t afterFirstRound = 0;
    for (int load = 0; load < 1000; ++load)
    {
        select (load % 4);
        if (load == 3)
            afterFirstRound = p.getbi (IntId::poolBytes);
    }
    EXPECT_EQ (p.getbi (IntId::poolBytes), afterFirstRound);
}
} // namespace vorlan
