// What the block step does around a program's units: ticks, gains, stages, feedback, meters and followers.
#include "engine/runtime/log/engine_log.h"
#include "tests/engine/processor/audio/audio_fixture.h"

namespace
{
using namespace vorlan;
using namespace test;

using BlockStepTest = AudioFixture;
using Pair = std::array<double, 2>;

// Trims must follow a signal. These two give the gains 2 and 4: the whole range is 96.32 dB.
const auto kTrimSignals = tag ("MIX2", "-0.99993889735") + tag ("MIX4", "-0.99987779471");

std::string trimOf (int gain)
{
    return "MIX" + std::to_string (gain);
}

// It turns 0.8 into 0.677283, and leaves alone what is below 0.5.
const auto kKnee =
    tag ("FUN", "basicdesoras") + tag ("THRESHOLD", "0") + tag ("RANGE", "0.5") + tag ("A", "-1");

std::string blender (const std::string& section, const std::string& tool)
{
    return tag (section, tag ("FUN", tool));
}

const auto kMovingPad =
    tag ("LFO1", tag ("MINRATE", "20.3") + tag ("MAXRATE", "20.3") + tag ("RATEQUANTIZE", "1")
                     + tag ("SHAPE", "sine"))
    + tag ("A1", tag ("CONTROL", tag ("GAINPADFACTOR", "-20") + tag ("GAINPADSOURCE", "LFO1")));

TEST (ProgramRates, areRoundedUpToWholeSubBlocks)
{
    struct Case
    {
        Keys keys;
        std::string sections;
        int slow, fast, setting;
    };
    constexpr std::int16_t realTime = 2, offline = 4;
    const auto unit = elementWith ("Unit.wav");
    const Case cases[] = {
        { {}, unit, 256, 256, 5804 },
        { { { "EXPORTAUDIOQUALITY", "4" } }, unit, 256, 128, 5804 },
        { { { "EXPORTAUDIOQUALITY", "4" }, { "FIXEDQUALITY", "1" } }, unit, 128, 128, 5804 },
        { {}, unit + tag ("PROGRAMRATE", "50000"), 2304, 2304, 52244 },
        { { { "EXPORTAUDIOQUALITY", "4" } }, kGainPad, 132, 33, 3000 },
        { { { "PROGRAMRATE", "-5" } }, unit, 1, 128, 22 },
        { { { "PROGRAMRATE", "-5" }, { "EXPORTAUDIOQUALITY", "999" } },
          unit + tag ("SMOOTH", "1"),
          128,
          128,
          2902 },
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE (c.sections + testing::PrintToString (c.keys));
        AudioRig rig;
        rig.addKeys (c.keys);
        rig.folder.write ("Kernels/Unit.wav", kernelFile ({ 1 }));
        rig.addProgram ("Rated", c.sections, true);
        rig.boot();

        EXPECT_EQ (rig.processor->getbl (LongId::programRate), c.setting);
        EXPECT_EQ (rig.parts().programRate.periodsFor (realTime).tick, c.slow);
        EXPECT_EQ (rig.parts().programRate.periodsFor (offline).tick, c.fast);
    }
}

TEST_F (BlockStepTest, theTickIsRoundedAnewFromTheProgramsTimeAtEveryRate)
{
    addKernelProgram ("Unit", { 1 }, true);
    auto& p = boot();
    for (const auto& [rate, tick] :
         { std::pair { 48000, 256 }, { 96000, 384 }, { 48000, 256 }, { 96000, 384 } })
    {
        p.setbi (IntId::updateSampleRate, rate);
        EXPECT_EQ (parts().programRate.currentPeriods().tick, tick);

        // These edits select the program rate again, too.
        p.setbh (ShortId::optimisationLevel, 3);
        p.setbh (ShortId::unitLimit, 1);
        p.setbh (ShortId::exportAudioQuality, std::int16_t (rate / 24000));
    }
}

TEST_F (BlockStepTest, aRateForWhichMemoryIsShortLeavesTheOldOneInForce)
{
    addKernelProgram ("Unit", { 1 }, true, tag ("SMOOTH", "1"));
    auto& p = boot();
    const auto periods = [this]
    {
        const auto now = parts().programRate.currentPeriods();
        return std::tuple (processor->getbi (IntId::sampleRate), processor->getbl (LongId::programSampleRate),
                           now.tick);
    };
    const auto before = periods();

    arguments.pool->setLimit (1);
    EXPECT_THROW (p.setbi (IntId::updateSampleRate, 96000), CoreAnsx);
    EXPECT_EQ (periods(), before);

    arguments.pool->setLimit (INT32_MAX);
    p.setbi (IntId::updateSampleRate, 96000);
    EXPECT_EQ (periods(), std::tuple (96000, 96000, 384));
}

TEST_F (BlockStepTest, theQualityCodePicksTheTickPeriodInEveryCallAlsoAfterALoad)
{
    addKeys ({ { "ZEROLATENCY", "1" }, { "EXPORTAUDIOQUALITY", "4" } });
    const auto moving = addProgram ("Moving", kMovingPad, true);
    start();

    const auto stepsWith = [this] (std::int16_t code)
    {
        Stereo signal;
        for (const int frames : { 30'000, 13'200 })
        {
            signal = constant (frames, 1, 1);
            call (signal[0].data(), signal[1].data(), frames, code);
        }
        return double (std::ranges::unique (signal[0]).begin() - signal[0].begin());
    };
    EXPECT_NEAR (stepsWith (0), 100, 2);
    EXPECT_NEAR (stepsWith (4), 400, 2);
    select (moving);
    EXPECT_NEAR (stepsWith (4), 400, 2);
    EXPECT_NEAR (stepsWith (0), 100, 2);
}

TEST_F (BlockStepTest, whatACallBringsIsNotedAndItsLogLineLeftToAnotherThread)
{
    addKeys ({ { "DL4", "2" }, { "AUTOHOSTBUFFER", "1" } });
    boot();
    const auto isLogged = [this]
    { return folder.read (texts::defaultLogFileName).find ("actual PROG RATE 132") != std::string::npos; };

    std::vector<float> samples (600);
    void* const channels[] = { samples.data(), samples.data() };
    for (const auto& [frames, tempo] :
         { std::pair { 300, 90.0 }, { 600, 0.0 }, { 0, 0.0 }, { 100, std::nan ("") } })
        processor->process ({ .inputs = channels, .outputs = channels, .frames = frames, .tempo = tempo });

    EXPECT_EQ (parts().status.tempo, 90);
    EXPECT_EQ (processor->getbi (IntId::largestShortBlock), 300);
    EXPECT_FALSE (isLogged());
    processor->setbi (IntId::updateSampleRate, 44100);
    EXPECT_TRUE (isLogged());
    engineLogSetLevel (-1);
}

TEST (GainPadProgram, soundsTheSameInStretchesAsSampleBySample)
{
    const auto render = [] (int callLength)
    {
        AudioRig rig;
        rig.addKeys ({ { "ZEROLATENCY", "1" },
                       { "FADEOUTBYPASS", "0" },
                       { "PROCESSRATE", "5000" },
                       { "WORKBUFFER", "1" } });
        rig.addProgram ("Moving", kMovingPad + tag ("GAINDRYSOURCE", "IN_L") + externalStage (5), true);
        rig.boot();
        return rig.run (stereoNoise (5000), { callLength });
    };
    EXPECT_EQ (render (1), render (1000));
}

TEST (Gains, andStagesActInTheirOrder)
{
    struct Case
    {
        Keys keys;
        std::string sections;
        Pair expected; // for the inputs 0.25 and -0.125
    };
    const auto half = std::string ("-6.020599913279624");
    const auto dry = tag ("GAINDRYSOURCE", "ON") + tag ("GAINDRYFACTOR", half);
    const auto inTrim = tag ("GAINPADINTRIMSOURCE", trimOf (2)),
               outTrim = tag ("GAINPADOUTTRIMSOURCE", trimOf (4));
    const auto muteLeft = blender ("BLENDER1", "mute left");
    const Keys trimsDry { { "GAINDRYTRIMOUTCOMPENSATION", "1" } }, synced { { "GAINPADINTRIMSYNC", "1" } };

    const Case cases[] = {
        { {}, tag ("GAININ", half) + tag ("GAINPADOUT", half), { 0.0625, -0.03125 } },
        { {}, dry + tag ("GAINPADOUT", half), { 0.25, -0.125 } },
        { {}, dry + tag ("GAINPADIN", half) + tag ("GAINOUT", half), { 0.09375, -0.046875 } },
        { {}, dry + tag ("GAINDRYCOMPENSATION", "1"), { 0.25, -0.125 } },
        { { { "INVISIBLETRIMOUT", "1" } }, dry + tag ("GAINDRYCOMPENSATION", "1"), { 0.25, -0.125 } },
        { {}, dry + tag ("GAINDRYTYPE", "1"), { 0.375, -0.125 } },
        { {}, inTrim + outTrim, { 0.125, -0.0625 } },
        { { { "INVISIBLETRIMOUT", "1" } }, inTrim + outTrim, { 0.125, -0.0625 } },
        { synced, inTrim + outTrim, { 0.125, -0.0625 } },
        { {}, dry + outTrim, { 0.1875, -0.09375 } },
        { trimsDry, dry + outTrim, { 0.09375, -0.046875 } },
        { { *trimsDry.begin(), *synced.begin() }, dry + outTrim, { 0.09375, -0.046875 } },
        { {},
          tag ("GAINPADINTRIMLEFTSOURCE", trimOf (2)) + tag ("GAINPADINTRIMRIGHTSOURCE", trimOf (4)),
          { 0.5, -0.5 } },
        { {},
          tag ("GAINPADOUTTRIMLEFTSOURCE", trimOf (2)) + tag ("GAINPADOUTTRIMRIGHTSOURCE", trimOf (4)),
          { 0.125, -0.03125 } },
        { {}, dry + blender ("INPUTBLENDER1", "mono left"), { 0.375, 0.375 } },
        { {}, dry + muteLeft, { 0, -0.1875 } },
        { {}, dry + muteLeft + tag ("BLENDERASFIRST", "1"), { 0.125, -0.1875 } },
        { {}, dry + muteLeft + tag ("BLENDERBEFOREMETERS", "1"), { 0.125, -0.1875 } },
        { {}, dry + tag ("GAINPADOUT", "8.6272753") + tag ("CLIPPER", kKnee), { 0.677283, -0.4 } },
        { {}, dry + tag ("GAINPADIN", "10.1029996") + tag ("INPUTCLIPPER", kKnee), { 1.5 * 0.677283, -0.6 } },
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE (c.sections + testing::PrintToString (c.keys));
        AudioRig rig;
        rig.addKeys (c.keys);
        rig.keys["FADEOUTBYPASS"] = "0";
        rig.addProgram ("Gains", kGainPad + kTrimSignals + c.sections, true);
        rig.boot();

        const auto output = rig.outputFor (0.25, -0.125);
        EXPECT_NEAR (output[0], c.expected[0], 1e-6);
        EXPECT_NEAR (output[1], c.expected[1], 1e-6);
    }
}

TEST (Gains, trimsThatUndoEachOtherOvershootOnlyWhenTheyAreNotSynced)
{
    for (const bool synced : { false, true })
    {
        AudioRig rig;
        rig.keys["GAINPADINTRIMSYNC"] = std::to_string (synced);
        rig.addKernelProgram ("Trimmed", { 1 }, true,
                              kTrimSignals + tag ("GAINPADINTRIMSOURCE", trimOf (2))
                                  + tag ("GAINPADOUTTRIMSOURCE", trimOf (2)));
        rig.start();
        rig.outputFor (0.1, 0.1);

        double peak = 0;
        for (const auto position : { -0.99987779471, -0.99993889735 })
        {
            rig.processor->setbd (DoubleId::parameterPlainActive, position, element (1));
            const auto output = rig.run (constant (4096, 0.1, 0.1), { 512 })[0];
            peak = std::max (peak, std::ranges::max (output));
            EXPECT_NEAR (output.back(), 0.1, 1e-9);
        }
        EXPECT_NEAR (peak, synced ? 0.1 : 0.2, 1e-6);

        rig.processor->setbb (BoolId::bypass, true);
        EXPECT_NEAR (rig.outputFor (0.1, 0.1)[0], 0.1, 1e-9) << "the dry signal";
    }
}

TEST_F (BlockStepTest, aNewDrySourceIsHeardAtOnce)
{
    start();
    for (const auto& [source, output] : { std::pair { "ON", 0.5 }, { "OFF", 0.25 } })
    {
        processor->setbs (TextId::gainDrySource, source);
        EXPECT_EQ (outputFor (0.25, 0)[0], output);
    }
}

TEST (Blenders, areHeardByTheWetMeterOnlyWhenTheyComeBeforeIt)
{
    for (const auto& [key, isHeard] :
         { std::pair { "BLENDERBEFOREMETERS", true }, { "BLENDERASFIRST", false } })
    {
        AudioRig rig;
        rig.addProgram ("Muted", kGainPad + blender ("BLENDER1", "mute left") + tag (key, "1"), true);
        rig.start();
        EXPECT_EQ (rig.outputFor (0.5, 0)[0], 0);
        EXPECT_EQ (rig.signal (Signal::outMid) == -1, isHeard) << key;
    }
}

TEST (Feedback, comesRoundOneSubBlockLateWhateverTheCalls)
{
    struct Case
    {
        Keys keys;
        std::string sections;
        Pair first, second; // echoes of an impulse on the left
    };
    const Case cases[] = {
        { {}, "", { -0.25, 0 }, { 0.125, 0 } },
        { kZeroLatency, "", { -0.25, 0 }, { 0.125, 0 } },
        { kZeroLatency, tag ("FEEDBACKBIPOLAR", "1"), { 0.25, 0 }, { 0.125, 0 } },
        { kZeroLatency, tag ("FEEDBACKPINGPONG", "1"), { 0, 0.25 }, { 0.125, 0 } },
        { { { "FEEDBACKFORCEPINGPONG", "1" } }, tag ("FEEDBACKSOURCE", "-3"), { 0, 0.25 }, { 0.125, 0 } },
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE (c.sections);
        AudioRig rig;
        rig.addKeys (c.keys);
        rig.addKernelProgram ("Loop", { 1 }, true, tag ("FEEDBACKFACTOR", "50") + c.sections);
        rig.start();

        const auto delay = rig.processor->getbl (LongId::latency);
        auto expected = impulse (delay + 300, 0.5, 0);
        for (const int side : { 0, 1 })
        {
            expected[side][128] = c.first[side];
            expected[side][256] = c.second[side];
        }
        EXPECT_EQ (rig.run (impulse (delay + 300, 0.5, 0)), delayed (expected, delay));
    }
}

TEST_F (BlockStepTest, aDelayerInTheFeedbackLoopKeepsItsTime)
{
    addKeys ({ { "ZEROLATENCY", "1" }, { "FADEOUTBYPASS", "0" } });
    addKernelProgram ("Echo", { 1 }, true,
                      tag ("FEEDBACKFACTOR", "50") + tag ("FEEDBACKBIPOLAR", "1")
                          + tag ("DELAYER", tag ("DELAY", "10000")));
    start();

    // An overload mutes the loop for a moment only, and no echo outlives a bypass.
    outputFor (2, 2);
    processor->setbb (BoolId::bypass, true);
    processor->setbb (BoolId::bypass, false);

    auto expected = constant (1000, 0, 0);
    expected[0][441] = 0.5;
    expected[0][882] = 0.25;
    EXPECT_EQ (run (impulse (1000, 0.5, 0)), expected);
}

TEST_F (BlockStepTest, anOutputBeyondFullScaleIsReportedAndOneBeyondTheCeilingLimited)
{
    keys["REFRESHOVERFLOW"] = "2000000000";
    start();
    const auto isShown = [this]
    {
        processor->getbb (BoolId::pollMeters);
        return processor->getbb (BoolId::overloadShown);
    };

    outputFor (1, -1);
    EXPECT_FALSE (isShown());
    EXPECT_EQ (outputFor (0, -1.0000001)[1], -1.0000001);
    EXPECT_TRUE (isShown());
    EXPECT_NEAR (outputFor (20, 2)[0], 15.848932, 1e-6);

    parts().status.timedAt = nowInDays() - 1;
    EXPECT_FALSE (isShown());
}

TEST_F (BlockStepTest, metersShowInputAndOutputAndAreSignalsOfTheProgram)
{
    addKernelProgram ("Half", { 0.5 }, true, tag ("GAINOUT", "-20"));
    start();
    run (constant (150'000, 1, 0.1), { 512 });

    EXPECT_TRUE (processor->getbb (BoolId::pollMeters));
    EXPECT_FALSE (processor->getbb (BoolId::pollMeters));
    for (int meter = 0; const auto decibels : { 0.0, -20.0, -26.02, -46.02 })
        EXPECT_NEAR (processor->getbd (DoubleId::meterLevel, element (meter++)), decibels, 0.1);

    EXPECT_NEAR (signal (Signal::inRight), unitToBipolar (0.1), 0.01);
    EXPECT_NEAR (signal (Signal::outLeft), unitToBipolar (0.05), 0.01);
    EXPECT_NEAR (bipolarToUnipolar (signal (Signal::outMid)) / bipolarToUnipolar (signal (Signal::inMid)),
                 0.5, 0.01);

    processor->setbh (ShortId::meterType, -1);
    run (constant (50'000, 1, 1), { 512 });
    EXPECT_EQ (signal (Signal::inLeft), -1);
    EXPECT_EQ (signal (Signal::inMid), -1);
    EXPECT_GT (signal (Signal::outMid), -0.5);
}

const auto kFastFollower = tag ("EXP", "0") + tag ("MINATTACK", "30") + tag ("MAXATTACK", "30")
                           + tag ("MINRELEASE", "30") + tag ("MAXRELEASE", "30");

TEST (Followers, hearTheInputAsMuchEarlierAsTheProgramLooksAhead)
{
    const auto firstDucked = [] (const std::string& lookAhead)
    {
        AudioRig rig;
        rig.keys["PROGRAMRATE"] = "23";
        rig.keys["AHEADLENGTH"] = "3000";
        rig.addProgram (
            "Ducker",
            tag ("EVF1", kFastFollower) + lookAhead
                + tag ("A1", tag ("CONTROL", tag ("GAINPADFACTOR", "-20") + tag ("GAINPADSOURCE", "EVF1"))),
            true);
        rig.start();

        auto input = constant (3000, 0.001, 0.001);
        for (auto& side : input)
            std::fill (side.begin() + 1000, side.end(), 1.0);
        const auto output = rig.run (input)[0];
        return std::find_if (output.begin() + 1000, output.begin() + 1644,
                             [] (double x) { return x < 0.0009; })
               - output.begin();
    };
    EXPECT_EQ (firstDucked (""), 1644);
    EXPECT_NEAR (double (firstDucked (tag ("LOOKAHEAD", "2000"))), 1644 - 88, 3);
    EXPECT_NEAR (double (firstDucked (tag ("LOOKAHEADDISPLACEMENT", "2000000000"))), 1644 - 132, 3);
}

TEST_F (BlockStepTest, aSideChainReachesOnlyTheFollowersThatAskForIt)
{
    addProgram ("Keyed",
                kGainPad + tag ("EVF1", kFastFollower + tag ("SIDECHAIN", "1")) + tag ("EVF2", kFastFollower),
                true);
    start();
    EXPECT_TRUE (processor->getbb (BoolId::sideChainActive));

    const auto levels = [this]
    {
        for (int request = 0; request < 3; ++request)
        {
            auto main = constant (2048, 0.25, 0.25), key = constant (2048, 0.75, 0.75);
            void* const channels[] = { main[0].data(), main[1].data(), key[0].data(), key[1].data() };
            processor->process ({ .inputs = channels,
                                  .outputs = channels,
                                  .frames = 2048,
                                  .doublePrecision = true,
                                  .channels = 4 });
            processor->getbd (DoubleId::auxLevel, element (0, 0));
        }
        return Pair { dbToGain (processor->getbd (DoubleId::auxLevel, element (0, 0))),
                      bipolarToUnipolar (signal (Signal::evf2)) };
    };
    EXPECT_LT (largestDifference (levels(), Pair { 0.75, 0.25 }), 1e-6);

    processor->setbb (BoolId::sideChainRequest, false);
    EXPECT_LT (largestDifference (levels(), Pair { 0.25, 0.25 }), 1e-6);
}

TEST_F (BlockStepTest, aControllerMovesItsParameterAtOnceOrWithinTheNextBlock)
{
    keys["MIDICTRMIX2"] = "7";
    addProgram ("Played", kGainPad + tag ("MIX2", "-1"), true);
    start();
    const auto send = [this] (int value, int delay)
    { processor->setbi (IntId::midiEvent, 176 << 8 | 7 << 16 | value << 24, element (delay, 0)); };

    send (127, 0);
    EXPECT_EQ (signal (Signal::mix2), 1);
    send (0, 100'000);
    EXPECT_EQ (signal (Signal::mix2), 1);
    run (constant (512, 0, 0));
    EXPECT_EQ (signal (Signal::mix2), -1);
}

TEST (Modulation, goesOnAlikeWithoutAudioWhenItIsAdvanced)
{
    const auto lfoAfter = [] (bool withAudio)
    {
        AudioRig rig;
        rig.addKeys (kZeroLatency);
        rig.addProgram ("Moving", kMovingPad, true);
        rig.boot();
        for (int block = 0; block < 7; ++block)
            if (withAudio)
                rig.run (constant (100, 0, 0));
            else
                rig.processor->setbl (LongId::advanceModulation, 100);
        return rig.signal (Signal::lfo1);
    };
    EXPECT_GT (std::abs (lfoAfter (true)), 0.1);
    EXPECT_NEAR (lfoAfter (false), lfoAfter (true), 1e-9);
}

TEST_F (BlockStepTest, extraTicksComeOnRequestAndForAsManyMixCyclesAsAreSet)
{
    addKeys ({ { "ZEROLATENCY", "1" },
               { "PROGRAMRATE", "100000000" },
               { "MIXRATE", "10000" },
               { "MIXRATECYCLES", "2" } });
    addProgram (
        "Slow",
        tag ("MIX1", "-1")
            + tag ("LFO1", tag ("MINRATE", "3.3") + tag ("MAXRATE", "3.3") + tag ("RATEQUANTIZE", "1"))
            + tag ("A1", tag ("CONTROL", tag ("GAINPADFACTOR", "-20") + tag ("GAINPADSOURCE", "MIX1"))),
        true);
    start();
    const auto gainAfterMove = [this] (double position)
    {
        processor->setbd (DoubleId::parameter, position, element (0));
        return run (constant (441, 1, 1))[0].back();
    };

    EXPECT_EQ (gainAfterMove (1), 1);
    processor->setbv (CommandId::tickModulators);
    EXPECT_NEAR (gainAfterMove (1), 0.1, 1e-9);
    EXPECT_EQ (signal (Signal::lastOutput), 1);
    EXPECT_NEAR (signal (Signal::rateLfo1), unitToBipolar (3.0 / 24), 1e-9);

    processor->setbv (CommandId::restartMixRate);
    EXPECT_EQ (gainAfterMove (0), 1);
    EXPECT_NEAR (gainAfterMove (1), 0.1, 1e-9);
    EXPECT_NEAR (gainAfterMove (0), 0.1, 1e-9);
}

TEST_F (BlockStepTest, theLoadIsKnownAfterASecondOfAudioAndForgottenOnTheDryRoute)
{
    addKernelProgram ("Unit", { 1 }, true);
    boot();
    run (constant (40'000, 0, 0));
    EXPECT_EQ (parts().cpuLoad.block.secondsPerSample(), 0);

    run (constant (5000, 0, 0));
    EXPECT_GT (parts().cpuLoad.convolution.secondsPerSample(), 0);

    processor->setbb (BoolId::bypass, true);
    run (constant (1, 0, 0));
    EXPECT_EQ (parts().cpuLoad.convolution.secondsPerSample(), 0);
}
} // namespace
