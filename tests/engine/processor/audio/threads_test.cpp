// A processor's audio beside threads that load, poll and edit.
#include "tests/engine/processor/audio/audio_fixture.h"

#include <functional>
#include <set>
#include <thread>

namespace
{
using namespace vorlan;
using namespace test;

// Plays one endless signal, and keeps all that went in and came out.
struct Performance
{
    Performance (AudioRig& audioRig, Stereo loop, std::vector<int> callLengths)
        : rig (audioRig), material (std::move (loop)), lengths (std::move (callLengths))
    {
    }

    void playOnce()
    {
        const auto played = rig.run (material, lengths);
        latencies.insert (rig.processor->getbl (LongId::latency));
        for (const int side : { 0, 1 })
        {
            input[side].insert (input[side].end(), material[side].begin(), material[side].end());
            output[side].insert (output[side].end(), played[side].begin(), played[side].end());
        }
    }

    // Plays from before the action begins until it has ended.
    void playBeside (const std::function<void()>& action)
    {
        std::atomic<bool> isOver { false };
        playOnce();
        std::jthread other (
            [&]
            {
                action();
                isOver = true;
            });
        while (! isOver)
        {
            playOnce();
            platform::sleepMilliseconds (1);
        }
    }

    AudioRig& rig;
    const Stereo material;
    const std::vector<int> lengths;
    Stereo input, output;
    std::set<int> latencies; // all that were reported meanwhile
};

TEST (ProgramChange, betweenTwoNeutralProgramsPassesEveryBit)
{
    for (const auto& [zeroLatency, delay] : { std::pair { "1", 64 }, { "0", 708 } })
    {
        AudioRig rig;
        rig.useShippedKeys();
        rig.addKeys ({ { "ZEROLATENCY", zeroLatency },
                       { "DSPBUFFER", delay == 64 ? "1024" : "512" },
                       { "FADEINBYPASS", "20000" } });
        const auto pad = rig.addProgram ("Pad", kGainPad, true);
        const auto kernel = rig.addKernelProgram ("Kernel", { 1 });
        auto& processor = rig.boot();
        const auto padChunk = processor.getck (false);

        const auto byBatch = [&] (int location) {
            rig.runBatch ("READPROGRAM", { { "NEWPROGRAM", std::to_string (location) } });
        };
        const std::pair<std::function<void()>, std::string> changes[] = {
            { [&] { byBatch (kernel); }, "Kernel" },
            { [&] { rig.select (pad); }, "Pad" },
            { [&] { rig.select (kernel); }, "Kernel" },
            { [&] { processor.setck (padChunk); }, "Pad" },
        };

        Performance performance (rig, stereoNoise (40'488), { 1, 7, 480, 40'000 });
        for (const bool beside : { true, false })
            for (const auto& [change, name] : changes)
            {
                beside ? performance.playBeside (change) : change();
                performance.playOnce();
                EXPECT_EQ (rig.programName(), name);
                EXPECT_TRUE (processor.getbb (BoolId::processedSincePoll));
            }
        EXPECT_EQ (performance.latencies, std::set { delay });
        EXPECT_EQ (largestDifference (performance.output, delayed (performance.input, delay)), 0);
    }
}

TEST (ProgramChange, waitsForTheFadeToDrySoThatNothingJumps)
{
    AudioRig rig;
    rig.addKeys ({ { "FADEINBYPASS", "20000000" },
                   { "FADEOUTBYPASS", "100000" } }); // fades of 4,096, and a long patience
    const auto half = rig.addKernelProgram ("Half", { 0.5 }, true);
    const auto quarter = rig.addKernelProgram ("Quarter", { 0.25 });
    rig.start();
    rig.outputFor (1, 1);

    Performance performance (rig, constant (488, 1, 1), { 1, 7, 480 });
    for (const int location : { quarter, half, quarter })
        performance.playBeside (
            [&]
            {
                rig.select (location);
                platform::sleepMilliseconds (5);
            });
    for (int round = 0; round < 11; ++round)
        performance.playOnce();

    const auto& heard = performance.output[0];
    EXPECT_EQ (heard.front(), 0.5);
    EXPECT_EQ (std::ranges::max (heard), 1);
    EXPECT_EQ (heard.back(), 0.25);
    for (std::size_t i = 1; i < heard.size(); ++i)
        ASSERT_LT (std::abs (heard[i] - heard[i - 1]), 2e-4) << i;
}

TEST (RestingCallers, neverDisturbTheAudio)
{
    for (const auto& keys : { kZeroLatency, kBusyWorker })
    {
        AudioRig rig;
        rig.addKeys (keys);
        rig.addKernelProgram ("Half", { 0.5 }, true, tag ("MIX1", "0") + tag ("EVF1", tag ("EXP", "4")));
        rig.start();
        auto& processor = *rig.processor;

        Performance performance (rig, stereoNoise (1024), { 512 });
        performance.playBeside (
            [&]
            {
                for (const platform::Deadline end (150); end.millisecondsLeft() > 0;)
                {
                    processor.setbv (CommandId::evaluateAllPrms);
                    processor.setbi (IntId::updateSampleRate, 44100);
                    processor.setbi (IntId::hostSampleRate, 44100);
                    processor.setbi (IntId::hostBlockLength, 512);
                    processor.setbi (IntId::workerThreshold, rig.parts().units.workerThreshold);
                    processor.setbv (CommandId::updateExternalDelay);
                    processor.setbv (CommandId::tickModulators);
                    processor.getbb (BoolId::pollMeters);
                    processor.getbb (BoolId::refreshPending);
                    processor.getbi (IntId::processingLoad, element (0));
                    processor.getbd (DoubleId::auxLevel, element (0, 0));
                    processor.getbl (LongId::tailLength);
                    processor.getck (false);
                    processor.getck (true);
                }
            });
        const auto delay = processor.getbl (LongId::latency);
        EXPECT_EQ (largestDifference (performance.output, delayed (performance.input, delay, 0.5)), 0);
    }
}

TEST (UnitEdits, runBesideTheAudioAndTheWorker)
{
    for (const auto& keys : { kZeroLatency, Keys { { "THREADS", "1" }, { "THREADSMINDIM", "64" } } })
    {
        AudioRig rig;
        rig.addKeys (keys);
        rig.keys["FADEOUTBYPASS"] = "0";
        rig.addKernelProgram ("Smooth", noise (2000, 3), true,
                              tag ("SMOOTH", "1") + tag ("FEEDBACKFACTOR", "1") + externalStage (8));
        auto& processor = rig.boot();

        Performance performance (rig, stereoNoise (1024, 0.01), { 512 });
        performance.playBeside (
            [&]
            {
                for (std::int16_t round = 0; round < 12; ++round)
                    for (const std::function<void()>& edit :
                         std::initializer_list<std::function<void()>> {
                             [&] { processor.setbh (ShortId::optimisationLevel, round % 2 ? 3 : 20); },
                             [&] { processor.setbh (ShortId::unitLimit, round % 3); },
                             [&] { processor.getbb (BoolId::selectCrossfade, element (round % 4 - 1)); },
                             [&] {
                                 processor.setbd (DoubleId::elementLength, 9000 + 900 * round,
                                                  element (0, round % 2));
                             },
                             [&] { processor.setbd (DoubleId::elementFadeOut, 100 * round, element (0)); },
                             [&] { processor.setbi (IntId::workerThreshold, round % 2 ? 64 : 4096); },
                             [&] { processor.setbi (IntId::updateSampleRate, round % 2 ? 44100 : 48000); },
                             [&] { processor.setbv (CommandId::updateExternalDelay); },
                             [&] { processor.setbv (CommandId::refreshUserParameters); },
                             [&] { processor.setbv (CommandId::resetBuffers); },
                             [&] { processor.setbh (ShortId::meterType, round); },
                             [&] { processor.setbb (BoolId::bypass, round % 4 == 0); } })
                    {
                        edit();
                        platform::sleepMilliseconds (1);
                    }
            });
        for (int round = 0; round < 3; ++round)
            performance.playOnce();

        EXPECT_TRUE (std::ranges::all_of (performance.output[0],
                                          [] (double sample) { return std::abs (sample) < 2; }));
        EXPECT_GT (std::ranges::max (rig.run (performance.material, { 512 })[0]), 0.05);
    }
}
} // namespace
