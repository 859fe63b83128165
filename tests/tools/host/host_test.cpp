// The console host as its user meets it, with the real module inside.
#include "engine/convolution/audio_files/wave_image.h"
#include "tests/support/child_process.h"
#include "tests/tools/host/host_runs.h"

#include <filesystem>

#ifndef _WIN32
#include "tests/support/full_disk.h"
#endif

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
    Outcome run (const juce::String& options, juce::StringArray command = {}) const
    {
        command.addArray ({ fileAt (HOST_PROGRAM).getFullPathName(), module.getFullPathName() });
        for (const auto& word : juce::StringArray::fromTokens (options, false))
            command.add (word.endsWith (".wav") || word.endsWith (".state")
                             ? juce::String::fromUTF8 (folder.path (word.toStdString()).c_str())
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

TEST_F (Host, refusesToWriteAFileThatItUsesOtherwise)
{
    const auto mix = folder.read ("in.wav");
    folder.makeFolder ("folder");
    std::filesystem::create_hard_link (folder.path ("in.wav"), folder.path ("linked.wav"));

    struct Case
    {
        const char *options, *line;
    };
    for (const auto& c :
         { Case { "--out in.wav", "in.wav: the output would replace the input" },
           { "--out linked.wav", "linked.wav: the output would replace the input" },
           { "--out folder/../in.wav", "in.wav: the output would replace the input" },
           { "--out out.wav --save-state in.wav", "in.wav: the saved state would replace the input" },
           { "--out out.wav --save-state folder/../out.wav", "the saved state would replace the output" },
           { "--picture in.wav", "in.wav: the picture would replace the input" },
           { "--out out.wav --demo out.wav", "out.wav: the output would replace the demo signal" } })
    {
        const auto outcome = run (juce::String ("--in in.wav ") + c.options);
        EXPECT_EQ (outcome.exitCode, 1) << c.options;
        EXPECT_TRUE (outcome.output.contains (c.line)) << outcome.output;
        EXPECT_FALSE (folder.holds ("out.wav")) << c.options;
        EXPECT_TRUE (folder.read ("in.wav") == mix) << c.options;
    }
}

TEST_F (Host, playsItsOwnDemoAndChangesAStateInItsPlace)
{
    ASSERT_EQ (run ("--set Gain_In=3 --save-state a.state").exitCode, 0);
    ASSERT_EQ (run ("--load-state a.state --set Gain_Out=-3 --save-state a.state").exitCode, 0);
    const auto outcome = run ("--load-state a.state --demo demo.wav --in demo.wav --out out.wav --list");
    EXPECT_EQ (outcome.exitCode, 0) << outcome.output;
    EXPECT_TRUE (outcome.output.contains ("\"3.0\"") && outcome.output.contains ("\"-3.0\""))
        << outcome.output;
}

TEST_F (Host, playsSamplesOf64Bits)
{
    const auto expected = master ("--set Gain_In=3");

    std::vector<double> left (input.getReadPointer (0), input.getReadPointer (0) + input.getNumSamples());
    std::vector<double> right (input.getReadPointer (1), input.getReadPointer (1) + input.getNumSamples());
    vorlan::WaveImage image (vorlan::CoreRef<vorlan::CorePool>::make(), 2, 48000, input.getNumSamples(),
                             true);
    image.writeFrames (input.getNumSamples(), left.data(), right.data());
    auto wave = std::string (image.header()).append (image.data());
    folder.write ("in.wav", wave);
    EXPECT_EQ (largestDifference (master ("--set Gain_In=3"), expected), 0);

    // The same as WAVE_FORMAT_EXTENSIBLE.
    using namespace std::string_literals;
    wave.replace (16, 6, "\x28\0\0\0\xfe\xff"s);
    wave.insert (36, "\x16\0\x40\0\x03\0\0\0\x03\0\0\0\0\0\x10\0\x80\0\0\xaa\0\x38\x9b\x71"s);
    folder.write ("in.wav", wave);
    EXPECT_EQ (largestDifference (master ("--set Gain_In=3"), expected), 0);
}

#ifndef _WIN32
TEST_F (Host, replacesTheFileBehindALink)
{
    folder.makeFolder ("real/sub");
    std::filesystem::create_symlink ("real/sub", folder.path ("sub"));
    std::filesystem::create_symlink ("../a.state", folder.path ("sub/link.state"));
    for (const auto* options :
         { "--save-state sub/link.state", "--in in.wav --out sub/link.state", "--save-state sub/../a.state" })
    {
        folder.write ("real/a.state", "old");
        folder.write ("a.state", "another");
        ASSERT_EQ (run (options).exitCode, 0) << options;
        EXPECT_TRUE (std::filesystem::is_symlink (folder.path ("sub/link.state"))) << options;
        EXPECT_NE (folder.read ("real/a.state"), "old") << options;
        EXPECT_EQ (folder.read ("a.state"), "another") << options;
    }
}

TEST_F (Host, aFullDiskIsAnErrorAndLeavesTheOldFiles)
{
    struct Case
    {
        rlim_t room;
        const char *options, *line;
    };
    for (const auto& c : { Case { 100, "--save-state a.state", "a.state: cannot write the state" },
                           { 1000, "--in in.wav --out a.state", "a.state: cannot write the file" },
                           // The last of the master's 48104 bytes are still in a buffer when the render ends.
                           { 48000, "--in in.wav --out a.state", "a.state: cannot write the file" },
                           // The display needs some room too.
                           { 100'000, "--picture a.state", "a.state: cannot write the picture" } })
    {
        folder.write ("a.state", "old");
        const bool isPicture = juce::String (c.options).startsWith ("--picture");
        const auto outcome = [&]
        {
            const FullDisk disk (c.room); // the programs that it starts have the same limit
            return run (c.options, isPicture ? juce::StringArray (REPOSITORY_FOLDER "scripts/with-display")
                                             : juce::StringArray());
        }();
        EXPECT_EQ (outcome.exitCode, 1) << c.options;
        EXPECT_TRUE (outcome.output.contains (c.line)) << outcome.output;
        EXPECT_EQ (folder.read ("a.state"), "old") << c.options;
        EXPECT_EQ (fileAt (folder.path()).getNumberOfChildFiles (juce::File::findFiles), 2) << c.options;
    }
}

TEST_F (Host, anInterruptedRenderLeavesNothingBehind)
{
    writeSound (file ("in.wav"), noise (100 * 48000));
    folder.write ("out.wav", "old");
    const auto countFiles = [this]
    { return fileAt (folder.path()).getNumberOfChildFiles (juce::File::findFiles); };

    for (const int signal : { SIGINT, SIGTERM, SIGHUP, SIGPIPE })
    {
        ChildProcess program ({ HOST_PROGRAM, module.getFullPathName().toStdString(), "--in",
                                folder.path ("in.wav"), "--out", folder.path ("out.wav"), "--block", "16" });
        for (int tries = 0; tries < 1000 && countFiles() < 3; ++tries)
            juce::Thread::sleep (10);
        ASSERT_EQ (countFiles(), 3) << "the render has no draft";

        program.sendSignal (signal);
        EXPECT_EQ (program.wait(), -1) << "not ended by the signal";
        EXPECT_EQ (countFiles(), 2) << signal;
        EXPECT_EQ (folder.read ("out.wav"), "old");
    }

    // Nobody reads what it prints, also before the first sample.
    writeSound (file ("in.wav"), noise (100));
    run ("--in in.wav --out out.wav --block 16", { "sh", "-c", "\"$@\" | true", "sh" });
    EXPECT_EQ (countFiles(), 2);
    EXPECT_EQ (folder.read ("out.wav"), "old");
}
#endif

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

    auto manyChannels = folder.read ("in.wav"), halfFloats = manyChannels;
    const auto format = manyChannels.find ("fmt ");
    manyChannels[format + 10] = manyChannels[format + 11] = '\xff';
    halfFloats[format + 22] = 16;
    folder.write ("many.wav", manyChannels);
    folder.write ("half.wav", halfFloats);
    writeSound (file ("empty.wav"), noise (0));
    folder.write ("foreign.state", "something else");

    struct Case
    {
        const char *options, *line;
    };
    for (const auto& c : { Case { "--in none.wav --out out.wav", "none.wav: no such file" },
                           { "--in text.wav --out out.wav", "text.wav: not a WAV file" },
                           { "--in cut.wav --out out.wav", "cut.wav: the file is shorter" },
                           { "--in many.wav --out out.wav", "many.wav: 65535 channels" },
                           { "--in half.wav --out out.wav", "half.wav: unsupported bit depth 16" },
                           { "--in empty.wav --out out.wav", "empty.wav: it holds no sound" },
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
