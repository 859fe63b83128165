// The engine's console program, from its words to its files and its exit code.
#include "engine/convolution/audio_files/wave_image.h"
#include "engine/convolution/audio_files/wave_reader.h"
#include "tests/engine/instance/shipped/shipped_content.h"
#include "tools/engine/command_line.h"

#include <gtest/gtest.h>

#include <iomanip>
#include <sstream>

namespace test
{
namespace
{
using namespace vorlan;

struct CommandLine : testing::Test
{
    CommandLine()
    {
        WaveImage image (pool, 2, 48000, 3);
        image.writeFrames (3, std::data ({ 0.5, 0.0, 0.0 }), std::data ({ 0.0, 0.0, -0.5 }));
        folder.write ("ïn.wav", std::string (image.header()).append (image.data()));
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

TEST_F (CommandLine, everyFailureIsOneLineAndExitCode1)
{
    const ContentCopy damaged;
    damaged.write (kEngineFiles + "Programs/X1.xml", "<A>1</A></A>");
    damaged.writeConfiguration ("Huge.XML", "<WORKBUFFER>2000000000</WORKBUFFER>");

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
           { { kShippedFolder, "--process", folder.path ("none.wav"), output }, "none.wav" },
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
