// The engine's console program, from its words to its files and its exit code.
#include "engine/convolution/audio_files/wave_image.h"
#include "engine/convolution/audio_files/wave_reader.h"
#include "tests/engine/instance/shipped/shipped_content.h"
#include "tools/engine/command_line.h"

#include <gtest/gtest.h>

#include <iomanip>
#include <iterator>
#include <sstream>

#ifndef _WIN32
#include "tests/support/full_disk.h"
#endif

namespace test
{
namespace
{
using namespace vorlan;

struct CommandLine : testing::Test
{
    CommandLine() { write ("ïn.wav", 2, 48000, { 0.5, 0.0, 0.0 }, { 0.0, 0.0, -0.5 }); }

    std::string write (std::string_view name, int channels, int rate, const std::vector<double>& left,
                       const std::vector<double>& right) const
    {
        const auto frames = int (left.size());
        WaveImage image (pool, channels, rate, frames);
        image.writeFrames (frames, left.data(), right.data());
        return folder.write (name, std::string (image.header()).append (image.data()));
    }

    // Its program 3 is a kernel alone.
    std::string copyPanelFixture() const
    {
        std::filesystem::copy (REPOSITORY_FOLDER "tests/engine/panel/pages/fixture", folder.path ("panel"),
                               std::filesystem::copy_options::recursive);
        return folder.path ("panel");
    }

    int run (std::vector<std::string> words)
    {
        out.str ({}), errors.str ({});
        return console::runCommandLine (words, out, errors);
    }

