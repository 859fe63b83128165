// What the shipped programs do to a signal, through a whole engine.
#include "engine/runtime/numbers/levels.h"
#include "tests/engine/instance/shipped/shipped_content.h"
#include "tests/support/allocation_watch.h"
#include "tools/engine/running_engine.h"

#include <gtest/gtest.h>

#include <complex>
#include <numbers>

namespace test
{
namespace
{
using namespace vorlan;
using Signal = std::vector<double>;

constexpr int kLatency = 64;
constexpr double kTurn = 2 * std::numbers::pi;

double amplitudeAt (std::span<const double> signal, double hertz, double rate)
{
    std::complex<double> sum;
    for (std::size_t i = 0; i < signal.size(); ++i)
        sum += std::polar (1.0, -kTurn * hertz * double (i) / rate) * signal[i];
    return std::abs (sum);
}

struct Preamp : testing::Test
{
    void choose (std::string_view program)
    {
        engine.load (program);
        ASSERT_EQ (engine.programName().view(), program);
        ASSERT_EQ (engine.effect().latency(), kLatency);
        engine.settle();
    }

    // As in the plug-in: on the first channel, beside a silent second.
    Signal play (Signal side, int blockFrames = 480)
    {
        StereoSamples samples { side, Signal (side.size()) };
        engine.play (samples, blockFrames);
        return samples[0];
    }

    // The steady state's 10 ms, in which every multiple of 100 Hz has whole periods.
    Signal toneThrough (double hertz, double decibels, int rate)
    {
        Signal tone (4 * kLatency + rate / 100);
        for (std::size_t i = 0; i < tone.size(); ++i)
            tone[i] = dbToGain (decibels) * std::sin (kTurn * hertz * double (i) / rate);

        const auto heard = play (tone);
        return { heard.begin() + 4 * kLatency, heard.end() };
    }

    RunningEngine engine { kShippedFolder };
};

TEST_F (Preamp, everyFactorSaturatesAlikeAtEveryRate)
{
    struct Case
    {
        double levelDb, gainDb, thirdDb;
    };
    for (const auto* program : { "Pre X1", "Pre X2", "Pre X4", "Pre X8", "Pre X16" })
    {
        choose (program);
        EXPECT_NEAR (play (Signal (400, 0.5)).back(), 0.485003, 1e-6) << program;

        for (const int rate : { 44100, 48000, 96000 })
            for (const auto& c : { Case { -20, -0.008, -70.1 }, { -6, -0.200, -42.4 }, { 0, -0.740, -31.2 } })
            {
                SCOPED_TRACE (testing::Message()
                              << program << " at " << rate << " Hz, " << c.levelDb << " dB");
                const auto heard = toneThrough (1000, c.levelDb, rate);
                const double fundamental = amplitudeAt (heard, 1000, rate);

                EXPECT_NEAR (gainToDb (2 * fundamental / double (heard.size())) - c.levelDb, c.gainDb, 0.001);
                EXPECT_NEAR (gainToDb (amplitudeAt (heard, 3000, rate) / fundamental), c.thirdDb, 0.1);
                for (const double even : { 2000, 4000 })
                    EXPECT_LT (gainToDb (amplitudeAt (heard, even, rate) / fundamental), -140);
            }
    }
}

TEST_F (Preamp, offIsAPlainDelayAlsoAfterAnotherProgram)
{
    Signal input (3000);
    for (std::size_t i = 0; i < input.size(); ++i)
        input[i] = 1.5 * std::sin (double (i * i));

    auto expected = input;
    expected.insert (expected.begin(), kLatency, 0.0);
    expected.resize (input.size());

    EXPECT_EQ (play (input, 7), expected) << "from the first sample after the boot";
    choose ("Pre X8");
    choose ("Pre Off");
    EXPECT_EQ (play (input, 1500), expected);
}

TEST_F (Preamp, aQuietSignalPassesX8AsThroughADelay)
{
    choose ("Pre X8");
    Signal impulse (4 * kLatency);
    impulse[0] = 0.0001;
    const auto response = play (impulse);

    for (int distance = 1; distance <= kLatency; ++distance)
        EXPECT_NEAR (response[kLatency - distance], response[kLatency + distance], 1e-15) << distance;
    for (double hertz = 0; hertz <= 22050; hertz += 50)
        EXPECT_NEAR (gainToDb (amplitudeAt (response, hertz, 44100) / 0.0001), 0,
                     hertz <= 20000 ? 0.001 : 0.02)
            << hertz;
}

TEST_F (Preamp, onlyOversamplingKeepsTheAliasAway)
{
    const auto aliasDb = [&] (const char* program)
    {
        choose (program);
        const auto heard = toneThrough (10000, 0, 44100);
        return gainToDb (amplitudeAt (heard, 14100, 44100) / amplitudeAt (heard, 10000, 44100));
    };
    EXPECT_NEAR (aliasDb ("Pre X1"), -31.2, 0.1);
    EXPECT_LT (aliasDb ("Pre X8"), -120);
}

TEST_F (Preamp, noBlockAllocatesWhileProgramsLoad)
{
    std::array<float, 32> left {}, right {};
    float* channels[] { left.data(), right.data(), nullptr, nullptr };

    for (const auto* program : { "Pre X8", "Pre X1", "Pre Off" })
    {
        ASSERT_TRUE (engine.controller().loadProgram (program, 1));
        for (int blocksAtRest = 0; blocksAtRest < 200; blocksAtRest += ! engine.panel().isBusy())
        {
            left.fill (0.25f);
            const auto block = [&]
            {
                engine.effect().processReplacing (channels, channels, 32);
                EXPECT_EQ (engine.effect().latency(), kLatency);
            };
            ASSERT_EQ (allocationsDuring (block), 0) << program;
            std::this_thread::yield();
        }
    }
}
} // namespace
} // namespace test
