// The engine's console program, from its words to its files and its exit code.
#include "engine/convolution/audio_files/wave_image.h"
#include "engine/convolution/audio_files/wave_reader.h"
#include "tests/engine/instance/shipped/shipped_content.h"
#include "tools/engine/command_line.h"

#include <gtest/gtest.h>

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

TEST_F (CommandLine, everyFailureIsOneLineAndExitCode1)
{
    const ContentCopy damaged;
    damaged.write (kEngineFiles + "Programs/X1.xml", "<A>1</A></A>");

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
           { { kShippedFolder, "--configuration", "None.XML" }, "master descriptor not found" },
           { { kShippedFolder, "--load", "Pre X3", "--process", input, output }, "\"Pre Off\" is playing" },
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
