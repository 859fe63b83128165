// The console host as its user meets it, with the real module inside.
#include "tests/tools/host/host_runs.h"

namespace test
{
namespace
{
class Host : public testing::Test
{
protected:
    Host() { writeSound (file ("in.wav"), input); }

    juce::File file (const std::string& name) const { return fileAt (folder.path (name)); }

    // Names of sounds and states are files in the test's folder.
    Outcome run (const juce::String& options) const
    {
        juce::StringArray command { fileAt (HOST_PROGRAM).getFullPathName(), module.getFullPathName() };
        for (const auto& word : juce::StringArray::fromTokens (options, false))
            command.add (word.endsWith (".wav") || word.endsWith (".state")
                             ? file (word.toStdString()).getFullPathName()
                             : word);
        return runProgram (command);
    }

    Sound master (const juce::String& options) const
    {
        const auto outcome = run ("--in in.wav --out out.wav " + options);
        EXPECT_EQ (outcome.exitCode, 0) << outcome.output;
        return readSound (file ("out.wav"));
    }

    TemporaryFolder folder;
    juce::File module = inRepository (PRODUCT_FOLDER "/ORVANTHELIUM.vst3");
    const Sound input = noise (6000);
};

TEST_F (Host, listsTheParametersWithTheBypassLast)
{
    const auto lines = juce::StringArray::fromLines (run ("--list --set Gain_Out=-1.5").output.trimEnd());
    const auto valueOf = [&] (const juce::String& id)
    {
        for (const auto& line : lines)
            if (line.startsWith (id + " "))
                return line.fromFirstOccurrenceOf ("\"", false, false)
                    .upToFirstOccurrenceOf ("\"", false, false);
        return juce::String ("missing");
    };

    ASSERT_EQ (lines.size(), 93);
    EXPECT_TRUE (lines[92].startsWith ("Bypass "));
    EXPECT_EQ (valueOf ("Gain_In"), "0.0");
    EXPECT_EQ (valueOf ("CorrelationTarget_Low"), "50.0");
    EXPECT_EQ (valueOf ("Balance_Low"), "0.0 dB ");
    EXPECT_EQ (valueOf ("Bands"), "3.0");
    EXPECT_EQ (valueOf ("Gain_Out"), "-1.5");
}

TEST_F (Host, neutralSettingsGiveTheFileBackFromItsFirstSampleToItsLast)
{
    for (const auto* options : { "--set Bands=1", "--set Bands=2 --set LinearPhase=on --block 1",
                                 "--set Bands=4 --set LinearPhase=on --block 4096 --double",
                                 "--set Bands=1 --set PreAmp_On=1 --set Power_On=0 --block 100",
                                 "--set Gain_In=6 --set LinearPhase=on --set Bypass=on --double" })
        EXPECT_LT (largestDifference (master (options), input), 1e-5f) << options;
}

TEST_F (Host, settingsActFromTheFirstSample)
{
    auto expected = input;
    expected.applyGain (juce::Decibels::decibelsToGain (-6.0f));
    EXPECT_LT (largestDifference (master ("--set Bands=1 --set Gain_Out=-6"), expected), 1e-5f);
}

TEST_F (Host, aSavedStateSoundsLikeTheSettingsThatMadeIt)
{
    const auto bySettings =
        master ("--set Bands=4 --set WidthHigh=180 --set LinearPhase=on --save-state a.state");
    EXPECT_GT (largestDifference (bySettings, input), 0.01f);
    EXPECT_EQ (largestDifference (master ("--load-state a.state"), bySettings), 0);
}

TEST_F (Host, mayWriteOverItsInput)
{
    const auto expected = master ("--set Gain_In=3");
    ASSERT_EQ (run ("--in in.wav --out in.wav --set Gain_In=3").exitCode, 0);
    EXPECT_EQ (largestDifference (readSound (file ("in.wav")), expected), 0);
}

TEST_F (Host, theProductFolderWorksWhereverItIsPut)
{
    const auto moved = file ("J\xc3\xb6rg's plug-ins.d");
    ASSERT_TRUE (module.getParentDirectory().copyDirectoryTo (moved));
    module = moved.getChildFile (module.getFileName());
    EXPECT_LT (largestDifference (master ("--set Bands=1"), input), 1e-5f);

    // The moved module reads the configuration beside itself, not that of the original.
    ASSERT_TRUE (moved.getChildFile ("ORVANTHELIUM.XML").deleteFile());
    EXPECT_EQ (master ("--set Bands=1").getMagnitude (0, input.getNumSamples()), 0);
}

#if JUCE_WINDOWS
TEST_F (Host, theModuleFindsItsFilesAsASingleFileToo)
{
    const auto product = file ("single");
    const auto binary = module.getChildFile ("Contents/x86_64-win").getChildFile (module.getFileName());
    ASSERT_TRUE (module.getParentDirectory().copyDirectoryTo (product));
    module = product.getChildFile (module.getFileName());
    ASSERT_TRUE (module.deleteRecursively() && binary.copyFileTo (module));

    EXPECT_LT (largestDifference (master ("--set Bands=1"), input), 1e-5f);
}
#endif

TEST_F (Host, aMistakeGetsOneClearLineAndExitCode1)
{
    folder.write ("text.wav", "no sound in here");
    folder.write ("cut.wav", folder.read ("in.wav").substr (0, 1000));
    folder.write ("foreign.state", "something else");

    struct Case
    {
        const char *options, *line;
    };
    for (const auto& c : { Case { "--in none.wav --out out.wav", "none.wav: no such file" },
                           { "--in text.wav --out out.wav", "text.wav: not a WAV file" },
                           { "--in cut.wav --out out.wav", "cut.wav: the file is shorter" },
                           { "--in in.wav --out in.wav/out.wav", "out.wav: cannot write" },
                           { "--load-state none.state", "none.state: cannot read" },
                           { "--load-state foreign.state", "foreign.state: not a state" },
                           { "--save-state in.wav/a.state", "a.state: cannot write" },
                           { "--set Gain=1", "unknown parameter \"Gain\"" },
                           { "--set Gain_In=12.5", "Gain_In takes -12.0 to 12.0" },
                           { "--set Gain_In=loud", "Gain_In takes" },
                           { "--set Gain_In=nan", "Gain_In takes" },
                           { "--set Bands=0", "Bands takes 1.0, 2.0, 3.0, 4.0" },
                           { "--set LinearPhase=2", "LinearPhase takes Off, On" },
                           { "--block 0", "--block takes" },
                           { "--in", "--in needs a value" },
                           { "--loud", "unknown option" } })
    {
        const auto outcome = run (c.options);
        EXPECT_EQ (outcome.exitCode, 1) << c.options;
        EXPECT_TRUE (outcome.output.contains (c.line)) << outcome.output;
        EXPECT_FALSE (outcome.output.trimEnd().containsChar ('\n')) << outcome.output;
    }
    EXPECT_FALSE (folder.holds ("out.wav"));

    module = file ("text.wav");
    EXPECT_TRUE (run ("--list").output.contains ("not a VST3 module"));
}
} // namespace
} // namespace test
