// From the input's loudest window to a suggested program.
#include "engine/runtime/text/text_editing.h"
#include "tests/engine/instance/fake_processor.h"
#include "tests/support/allocation_watch.h"
#include "tests/support/mutation_fuzzer.h"
#include "tests/support/temporary_folder.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <thread>

namespace test
{
namespace
{
const auto pool = CoreRef<CorePool>::make();

std::vector<double> sine (double hertz, double amplitude)
{
    std::vector<double> samples (44100);
    for (std::size_t i = 0; i < samples.size(); ++i)
        samples[i] = amplitude * std::sin (2 * std::numbers::pi * hertz * double (i) / 44100);
    return samples;
}

constexpr ImageGeometry kGeometry {
    .rows = 48, .columns = 4, .channels = 1, .windowMicroseconds = 46440, .floorDb = -60
};

TEST (FeatureImage, aSineLightsOneBand)
{
    const auto tone = sine (1033.59, 0.5);
    const auto features = computeFeatures (tone, tone, 44100, kGeometry);

    ASSERT_EQ (features.size(), 192u);
    for (int i = 0; i < 192; ++i)
        EXPECT_NEAR (features[i], i >= 120 && i <= 123, i >= 120 && i <= 123 ? 1e-4 : 0) << i;
}

TEST (FeatureImage, theSideIsMeasuredAgainstTheMidAndThePhaseOnlyWhereThereIsSound)
{
    auto geometry = kGeometry;
    geometry.channels = 3;
    const auto features = computeFeatures (sine (1033.59, 1.1), sine (1033.59, 0.9), 44100, geometry);

    ASSERT_EQ (features.size(), 576u);
    EXPECT_NEAR (features[3 * 120], 1, 1e-4);
    EXPECT_NEAR (features[3 * 120 + 1], 1 - 20.0 / 60, 1e-4);
    EXPECT_EQ (features[3 * 100 + 2], 0);

    // One band of three bins, which point along 3, -2 - i and 1.
    const std::vector<double> four { 0, 1, 2, 0 };
    geometry = { .rows = 1, .columns = 1, .channels = 3, .windowMicroseconds = 1'000'000, .floorDb = -60 };
    EXPECT_NEAR (computeFeatures (four, four, 4, geometry)[2], std::atan2 (1, -2) / std::numbers::pi / 3,
                 1e-6);
}

TEST (LoudestWindow, followsAtOnceInTheFirstCycleAndLaterOnlyAtACyclesEnd)
{
    LoudestWindow listener (pool, 4, 4, 0.5);

    // A window is that many frames above the gate; its last frame tells which one it was.
    struct Window
    {
        int loudFrames, snapshot;
    };
    int number = 0;
    for (const auto& window : { Window { 0, 0 },
                                { 1, 2 },
                                { 3, 3 },
                                { 2, 3 },
                                { 1, 3 },
                                { 2, 3 },
                                { 1, 3 },
                                { 0, 6 },
                                { 0, 6 },
                                { 0, 6 },
                                { 0, 6 },
                                { 0, 6 } })
    {
        std::array<double, 4> left { 0.5, -0.5, 0.5, ++number / 64.0 }, right {};
        std::fill_n (right.begin(), window.loudFrames, -0.6);
        EXPECT_EQ (allocationsDuring ([&] { listener.capture (left.data(), right.data(), 4); }), 0);

        const auto* snapshot = listener.snapshot();
        EXPECT_EQ (snapshot != nullptr ? snapshot->channel (0)[3] * 64 : 0, window.snapshot) << number;
    }
}

std::string bytesOf (std::vector<float> numbers)
{
    return { reinterpret_cast<const char*> (numbers.data()), numbers.size() * sizeof (float) };
}

TEST (LinearModel, limitsItsSumsAndRefusesWhatDoesNotFit)
{
    const std::array<float, 2> features { 1, 0.5f };
    const auto predict = [&] (const std::string& item) { return LinearModel (item).predict (features, 2); };

    EXPECT_EQ (predict (bytesOf ({ 0.25f, 0.5f, -1, 0, -3, 0 })), (std::vector<float> { 0.25f, -1 }));
    EXPECT_FALSE (predict (bytesOf ({ 0, 0, 0, 0, 0 })));
    EXPECT_FALSE (predict (bytesOf ({ 0, 0, 0, 0, 0, 0 }) + "x"));
    EXPECT_FALSE (predict (bytesOf ({ 0, 0, 0, 0, INFINITY, 0 })));
}

// One feature, which is 1 for any sound, and four outputs.
struct Analysis : testing::Test
{
    static constexpr auto kDescription =
        "<DLSETUP><DLVRTIME>0.01</DLVRTIME><DLFFTSIZE>4000</DLFFTSIZE><DLTIMEPX>1</DLTIMEPX><DLFREQPX>1</"
        "DLFREQPX>"
        "<DLCHINPX>1</DLCHINPX><DLDBMIN>-60</DLDBMIN><DLTEMPLATE>T.XML</DLTEMPLATE>"
        "<DLTEMPLATEOVERRIDE>ALL.XML</DLTEMPLATEOVERRIDE><DLTEMPLATEROUTING>R.XML</DLTEMPLATEROUTING><SETUP>"
        "<PROGRAM><FILENAME>Warm.xml</FILENAME><ORIGINALFILENAME>X</ORIGINALFILENAME></PROGRAM>"
        "<PROGRAM><FILENAME>Warm.xml</FILENAME><ORIGINALFILENAME>M</ORIGINALFILENAME></PROGRAM>" // counts
        "<PROGRAM><FILENAME>Cold.xml</FILENAME><ORIGINALFILENAME>M</ORIGINALFILENAME>"
        "<DLTEMPLATEOVERRIDE>COLD.XML</DLTEMPLATEOVERRIDE></PROGRAM></SETUP></DLSETUP>";

