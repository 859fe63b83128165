// The EXTERNAL stage and its algorithms.
#include "tests/engine/runtime/log/captured_log.h"
#include "tests/engine/stages/clipping/external_rig.h"
#include "tests/engine/stages/fuzzed_settings.h"
#include "tests/support/allocation_watch.h"

#include <gtest/gtest.h>

#include <complex>
#include <numbers>
#include <numeric>

namespace
{
using namespace vorlan;
using namespace test;

constexpr const char* kAlgorithms[] { "brundalim",    "basicclipper",     "basicclipperfir",
                                      "brundalimfir", "basicclipperfirz", "brundalimfirz",
                                      "test",         "basicterra" };

const Samples kTriangle { 0, 0.25, 0.5, 0.25 };

Samples impulse (double height, int length)
{
    Samples samples (length);
    samples[0] = height;
    return samples;
}

int peakOf (const Samples& samples)
{
    return int (std::ranges::max_element (samples) - samples.begin());
}

struct External : testing::Test, ExternalRig
{
    External() { setKernel (kTriangle); }
};

TEST_F (External, preampIsItsFormulaFromTheFirstSample)
{
    ASSERT_EQ (start (preamp ("basicclipper", 64, 1)), 63);
    auto left = noise (200, 1), right = Samples (200);
    std::ranges::copy (Samples { 0.1, 1, -2 }, left.begin());

    Samples expected (63);
    for (const auto x : std::span (left).first (137))
        expected.push_back (x / std::sqrt (1 + std::pow (dbToGain (-6) * x, 2)));

    play (left, right);
    EXPECT_LT (largestDifference (left, expected), 1e-14);
    EXPECT_LT (largestDifference (std::span (left).subspan (63, 3),
                                  Samples { 0.0998746418, 0.8940022321, -1.4125355583 }),
               1e-10);
    EXPECT_EQ (right, Samples (200));
}

TEST_F (External, oversamplingDelaysBySixAndLowersTheAlias)
{
    ASSERT_EQ (start (preamp ("basicclipper", 64, 8)), 69);
    const auto response = play (impulse (0.1, 200));
    EXPECT_EQ (peakOf (response), 69);
    EXPECT_NEAR (response[69], 0.0985411906, 1e-10);

    for (const auto& [factor, aliasDb] : { std::pair { 1, -31.9 }, { 8, -64.9 } })
    {
        const auto turn = 2 * std::numbers::pi / kRate;
        Samples sine (882);
        for (int i = 0; auto& sample : sine)
            sample = std::sin (10000 * turn * i++);

        start (preamp ("basicclipper", 64, factor));
        sine = play (sine);
        std::complex<double> alias;
        for (int i = 441; i < 882; ++i)
            alias += std::polar (2.0 / 441, 14100 * turn * i) * sine[i];
        EXPECT_NEAR (gainToDb (std::abs (alias)), aliasDb, 0.06);
    }
}

TEST_F (External, everyAlgorithmReportsItsTrueLatency)
{
    for (const auto* algorithm : kAlgorithms)
        for (const int length : { 1, 64 })
            for (const int factor : { 0, 1, 2 })
                for (const int singlePhase : { 0, 1 })
                {
                    const auto latency = start (
                        externalSettings (algorithm, length, factor, { { 11, 4 }, { 16, singlePhase } }));
                    EXPECT_EQ (peakOf (play (impulse (0.01, 200))), latency)
                        << algorithm << " " << length << " x " << factor;
                    EXPECT_EQ (stage.latency(), latency);
                }
}

TEST_F (External, everyAlgorithmGivesTheSameInBlocksAsFrameByFrame)
{
    for (const auto* algorithm : kAlgorithms)
    {
        const auto settings = externalSettings (algorithm, 1, 2, { { 4, -6 }, { 6, 1 }, { 11, 4 } });
        std::array inBlocks { noise (150, 1), noise (150, 2) }, inFrames = inBlocks;
        start (settings);
        play (inBlocks[0], inBlocks[1]);

        start (settings);
        for (int i = 0; i < 150; ++i)
            stage.processFrame (inFrames[0][i], inFrames[1][i]);
        EXPECT_EQ (inBlocks, inFrames) << algorithm;
    }
}

TEST_F (External, firFormsPassTheKernelTwice)
{
    struct Case
    {
        const char* algorithm;
        int singlePhase, centre;
    };
    for (const auto& c :
         { Case { "test", 0, 2 }, { "test", 1, 2 }, { "brundalimfirz", 0, 10 }, { "brundalimfirz", 1, 6 } })
    {
        EXPECT_EQ (
            start (externalSettings (c.algorithm, 1, 2, { { 4, 20 }, { 11, 4 }, { 16, c.singlePhase } })),
            c.centre);
        Samples expected (20);
        std::ranges::copy (Samples { 0.125, 0.75, 0.125 }, expected.begin() + c.centre - 1);
        EXPECT_LT (largestDifference (play (impulse (1, 20)), expected), 1e-14)
            << c.algorithm << c.singlePhase;
    }
}

// Zeros between the samples, the kernel, the curve, the kernel again, and every nth sample of that.
Samples byDefinition (const Samples& input, const Samples& kernel, int factor)
{
    Samples raised (input.size() * factor), output;
    for (std::size_t i = 0; i < input.size(); ++i)
        raised[i * factor] = 2 * input[i];

    raised = convolved (raised, kernel);
    for (auto& x : raised)
        x /= std::sqrt (1 + std::pow (dbToGain (-6) * x, 2));
    raised = convolved (raised, kernel);

    for (std::size_t i = 0; i < input.size(); ++i)
        output.push_back (raised[i * factor] / (factor / 2));
    return output;
}

TEST_F (External, firFormsEqualTheirDefinition)
{
    // The gap is longer than the kernel, so that the histories fall silent and wake again.
    const auto kernel = noise (37, 1);
    auto input = noise (300, 2);
    std::fill_n (input.begin() + 100, 60, 0.0);
    setKernel (kernel);

    for (const int factor : { 2, 3, 8 })
        for (const int singlePhase : { 0, 1 })
            for (const int batch : { 0, 8 })
            {
                auto settings = preamp ("basicclipperfirz", 5, factor);
                settings.constants[10] = batch;
                settings.constants[15] = singlePhase;
                start (settings);

                // Each filter is late by a batch: of raised samples with single phase, else of base samples.
                Samples taps (singlePhase ? batch : batch * factor);
                taps.insert (taps.end(), kernel.begin(), kernel.end() - (singlePhase ? 0 : 37 % factor));
                auto expected = byDefinition (input, taps, factor);
                expected.insert (expected.begin(), 4, 0.0);
                expected.resize (input.size());

                auto left = input, right = input;
                play (left, right);
                EXPECT_LT (largestDifference (left, expected), 1e-12)
                    << factor << " " << singlePhase << " " << batch;
                EXPECT_EQ (right, left);
            }
}

TEST_F (External, firFormWithoutATapForEveryPhaseRunsAtFactorOne)
{
    const auto input = noise (50, 1);
    EXPECT_EQ (start (externalSettings ("test", 1, 8)), 0);
    EXPECT_EQ (play (input), input);

    // Nor does a missing file leave the last program's kernel in place.
    auto settings = externalSettings ("test", 1, 2);
    ASSERT_EQ (start (settings), 2);
    settings.fileNames[0] = "missing.wav";
    EXPECT_EQ (start (settings), 0);
    EXPECT_EQ (play (input), input);
}

TEST_F (External, loadReadsFilesAtTheProgramsRateAndDropsTheOldOnes)
{
    setKernel (Samples (100, 0.01), kRate / 2);
    files->setItemData ("notes", std::string_view ("a\0b", 3));
    auto settings = externalSettings ("no such algorithm", 1, 1);
    settings.documentNames = { "missing", "notes" };
    start (settings);

    EXPECT_EQ (stage.functionName(), "brundalim");
    const auto kernel = stage.material().samples[0].all();
    EXPECT_EQ (kernel.size(), 200u);
    EXPECT_NEAR (std::accumulate (kernel.begin(), kernel.end(), 0.0), 1, 0.01) << "its gain at DC";
    EXPECT_TRUE (stage.material().documents[0].isEmpty());
    EXPECT_TRUE (std::ranges::equal (stage.material().documents[1].as<char>(), std::string_view ("a\0b", 3)));

    stage.load ({}, files, kRate);
    EXPECT_EQ (stage.material().samples[0].size() + stage.material().documents[1].count(), 0);
    EXPECT_FALSE (stage.isPreparedFor (kRate));
}

TEST_F (External, isTransparentWhereItCannotRun)
{
    const CapturedLog log (1);
    const auto input = noise (50, 1);
    for (const auto& settings :
         { preamp ("basicterra", 64, 2), preamp ("basicclipper", 0, 2), preamp ("basicclipper", -5, 2),
           preamp ("basicclipper", 65537, 1), preamp ("basicclipperfir", 8193, 2),
           preamp ("basicclipperfir", 2, 1 << 30) })
    {
        start (preamp ("basicclipper", 64, 2));
        EXPECT_EQ (start (settings), 0);
        stage.tick();
        EXPECT_EQ (play (input), input);
    }

    // Only the blocks that are too long are errors.
    EXPECT_EQ (std::ranges::count_if (log.lines(),
                                      [] (const auto& line) { return line.find ("EXTERNAL1") != line.npos; }),
               3);

    EXPECT_EQ (start (preamp ("basicclipperfir", 8192, 2)), 8193);
    EXPECT_THROW (start (externalSettings ("brundalimfirz", 1, 2, { { 11, 1e9 } })), CoreAnsx);
    EXPECT_EQ (stage.latency(), 0);
    EXPECT_EQ (play (input), input);
}

TEST_F (External, limiterFollowsItsInputsAlsoAfterASecondPrepare)
{
    auto settings = externalSettings ("brundalim", 1, 1, { { 4, -20 }, { 5, 0 } });
    settings.inputSources[0] = "MIX1";
    settings.outputSources = { "BUS3", "BUS4" };
    signals->publish (Signal::mix1, -1);
    start (settings);
    stage.tick();

    stage.prepare (48000);
    EXPECT_NEAR (play ({ 1 })[0], 0.1, 1e-12);

    signals->publish (Signal::mix1, 0);
    stage.tick();
    EXPECT_NEAR (signals->value (Signal::bus3), -0.8, 1e-12);
    EXPECT_EQ (signals->value (Signal::bus4), 0);
    EXPECT_NEAR (play ({ 1 })[0], dbToGain (-10), 1e-12);
}

TEST_F (External, meterGoesOnlyToABusAndCanBeSwitchedOff)
{
    for (const auto& [target, meterOff] : { std::pair { "LFO1", 0 }, { "BUS1", 1 } })
    {
        auto settings = externalSettings ("brundalim", 1, 1, { { 9, meterOff } });
        settings.outputSources[0] = target;
        start (settings);
        stage.tick();
        EXPECT_EQ (signals->value (findSignal (target)), 0) << target;
    }
}

TEST_F (External, firLimiterReleasesAsFastAsThePlainOne)
{
    for (const auto* algorithm : { "brundalim", "brundalimfir" })
    {
        auto settings = externalSettings (algorithm, 1, 2, { { 4, -20 }, { 6, 10 } });
        settings.outputSources[0] = "BUS1";
        start (settings);
        play (Samples (100, 1.0));
        play (Samples (20));

        const auto reduction = [&]
        { return stage.tick(), 1 - bipolarToUnipolar (signals->value (Signal::bus1)); };
        const auto before = reduction();
        play (Samples (441));
        EXPECT_NEAR (reduction() / before, std::exp (-1), 1e-9) << algorithm;
    }
}

TEST_F (External, clampHoldsAllButTheTestAlgorithm)
{
    for (const auto* algorithm : kAlgorithms)
    {
        start (externalSettings (algorithm, 1, 2, { { 4, 40 }, { 7, 9 }, { 10, 1 } }));
        const bool isClamped = stage.isRunning() && stage.functionName() != "test";
        EXPECT_NEAR (play (Samples (40, -3.0)).back(), isClamped ? -1 : -3, 1e-12) << algorithm;
    }
}

TEST_F (External, noAlgorithmAllocatesWhileItsSourcesMove)
{
    for (const auto* algorithm : kAlgorithms)
    {
        auto settings = externalSettings (algorithm, 16, 2, { { 4, -6 }, { 11, 4 } });
        settings.inputSources.fill ("MIX1");
        settings.outputSources[0] = "BUS1";
        start (settings);

        auto left = noise (50, 1), right = noise (50, 2);
        const auto run = [&]
        {
            for (int tick = 0; tick < 10; ++tick)
            {
                signals->publish (Signal::mix1, std::sin (tick));
                stage.tick();
                play (left, right);
            }
        };
        EXPECT_EQ (allocationsDuring (run), 0) << algorithm;
    }
}

void runFuzzedStage (const std::string& text)
{
    FuzzedSettings words (text);
    ExternalRig rig { FuzzedSettings::limitedPool() };
    rig.setKernel (noise (1 + std::abs (words.integer() % 64), 1));

    ExternalSettings settings { .algorithm = kAlgorithms[words.integer() & 7],
                                .fileNames = { "kernel.wav" },
                                .texts = { words.text() } };
    for (auto& constant : settings.constants)
        constant = words.number();
    for (auto& source : settings.inputSources)
        source = words.text();
    settings.outputSources[0] = words.text();

    try
    {
        EXPECT_GE (rig.start (settings), 0);
    }
    catch (const CoreAnsx&)
    {
        EXPECT_FALSE (rig.stage.isRunning());
    }

    for (const auto source : { 0.5, words.number() })
    {
        rig.signals->publish (Signal::mix1, source);
        rig.stage.tick();
        rig.play (noise (40, 2));
    }
}

TEST (ExternalFuzz, anySettingsRunOrEndInAnError)
{
    FuzzPlan plan { .seeds = {}, .tokens = FuzzedSettings::tokens(), .rounds = 1000 };
    for (int index = 0;
         const auto* curve : { "-", "tanhmys3", "fastdesoras", "-", "waveshaper2", "sampled", "tanh" })
        plan.seeds.push_back ("16 " + std::to_string (index++) + " " + curve
                              + " 8 4 -6 -3 1 2 2 0 0 1 4 0 0 0 0 0 MIX1 0.5 MIX1 ON - - - - BUS1 -1");
    fuzz (plan, runFuzzedStage);
}
} // namespace
