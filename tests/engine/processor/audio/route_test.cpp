// The way of the audio through a processor: its delay, its two routes and the fades between them.
#include "engine/stages/clipping/external_modulator.h"
#include "tests/engine/processor/audio/audio_fixture.h"

#include <xmmintrin.h>

namespace
{
using namespace vorlan;
using namespace test;

using Route = AudioFixture;

TEST (RouteDelay, isExactForAnyCallsOnBothRoutes)
{
    struct Case
    {
        Keys keys;
        int delay, reported;
    };
    const Case cases[] = {
        { {}, 644, 644 },
        { { { "THREADS", "1" } }, 1156, 1156 },
        { kBusyWorker, 1156, 1156 },
        { kZeroLatency, 0, 0 },
        { { { "FORCEOFFSET", "-1" } }, 512, 0 },
        { { { "WORKBUFFER", "512" }, { "EXTDELAYCOMPENSATION", "64" } }, 708, 708 },
        { { { "PARTITIONEDLATENCY", "1" }, { "HOSTBUFFER", "8" } }, 140, 140 },
        { { { "DSPBUFFER", "16384" }, { "THREADS", "1" }, { "FADEOUTBYPASS", "0" } }, 32900, 32900 },
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE (testing::PrintToString (c.keys));
        AudioRig rig;
        rig.addKeys (c.keys);
        rig.addKernelProgram ("Half", { 0.5 }, true);
        rig.start();

        auto input = stereoNoise (12'000);
        for (auto& side : input)
            side.resize (side.size() + c.delay);

        EXPECT_EQ (rig.processor->getbl (LongId::latency), c.reported);
        rig.run (constant (200, 0, 0));
        EXPECT_EQ (largestDifference (rig.run<double> (input), delayed (input, c.delay, 0.5)), 0);
        EXPECT_EQ (largestDifference (rig.run<float> (input), delayed (input, c.delay, 0.5)), 0);
        EXPECT_EQ (largestDifference (rig.run (input, { 512 }), delayed (input, c.delay, 0.5)), 0);

        rig.processor->setbb (BoolId::bypass, true);
        EXPECT_EQ (largestDifference (rig.run<float> (input), delayed (input, c.delay)), 0);
    }
}

TEST_F (Route, aKernelsLeadInIsTakenOutOfTheDelay)
{
    Samples kernel (45);
    kernel.back() = 0.5;
    folder.write ("Kernels/Late.wav", kernelFile (kernel));
    addProgram (
        "Late",
        tag ("H1", tag ("ELEMENT", tag ("VECTOR", tag ("COMMON", tag ("OFFSET", "1000"))
                                                      + tag ("ELEMENT", tag ("FILENAME", "Late.wav")))))
            + tag ("GAINDRYSOURCE", "ON"),
        true);
    start();

    const auto input = stereoNoise (5000);
    EXPECT_LT (largestDifference (run (input), delayed (input, 644, 1.5)), 1e-14);
}

TEST (RouteDelay, externalStagesMoveItOnlyBeyondTheAllowance)
{
    for (const auto& [allowance, withStage, without] :
         { std::tuple { "0", 707, 644 }, { "64", 708, 708 }, { "20", 707, 664 } })
    {
        AudioRig rig;
        rig.keys["EXTDELAYCOMPENSATION"] = allowance;
        const auto staged = rig.addKernelProgram ("Staged", { 1 }, false, externalStage (64));
        rig.start();

        for (const auto& [location, delay] : { std::pair { staged, withStage }, { 0, without } })
        {
            rig.select (location);
            rig.settle();
            rig.processor->setbv (CommandId::updateExternalDelay);

            const auto input = stereoNoise (3000, 1e-3);
            EXPECT_LT (largestDifference (rig.run (input), delayed (input, delay)), 1e-9) << allowance;
            EXPECT_EQ (rig.processor->getbl (LongId::latency), delay) << allowance;
        }
    }
}

TEST_F (Route, aNewSampleRateReachesTicksAndStagesAndKeepsTheDelay)
{
    useShippedKeys();
    addKernelProgram ("Staged", { 0.5 }, true, externalStage (16));
    start();

    processor->setbi (IntId::updateSampleRate, 96000);
    processor->setbv (CommandId::updateExternalDelay);
    settle();

    const auto input = stereoNoise (3000, 1e-3);
    EXPECT_LT (largestDifference (run (input), delayed (input, 64, 0.5)), 1e-9);
    EXPECT_TRUE (parts().program.externalRef (0)->isPreparedFor (96000));
    EXPECT_EQ (parts().programRate.currentPeriods().tick, 384);
}

TEST_F (Route, fadesGoOnFromWhereTheyAre)
{
    keys.erase ("FADEINBYPASS");
    addKernelProgram ("Half", { 0.5 }, true);
    const auto quarter = addKernelProgram ("Quarter", { 0.25 });
    start();

    Samples heard = { outputFor (1, 1)[0] };
    const auto playFor = [&] (int frames)
    {
        const auto output = run (constant (frames, 1, 1))[0];
        heard.insert (heard.end(), output.begin(), output.end());
        return heard.back();
    };
    EXPECT_EQ (heard.back(), 0.5);

    processor->setbb (BoolId::standby, true);
    EXPECT_NEAR (playFor (2048), 0.75, 1e-3);
    EXPECT_EQ (playFor (2048), 1);

    select (quarter);
    processor->setbb (BoolId::standby, false);
    EXPECT_EQ (playFor (644), 1);
    EXPECT_NEAR (playFor (11008), 0.625, 1e-3);

    processor->setbb (BoolId::standby, true);
    EXPECT_NEAR (playFor (1024), 0.8125, 1e-3);
    processor->setbb (BoolId::standby, false);
    EXPECT_GT (playFor (16400), 0.25);
    EXPECT_EQ (playFor (200), 0.25);

    for (std::size_t i = 1; i < heard.size(); ++i)
        ASSERT_LT (std::abs (heard[i] - heard[i - 1]), 2e-4) << i;
}

TEST_F (Route, aCallThatMeetsAPauseIsDryAndTheProgramComesBackWithoutAHole)
{
    addKernelProgram ("Half", { 0.5 }, true);
    start();
    outputFor (1, 1);
    {
        const AudioGate::Pause pause (parts().gate);
        EXPECT_EQ (run (constant (100, 1, 1)), constant (100, 1, 1));
    }
    const auto output = run (constant (23'000, 1, 1))[0];
    EXPECT_EQ (output[643], 1);
    EXPECT_TRUE (std::ranges::is_sorted (output, std::greater()));
    EXPECT_EQ (output.back(), 0.5);
}

TEST_F (Route, theDrySignalKeepsTheGainsThatWereLastHeardAndHasItsOwnLimit)
{
    addKeys ({ { "GAINBYPASS", "-20" }, { "PROTECTIONDB", "0" } });
    addProgram ("Loud", kGainPad + tag ("GAININ", "-20") + tag ("GAINPADOUT", "6"), true);
    start();

    processor->setbb (BoolId::bypass, true);
    processor->setbd (DoubleId::parameter, 1, element (ProgramComponents::kGainIn));
    const auto [quiet, loud] = outputFor (1, -500);
    EXPECT_NEAR (quiet, 0.01, 1e-12);
    EXPECT_EQ (loud, -1);
}

TEST_F (Route, samplesThatAreNotFiniteEnterAsSilence)
{
    addKeys (kZeroLatency);
    addKernelProgram ("Loop", { 1, 0.5 }, true, tag ("FEEDBACKFACTOR", "50"));
    start();

    auto input = impulse (2000, std::nan (""), -HUGE_VAL);
    input[0][5] = 1e-301;
    for (const bool bypassed : { false, true })
    {
        processor->setbb (BoolId::bypass, bypassed);
        EXPECT_EQ (run<double> (input), constant (2000, 0, 0));
        EXPECT_EQ (run<float> (input), constant (2000, 0, 0));
    }
}

TEST_F (Route, addsToItsOutputsAndWithOneChannelReadsOnlyTheFirst)
{
    addKeys (kZeroLatency);
    addKernelProgram ("Half", { 0.5 }, true);
    const auto silent = addProgram ("Silent", kGainPad + tag ("DISABLE", "1"));
    start();

    const auto addMono = [this]
    {
        float input = 0.5f;
        std::array<float, 2> output { 2, 2 };
        const void* const inputs[] = { &input, nullptr };
        void* const outputs[] = { &output[0], &output[1] };
        processor->process (
            { .inputs = inputs, .outputs = outputs, .frames = 1, .replace = false, .channels = 1 });
        return output;
    };
    EXPECT_EQ (addMono(), (std::array { 2.25f, 2.25f }));

    select (silent);
    settle();
    EXPECT_EQ (addMono(), (std::array { 2.0f, 2.0f }));
    EXPECT_EQ (outputFor (1, 1), (std::array { 0.0, 0.0 }));

    processor->setbb (BoolId::bypass, true);
    EXPECT_EQ (addMono(), (std::array { 2.5f, 2.0f }));
}

TEST_F (Route, aProgramWithSoftwareBypassHoldsItInStandby)
{
    addKernelProgram ("Bypassed", { 0.5 }, true, tag ("SOFTWAREBYPASS", "1"));
    start();
    processor->setbb (BoolId::standby, false);
    EXPECT_EQ (settledGain(), 1);

    processor->setbb (BoolId::bypass, false);
    EXPECT_EQ (settledGain(), 0.5);
}

TEST_F (Route, givesTheCallerItsFloatingPointModeBack)
{
    addProgram ("Inexact", kGainPad + tag ("GAINPADIN", "-1"), true);
    start();
    auto signal = stereoNoise (512);

    const auto own = _mm_getcsr();
    _mm_setcsr (0x5F80);
    call (signal[0].data(), signal[1].data(), 512);
    const auto afterwards = _mm_getcsr();
    _mm_setcsr (own);
    EXPECT_EQ (afterwards, 0x5F80u);
}
} // namespace