    const CoreRef<CorePool> pool = CoreRef<CorePool>::make();
    TemporaryFolder folder;
    const std::string input = folder.path ("ïn.wav"), output = folder.path ("out.wav");
    std::ostringstream out, errors;
};

TEST_F (CommandLine, saturatesAFileWithoutMovingIt)
{
    const std::string withoutSeparator = REPOSITORY_FOLDER "content";
    ASSERT_EQ (run ({ withoutSeparator, "--load", "Pre X1", "--load", "Pre X1", "--process", input, output }),
               0)
        << errors.str();
    EXPECT_TRUE (out.str().starts_with ("program Pre Off\nlatency 64\nprogram Pre X1\n")) << out.str();

    WaveReader written (CoreRef<CoreFsys>::make (pool), pool);
    written.open (output);
    ASSERT_EQ (std::tuple (written.frames(), written.channels(), written.rate()), std::tuple (3, 2, 48000));

    std::array<double, 6> samples;
    written.readBlock (3, &samples[0], &samples[3]);
    for (int i = 0; i < 6; ++i)
        EXPECT_NEAR (samples[i], i == 0 ? 0.485003 : i == 5 ? -0.485003 : 0, 1e-6) << i;
}

TEST_F (CommandLine, playsAFileAtItsOwnRate)
{
    std::vector<double> echo (1000), impulse (2000), played (2000);
    echo[441] = impulse[0] = 1;
    const auto fixture = copyPanelFixture();
    write ("panel/Kernels/Decay.wav", 2, 44100, echo, echo);

    for (const int rate : { 44100, 88200 })
    {
        const auto file = write ("impulse.wav", 1, rate, impulse, impulse);
        ASSERT_EQ (run ({ fixture, "--request", "3", "--process", file, output }), 0) << errors.str();

        WaveReader written (CoreRef<CoreFsys>::make (pool), pool);
        written.open (output);
        EXPECT_EQ (std::pair (written.rate(), written.channels()), std::pair (rate, 1));
        written.readBlock (2000, played.data(), played.data());
        // The echo comes after 10 ms. The fixture's engine is late by a block.
        EXPECT_EQ (std::ranges::max_element (played) - played.begin(), 1024 + rate / 100);
    }
}

TEST_F (CommandLine, replacesNoFileThatItHasPlayedOrWritten)
{
    const auto sound = folder.read ("ïn.wav"), second = folder.path ("second.wav");
    const auto link = folder.path ("link.wav");
    std::filesystem::create_hard_link (std::u8string (input.begin(), input.end()), link);

    for (const auto& files : { std::vector { input, input },
                               { input, link },
                               { input, output, output, input },
                               { input, output, link, output } })
    {
        std::vector<std::string> words { kShippedFolder };
        for (std::size_t i = 0; i < files.size(); i += 2)
            words.insert (words.end(), { "--process", files[i], files[i + 1] });

        EXPECT_EQ (run (words), 1);
        EXPECT_NE (errors.str().find ("would replace " + files.back()), std::string::npos) << errors.str();
        EXPECT_FALSE (folder.holds ("out.wav"));
        EXPECT_TRUE (folder.read ("ïn.wav") == sound);
    }

    EXPECT_EQ (run ({ kShippedFolder, "--process", input, output, "--process", output, second }), 0)
        << errors.str();
}

#ifndef _WIN32
TEST_F (CommandLine, aNameInOtherLettersIsAnotherFile)
{
    folder.write ("Out.wav", "old");
    ASSERT_EQ (run ({ kShippedFolder, "--process", input, output }), 0) << errors.str();
    EXPECT_EQ (folder.read ("Out.wav"), "old");
    EXPECT_TRUE (folder.holds ("out.wav"));
}

TEST_F (CommandLine, aBackslashInAnOutputsNameSeparatesNothing)
{
    const auto sound = folder.read ("ïn.wav");
    folder.makeFolder ("a");
    for (int time = 0; time < 2; ++time)
    {
        ASSERT_EQ (run ({ kShippedFolder, "--process", input, folder.path ("a\\..\\ïn.wav") }), 0)
            << errors.str();
        EXPECT_TRUE (folder.read ("ïn.wav") == sound);
    }
}
#endif

TEST_F (CommandLine, showsAndWorksThePanel)
{
    const auto printed = [&] (const std::string& steps)
    {
        std::vector<std::string> words { REPOSITORY_FOLDER "tests/engine/panel/pages/fixture" };
        std::istringstream stream (steps);
        for (std::string word; stream >> std::quoted (word);)
            words.push_back (word);

        EXPECT_EQ (run (words), 0) << errors.str();
        return out.str().substr (std::string_view ("program Studio\nlatency 0\n").size());
    };

    for (const auto& [steps, expected] :
         { std::pair { "--press 12 2 --keys 47\\b\\b3\\r --get s 56 --get i 67", "Hall\n3\n" },
           { "--drag 5 9 0 -10 --get d 156 0 --get b 258", "0.62\n0\n" },
           { "--set d 156 0.125 1 --set s 64 Text --set b 258 1 --set h 32 -2 --set l 158 7000 0 -1 --cycles "
             "1 "
             "--get d 200 1 --get s 64 --get b 258 --get h 32 --get l 158 0",
             "6.25\nText\n1\n-2\n7000\n" },
           { "--choose 1 Unknown --choose 1 \"List B\" --menu 1",
             "false\ntrue\n0 0 LST\n1 -1 List A\n2 -1 List B\n3 0 List B\n" },
           { "--request 2 --load Crunch --get i 67", "program Crunch\nlatency 0\n2\n" } })
        EXPECT_EQ (printed (steps), expected) << steps;

    const auto screen = printed ("--request 2 --show");
    EXPECT_TRUE (screen.starts_with ("page 1\n  ListMode")) << screen;
    EXPECT_EQ (std::ranges::count (screen, '\n'), 1 + 14 + 3);
}

#ifndef _WIN32
TEST_F (CommandLine, tellsWhatThePanelCouldNotSave)
{
    const auto fixture = copyPanelFixture();
    for (const auto& [steps, file] : { std::pair { "--press 42 1", "Programs/Studio.xml" },
                                       { "--press 22 13 --press 53 1", "ORVANTHELIUM" },
                                       { "--press 42 13 --drag 17 4 0 -300 --press 53 3", "A.xml" } })
    {
        std::vector<std::string> words { fixture };
        std::istringstream stream (steps);
        words.insert (words.end(), std::istream_iterator<std::string> (stream), {});

        const FullDisk disk (100);
        EXPECT_EQ (run (words), 1) << steps;
        EXPECT_NE (errors.str().find (file), std::string::npos) << errors.str();
    }
}
#endif

TEST_F (CommandLine, everyFailureIsOneLineAndExitCode1)
{
    const ContentCopy damaged;
    damaged.write (kEngineFiles + "Programs/X1.xml", "<A>1</A></A>");
    damaged.writeConfiguration ("Huge.XML", "<WORKBUFFER>2000000000</WORKBUFFER>");

    const auto surround = write ("surround.wav", 6, 48000, { 0.5 }, { 0.5 });
    const auto slow = write ("slow.wav", 2, 7999, { 0.5 }, { 0.5 });
    const auto cut = folder.write ("cut.wav", folder.read ("ïn.wav").substr (0, 60));
    const auto empty = write ("empty.wav", 2, 48000, {}, {});

    struct Case
    {
        std::vector<std::string> words;
        const char* mentions;
    };
    for (const auto& c :
         { Case { {}, "folder comes first" },
           { { kShippedFolder, "--process", input, output, "--loud" }, "no step --loud" },
           { { kShippedFolder, "--process", input }, "needs IN.wav OUT.wav" },
           { { kShippedFolder, "--configuration" }, "needs NAME" },
           { { kShippedFolder, "--press", "1", "2x" }, "\"2x\" is not a number" },
           { { kShippedFolder, "--get", "x", "1" }, "no type x" },
           { { kShippedFolder, "--menu", "5" }, "no menu 5" },
           { { kShippedFolder, "--configuration", "None.XML" }, "master descriptor not found" },
           { { kShippedFolder, "--load", "Pre X3", "--process", input, output }, "\"Pre Off\" is playing" },
           { { damaged.path(), "--configuration", "Huge.XML" }, "no processor could be built" },
           { { damaged.path(), "--load", "Pre X1" }, "could not be loaded" },
           { { kShippedFolder, "--set", "s", "87", "X8" }, "there is a program called" },
           { { kShippedFolder, "--process", "", output }, "is missing or damaged" },
           { { kShippedFolder, "--process", folder.path ("none.wav"), output }, "none.wav" },
           { { kShippedFolder, "--process", surround, output },
             "surround.wav: 6 channels; only mono and stereo" },
           { { kShippedFolder, "--process", slow, output }, "slow.wav: a sample rate of 7999 Hz" },
           { { kShippedFolder, "--process", cut, output }, "cut.wav: the file is shorter than its header" },
           { { kShippedFolder, "--process", empty, output }, "empty.wav: it holds no sound" },
           { { kShippedFolder, "--process", input, folder.path ("no/out.wav") }, "could not be written" } })
    {
        EXPECT_EQ (run (c.words), 1) << c.mentions;
        EXPECT_NE (errors.str().find (c.mentions), std::string::npos) << errors.str();
        EXPECT_EQ (std::ranges::count (errors.str(), '\n'), 1) << errors.str();
    }
    EXPECT_FALSE (folder.holds ("out.wav"));
}
} // namespace
} // namespace test