    std::string write (std::string_view description = kDescription) const
    {
        CoreFsys container (pool);
        container.setItemData ("ROM.XML", description);
        container.setItemData (
            "T.XML", "<PROGRAM><MIX10>0</MIX10><MIX1>0</MIX1><MIX5>0</MIX5><MIX2>0</MIX2></PROGRAM>");
        container.setItemData ("ALL.XML", "<PROGRAM><MIX2>0.9</MIX2></PROGRAM>");
        container.setItemData ("COLD.XML", "<PROGRAM><MIX10>-0.9</MIX10></PROGRAM>");
        container.setItemData ("R.XML", "<PROGRAM><MIX5>MIX1</MIX5></PROGRAM>");
        container.setItemData ("M", bytesOf ({ 0, 0.125f, 0, 0.25f, 0, 0.5f, 0.25f, 0.5f }));

        ByteWriter image;
        container.save (image);
        return folder.write ("analysis.V2S", image.bytes());
    }

    FakeCore open (const std::string& path) const
    {
        return FakeCore (1, [path] (auto& fake)
                         { fake.put (TextId::dlPresetFolder, path).put (IntId::dlThreshold, -20); });
    }

    static std::string suggestion (EngineCore& core, const char* program)
    {
        core.setbs (TextId::analysisProgram, program);
        return replaceChar (core.getbs (TextId::analysisProgram), ' ', 0).text();
    }

    TemporaryFolder folder;
};

TEST_F (Analysis, suggestsAProgramFromPredictedFixedAndRoutedValues)
{
    auto [fakes, core] = open (write());
    core.setbi (IntId::hostSampleRate, 8000);
    Block ({ 0.09, 0.09 }, 100).through (core);
    EXPECT_EQ (suggestion (core, "Warm"), "") << "all was below the gate";

    Block<float> ({ 0.5, 0.5 }, 100).through (core);
    EXPECT_EQ (suggestion (core, " warm "),
               "<PROGRAM><MIX1>0.125</MIX1><MIX10>0.75</MIX10><MIX2>0.9</MIX2><MIX5>0.125</MIX5></PROGRAM>");
    EXPECT_EQ (suggestion (core, "Other"), "");

    core.setbi (IntId::hostSampleRate, 8000);
    EXPECT_EQ (suggestion (core, "Cold"),
               "<PROGRAM><MIX1>0.125</MIX1><MIX2>0.25</MIX2><MIX10>-0.9</MIX10><MIX5>0.125</MIX5></PROGRAM>");

    core.setbi (IntId::hostSampleRate, 16000);
    EXPECT_EQ (core.getbs (TextId::analysisProgram), "") << "another rate starts the listening anew";
}

TEST_F (Analysis, staysOffWithoutASoundDescription)
{
    EXPECT_TRUE (AudioAnalysis (write(), 0, 0, pool).isEnabled());
    EXPECT_FALSE (AudioAnalysis (folder.path ("none"), 0, 0, pool).isEnabled());

    for (const auto& [from, to] : { std::pair ("DLSETUP", "OTHER"),
                                    { ">0.01<", ">0<" },
                                    { ">0.01<", ">61<" },
                                    { ">4000<", ">0<" },
                                    { "<DLTIMEPX>1", "<DLTIMEPX>1025" },
                                    { "<DLFREQPX>1", "<DLFREQPX>0" },
                                    { "<DLCHINPX>1", "<DLCHINPX>4" },
                                    { ">-60<", ">0<" },
                                    { ">T.XML", ">U.XML" },
                                    { "</DLSETUP>", "</DLSETUP></A>" } })
        EXPECT_FALSE (AudioAnalysis (write (replaceAll (kDescription, from, to)), 0, 0, pool).isEnabled())
            << to;
}

TEST_F (Analysis, isAskedWhileTheAudioRuns)
{
    auto made = open (write());
    made.core.setbi (IntId::hostSampleRate, 8000);
    std::jthread audio (
        [&] (std::stop_token stop)
        {
            for (; ! stop.stop_requested(); std::this_thread::yield())
                Block ({ 0.5, 0.5 }, 50).through (made.core);
        });

    for (const int rate : { 16000, 8000, 32000 })
    {
        made.core.setbi (IntId::hostSampleRate, rate);
        const platform::Deadline deadline (10'000);
        while (suggestion (made.core, "Warm").empty() && deadline.millisecondsLeft() > 0)
            platform::sleepMilliseconds (1);
        EXPECT_NE (suggestion (made.core, "Warm"), "");
    }
}

TEST_F (Analysis, fuzzedContainersAndDescriptionsDoNoHarm)
{
    write();
    const auto image = folder.read ("analysis.V2S");

    fuzz ({ .seeds = { kDescription, kDescription, image },
            .tokens = { "1024", "60", "3", "-1", "1e9", "nan" },
            .rounds = 300 },
          [&] (const std::string& input)
          {
              const bool isImage = input.starts_with (image.substr (0, 4));
              AudioAnalysis analysis (isImage ? folder.write ("analysis.V2S", input) : write (input), -20,
                                      20'000, pool);

              // So low a rate keeps even the longest windows short.
              const std::vector<double> loud (60 * 100 + 1, 0.5);
              analysis.setSampleRate (100);
              analysis.capture (loud.data(), loud.data(), int (loud.size()));
              analysis.selectProgram ("Cold");
              const auto result = analysis.result();
              EXPECT_TRUE (result.isEmpty() || result.view().starts_with ("<PROGRAM>"));
          });
}
} // namespace
} // namespace test
