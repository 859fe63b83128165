// A real engine from its boot to its end: reports, state, several processors, and threads.
#include "engine/instance/bridge/engine_bridge.h"
#include "tests/engine/instance/shipped/shipped_content.h"
#include "tools/engine/running_engine.h"

#include <gtest/gtest.h>

#include <cmath>

namespace test
{
namespace
{
using namespace vorlan;
using Reports = std::vector<EngineOpcode>;

double saturated (double sample)
{
    return sample / std::sqrt (1 + std::pow (10, -6.0 / 10) * sample * sample);
}

double halfThrough (RunningEngine& engine)
{
    return engine.process ({ std::vector (400, 0.5), std::vector (400, 0.0) })[0][200];
}

std::string listOf (std::string_view program)
{
    return "<SETUP><PROGRAM><SEQUENCE>0.0</SEQUENCE><FILENAME>Init.xml</FILENAME></PROGRAM>"
           "<PROGRAM><SEQUENCE>1</SEQUENCE><FILENAME>"
           + std::string (program) + "</FILENAME><LOAD>1</LOAD></PROGRAM></SETUP>";
}

// Two processors, one behind the other, that both boot into "Pre X1".
void writeTwoSetups (const ContentCopy& content)
{
    content.writeConfiguration ("Two.XML", "<SETUPS>2</SETUPS><SETUPROMNAME>Two.xml</SETUPROMNAME>");
    content.write (kEngineFiles + "Lists/Two.xml", listOf ("X1.xml"));
    content.write (kEngineFiles + "Lists/Two2.xml", listOf ("X1.xml"));
}

TEST (EngineLife, reportsItsOpenItsBootAndEveryLoad)
{
    RunningEngine engine (kShippedFolder);
    EXPECT_EQ (engine.takeReports(),
               (Reports { EngineOpcode::open, EngineOpcode::booted, EngineOpcode::bootedProgram }));

    for (const auto* program : { "Pre X1", "Pre Off" })
    {
        EXPECT_TRUE (engine.load (program));
        EXPECT_FALSE (engine.load (program));
        EXPECT_FALSE (engine.load ("Pre X3"));
        EXPECT_EQ (engine.takeReports(),
                   (Reports { EngineOpcode::bootedProgram, EngineOpcode::batchExecuted }));
    }
}

TEST (EngineLife, aSecondSlaveOnOneRecordCarriesOnWithTheFirstOnesCore)
{
    SharedEvent booted;
    EngineStartRecord record (createEngine);
    record.engineFolder = kShippedFolder;
    record.configurationName = kConfigurationName;
    record.blockSize = 1024;
    record.context = &booted;
    record.callback = [] (void* event, std::int16_t opcode)
    {
        if (EngineOpcode (opcode) == EngineOpcode::booted)
            static_cast<SharedEvent*> (event)->signal();
        return true;
    };

    CoreRef<EngineCore> firstCore;
    for (int round = 0; round < 2; ++round, booted.reset())
    {
        ASSERT_TRUE (record.command (EngineStartRecord::kCreateEffect));
        EXPECT_EQ (record.effect()->getLatency(), 64) << "also during the boot";
        ASSERT_TRUE (booted.wait (10'000));
        EXPECT_TRUE (record.command (int (BoolId::zeroLatency)));
        EXPECT_EQ (record.engineCore, firstCore.isSet() ? firstCore : firstCore = record.engineCore);
        EXPECT_EQ (record.effect()->programName(), "Pre Off");

        EXPECT_TRUE (record.command (EngineStartRecord::kDestroyEffect));
        EXPECT_EQ (record.controller, nullptr);
    }
}

TEST (EngineLife, itsChunkTakesTheProgramToAnotherEngine)
{
    RunningEngine first (kShippedFolder), second (kShippedFolder);
    first.load ("Pre X1");
    second.effect().setChunk (first.effect().getChunk());

    EXPECT_EQ (second.programName(), "Pre X1");
    EXPECT_NEAR (halfThrough (second), saturated (0.5), 1e-9);
    EXPECT_TRUE (second.load ("Pre Off"));
}

// As shipped, a program is not loaded again when the rate changes.
TEST (EngineLife, programsAndChunksAreLoadedForTheRateThatTheHostHasNow)
{
    RunningEngine first (kShippedFolder), second (kShippedFolder);
    first.load ("Pre X1");
    const auto chunk = first.effect().getChunk();

    second.effect().setSampleRate (96000);
    second.effect().setChunk (chunk);
    EXPECT_EQ (second.core().getbl (LongId::secondVectorRate), 96000);
    EXPECT_EQ (second.core().getbi (IntId::sampleRate), 96000);

    second.effect().setSampleRate (48000);
    EXPECT_TRUE (second.load ("Pre Off"));
    EXPECT_EQ (second.core().getbl (LongId::secondVectorRate), 48000);
}

TEST (EngineLife, twoSetupsPlayOneBehindTheOtherAndLoadTogether)
{
    const ContentCopy content;
    writeTwoSetups (content);
    RunningEngine engine (content.path(), "Two.XML");

    EXPECT_EQ (engine.effect().latency(), 128);
    EXPECT_NEAR (halfThrough (engine), saturated (saturated (0.5)), 1e-9);
    EXPECT_TRUE (engine.load ("Pre Off"));
    EXPECT_EQ (halfThrough (engine), 0.5);
}

TEST (EngineLife, aProgramThatIsASetupBringsItsProcessorsAlsoFromAChunk)
{
    const ContentCopy content;
    writeTwoSetups (content);
    content.writeConfiguration ("Host.XML", "<VIRELPLUGINPATH>" + content.path() + "</VIRELPLUGINPATH>");
    content.write (kEngineFiles + "Lists/X2.xml", listOf ("Two.vcp"));

    RunningEngine engine (content.path(), "Host.XML"), recalled (content.path(), "Host.XML");
    engine.load ("Pre X2");
    recalled.effect().setChunk (engine.effect().getChunk());

    for (auto* host : { &engine, &recalled })
    {
        EXPECT_EQ (host->core().slotCount(), 3);
        EXPECT_NEAR (halfThrough (*host), saturated (saturated (0.5)), 1e-9);
    }
}

// Runs blocks of a constant until it is destroyed.
template <typename Effect>
std::jthread playInto (Effect& effect)
{
    return std::jthread (
        [&effect] (std::stop_token stop)
        {
            for (; ! stop.stop_requested(); platform::sleepMilliseconds (1))
            {
                std::array<std::array<float, 256>, 4> samples;
                std::ranges::for_each (samples, [] (auto& channel) { channel.fill (0.5f); });
                float* channels[] { samples[0].data(), samples[1].data(), samples[2].data(),
                                    samples[3].data() };
                effect.processReplacing (channels, channels, 256);
                ASSERT_LE (std::abs (samples[0].back()), 1);
            }
        });
}

TEST (EngineLife, thirtyTwoEndAtAnyMomentAndReportNothingAfterwards)
{
    const auto live = [] (int milliseconds)
    {
        std::atomic<bool> isGone { false };
        auto bridge = VorlanAPIstatic::create (0, kShippedFolder, [&] { EXPECT_FALSE (isGone); },
                                               { .pauseAfterShutdown = std::chrono::milliseconds (0) });
        bridge->startEngine();
        {
            const auto audio = playInto (*bridge->effect());
            const platform::Deadline end (milliseconds);
            for (int turn = 0; turn == 0 || end.millisecondsLeft() > 0; ++turn)
            {
                bridge->loadProgram (turn % 2 == 0 ? PreampProgram::x8 : PreampProgram::x1);
                platform::sleepMilliseconds (std::min (5, end.millisecondsLeft()));
            }
        }

        EXPECT_FALSE (bridge->isDamaged());
        bridge.reset();
        isGone = true;
        platform::sleepMilliseconds (20);
    };

    std::vector<std::jthread> instances;
    for (int round = 0; round < 8; ++round)
        for (const int milliseconds : { 0, 10, 50, 200 })
            instances.emplace_back (live, milliseconds);
}

// A block that meets a processor's lock is dry, so none of this may take it. As shipped, the first refresh
// comes only after four seconds.
TEST (EngineLife, ticksRefreshesAndRefusedRequestsAreNeverHeard)
{
    RunningEngine calm (kShippedFolder), busy (kShippedFolder);
    for (auto* engine : { &calm, &busy })
    {
        ASSERT_TRUE (engine->load ("Pre X8"));
        engine->settle();
    }

    std::atomic<bool> isDone { false };
    const std::jthread routine (
        [&]
        {
            for (int tick = 0; tick < 200; ++tick)
            {
                EXPECT_FALSE (busy.controller().loadProgram (busy.programName(), 1));
                const CoreLock::Hold held (busy.controller().lock());
                busy.controller().tick();
            }
            isDone = true;
        });

    for (bool isLastRound = false; ! isLastRound;)
    {
        isLastRound = isDone;
        StereoSamples expected { std::vector (256, 0.5), std::vector (256, 0.0) }, heard = expected;
        calm.play (expected, 32);
        busy.play (heard, 32);
        ASSERT_EQ (heard, expected);
    }
}

TEST (EngineLife, audioRunsBesideTypedCallsChunksReordersAndLoads)
{
    RunningEngine engine (kShippedFolder);
    auto& core = engine.core();
    const std::function<void()> jobs[] {
        [&] { core.getbb (BoolId::reorderSlots); },
        [&] { EXPECT_FALSE (core.getck (false).isEmpty() || core.getck (true).isEmpty()); },
        [&] { core.setbs (TextId::meta, core.getbs (TextId::programName), element (0)); },
        [&] { engine.effect().setParameter (0, 1 - engine.effect().getParameter (0)); },
        [&] { EXPECT_EQ (engine.effect().latency(), 64); },
    };

    {
        const auto audio = playInto (engine.effect());
        std::vector<std::jthread> callers;
        for (const auto& job : jobs)
            callers.emplace_back (
                [&job] (std::stop_token stop)
                {
                    for (; ! stop.stop_requested(); platform::sleepMilliseconds (2))
                        job();
                });

        for (const auto* program : { "Pre X8", "Pre Off", "Pre X2", "Pre X1" })
            EXPECT_TRUE (engine.load (program));
    }
    EXPECT_NEAR (halfThrough (engine), saturated (0.5), 1e-9);
}
} // namespace
} // namespace test
