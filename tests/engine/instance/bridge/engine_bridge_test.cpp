// The bridge, its start record and its queue of requests.
#include "engine/instance/bridge/engine_bridge.h"

#include "tests/engine/instance/bridge/recording_engine.h"
#include "tests/engine/runtime/log/captured_log.h"
#include "tests/support/allocation_watch.h"

#include <gtest/gtest.h>

#ifndef _WIN32
#include <unistd.h>
#endif

namespace vorlan
{
namespace
{
using namespace std::chrono_literals;
using Lines = test::RecordingEngine::Lines;
using Loads = test::RecordingEngine::Loads;
using enum PreampProgram;

TEST (EngineStartRecord, keepsAtMostOneEffectObjectAndPassesOtherCodesToIt)
{
    test::RecordingEngine engine;
    EngineStartRecord record (engine.factory());
    record.sampleRate = 48000;
    record.blockSize = 256;

    EXPECT_FALSE (record.command (512));
    EXPECT_FALSE (record.command (371));

    EXPECT_TRUE (record.command (511));
    EXPECT_FALSE (record.command (511));
    EXPECT_TRUE (record.command (371));
    EXPECT_FALSE (record.command (372));

    EXPECT_TRUE (record.command (512));
    EXPECT_EQ (engine.calls(), (Lines { "open 00", "rate 48000", "block size 256", "attach", "close" }));
    EXPECT_TRUE (record.command (511));
}

TEST (ProgramRequests, anEqualRequestStillWaitingGivesUpItsPlace)
{
    struct Case
    {
        std::vector<PreampProgram> pushed, taken;
    };

    for (const auto& c : { Case { { x1, off, x1 }, { off, x1 } }, Case { { x8, x8, x8 }, { x8 } },
                           Case { { x16, x8, x4, x2, x1, off, x4 }, { x16, x8, x2, x1, off, x4 } } })
    {
        ProgramRequests requests;
        for (const auto program : c.pushed)
            requests.push (program);
        for (const auto program : c.taken)
            EXPECT_EQ (requests.take(), program);

        EXPECT_FALSE (requests.push (c.pushed.back())) << "it is the last that was asked for";
        EXPECT_TRUE (requests.push (x2));
        EXPECT_EQ (requests.take(), x2) << "something was left";
    }
}

TEST (ProgramRequests, areServedOnlyWhenTheTakerComesBackForMore)
{
    ProgramRequests requests;
    requests.push (x1);
    EXPECT_FALSE (requests.waitUntilServed (platform::Deadline (1)));
    requests.take();
    EXPECT_FALSE (requests.waitUntilServed (platform::Deadline (1)));

    const std::jthread taker ([&] { EXPECT_EQ (requests.take(), std::nullopt); });
    EXPECT_TRUE (requests.waitUntilServed (platform::Deadline (60'000)));
    requests.close();
}

struct Bridge : testing::Test
{
    test::RecordingEngine engine;
    std::atomic<int> changes { 0 };
    std::unique_ptr<VorlanAPIstatic> bridge = VorlanAPIstatic::create (
        0, "/plug-ins/", [this] { ++changes; },
        { .factory = engine.factory(), .longestWait = 60s, .pauseAfterShutdown = 0ms });
};

TEST_F (Bridge, startsTheEngineOnceAndHearsOfABootDuringTheStart)
{
    engine.latency = 77;
    EXPECT_EQ (bridge->getLatency(), 0);
    EXPECT_EQ (engine.calls(), Lines {});

    bridge->startEngine();
    bridge->startEngine();
    engine.report (EngineOpcode::booted); // A second report changes nothing.

    EXPECT_EQ (engine.calls(),
               (Lines { "open /plug-ins/ORVANTHELIUM.XML", "rate 0", "block size 1024", "attach" }));
    EXPECT_TRUE (bridge->isBooted());
    EXPECT_EQ (changes, 1);
    EXPECT_EQ (bridge->getLatency(), 77);
}

TEST_F (Bridge, printsEveryReportButTakesOnlyOpcode2ForTheBoot)
{
    engine.bootsDuringCreation = false;
    bridge->startEngine();

    testing::internal::CaptureStdout();
    for (const auto opcode : { 6, 8, -1 })
        engine.report (EngineOpcode (opcode));
    const auto printed = testing::internal::GetCapturedStdout();

    EXPECT_TRUE (printed.starts_with (">>> opcode ")) << printed;
    for (const auto* text :
         { " 6 - message iCbeanbootedprog\n", " 8 - message (null)\n", " -1 - message (null)\n" })
        EXPECT_NE (printed.find (text), printed.npos) << printed;
    EXPECT_FALSE (bridge->hasBootEnded());

    std::thread reporter ([this] { engine.report (EngineOpcode::booted); });
    EXPECT_TRUE (bridge->waitForBoot() && bridge->isBooted());
    reporter.join();
}

#ifndef _WIN32
TEST_F (Bridge, aPipeThatNobodyReadsHoldsNoReportUp)
{
    constexpr int moreThanItHolds = 2000, patienceInSeconds = 60;
    bridge->startEngine();

    int ends[2];
    ASSERT_EQ (pipe (ends), 0);
    std::fflush (stdout);
    const int usualOutput = dup (STDOUT_FILENO);
    dup2 (ends[1], STDOUT_FILENO);

    alarm (patienceInSeconds); // ends this program when a report blocks
    for (int i = 0; i < moreThanItHolds; ++i)
        engine.report (EngineOpcode::open);
    alarm (0);

    close (ends[0]);
    engine.report (EngineOpcode::open); // A write would end this program too.

    dup2 (usualOutput, STDOUT_FILENO);
    close (usualOutput);
    close (ends[1]);
}
#endif

TEST_F (Bridge, handsOnTheNextProgramOnlyWhenTheLastLoadHasEnded)
{
    engine.loads = Loads::endWhenTold;
    bridge->startEngine();
    bridge->loadProgram (x1);
    ASSERT_EQ (engine.programs (1), Lines { "Pre X1" });

    EXPECT_EQ (test::allocationsDuring (
                   [this]
                   {
                       for (const auto program : { x8, x1, off, x8 })
                           bridge->loadProgram (program);
                   }),
               0);
    std::this_thread::sleep_for (20ms);

    for (std::size_t ended = 1; ended <= 3; ++ended)
    {
        ASSERT_EQ (engine.programs (ended).size(), ended);
        EXPECT_EQ (test::allocationsDuring ([this] { engine.report (EngineOpcode::batchExecuted); }), 0)
            << "if one failed, the next program would wait for ever";
        EXPECT_EQ (changes, 1 + int (ended));
    }
    EXPECT_EQ (engine.programs (4), (Lines { "Pre X1", "Pre X1", "Pre Off", "Pre X8" }));
}

TEST_F (Bridge, goesOnAtOnceAfterARefusalAndReportsTheNextLoadOnce)
{
    engine.loads = Loads::refusedAsPlaying;
    bridge->startEngine();
    for (const auto program : { x2, x4, x16 })
        bridge->loadProgram (program);
    ASSERT_EQ (engine.programs (3), (Lines { "Pre X2", "Pre X4", "Pre X16" }));

    engine.loads = Loads::endAtOnce;
    bridge->loadProgram (off);
    engine.programs (4);
    EXPECT_EQ (changes, 2);
    EXPECT_TRUE (bridge->waitForPrograms());
    EXPECT_FALSE (bridge->isDamaged());
}

TEST_F (Bridge, noticesAProgramThatHasNotComeToPlayAndKeepsTheEngine)
{
    engine.loads = Loads::refused;
    const test::CapturedLog log (1);
    bridge->startEngine();
    bridge->loadProgram (x1);

    ASSERT_TRUE (bridge->waitForPrograms());
    EXPECT_TRUE (bridge->isDamaged());
    EXPECT_EQ (log.lines(), test::Lines { "***ERROR***> Pre X1 was asked for, but Init plays" });
    EXPECT_EQ (changes, 2);
    EXPECT_NE (bridge->effect(), nullptr);
}

TEST_F (Bridge, aFailedBootEndsEveryWaitAndLeavesNoEngine)
{
    engine.bootsDuringCreation = false;
    engine.latency = 64;
    bridge->startEngine();
    bridge->loadProgram (x1);

    const std::jthread reporter ([this] { engine.reportFailure(); });
    EXPECT_TRUE (bridge->waitForPrograms() && bridge->waitForBoot());
    EXPECT_TRUE (bridge->isDamaged() && ! bridge->isBooted());
    EXPECT_EQ (bridge->effect(), nullptr);
    EXPECT_EQ (bridge->getLatency(), 0);
    EXPECT_EQ (engine.programs (0), Lines {});
}

TEST_F (Bridge, shutsDownInTheMiddleOfALoadAndDropsWhatStillWaits)
{
    engine.loads = Loads::endWhenTold;
    bridge->startEngine();
    bridge->loadProgram (x1);
    engine.programs (1);
    bridge->loadProgram (x8);

    bridge->shutdownEngine();

    EXPECT_EQ (engine.calls().back(), "close");
    EXPECT_EQ (engine.programs (0), Lines { "Pre X1" });
    EXPECT_EQ (bridge->effect(), nullptr);
}

TEST_F (Bridge, theLastOfManyRequestsIsTheLastLoad)
{
    engine.loads = Loads::refused;
    bridge->startEngine();
    for (int i = 0; i < 20000; ++i)
        bridge->loadProgram (i % 2 == 0 ? x1 : x8);
    bridge->loadProgram (x4);

    auto loaded = engine.programs (1);
    for (auto count = loaded.size(); loaded.size() >= count && loaded.back() != "Pre X4";)
        loaded = engine.programs (count = loaded.size() + 1);

    bridge->shutdownEngine();
    EXPECT_EQ (engine.programs (0).back(), "Pre X4");
}

TEST (BridgeStart, anEngineThatCannotBeMadeIsAFailedBootAndIsNotTriedAgain)
{
    int tries = 0, changes = 0;
    const EngineFactory failing = [&] (auto&) -> std::unique_ptr<EngineEffect>
    {
        ++tries;
        throw std::bad_alloc();
    };
    const auto bridge = VorlanAPIstatic::create (0, "/", [&] { ++changes; },
                                                 { .factory = failing, .pauseAfterShutdown = 24h });

    bridge->startEngine();
    bridge->startEngine();
    EXPECT_EQ (std::pair (tries, changes), std::pair (1, 1));
    EXPECT_TRUE (bridge->hasBootEnded() && bridge->isDamaged());
    EXPECT_EQ (bridge->effect(), nullptr);
}

TEST (BridgeStart, aStartThatUsedUpTheLongestWaitLeavesTimeForTheBoot)
{
    test::RecordingEngine engine;
    engine.bootsDuringCreation = false;
    const EngineFactory slow = [&] (auto& record)
    {
        std::this_thread::sleep_for (100ms);
        return engine.factory() (record);
    };
    const auto bridge = VorlanAPIstatic::create (
        0, "/", [] {}, { .factory = slow, .longestWait = 100ms, .pauseAfterShutdown = 0ms });

    const auto before = std::chrono::steady_clock::now();
    bridge->startEngine();
    EXPECT_FALSE (bridge->waitForBoot());
    EXPECT_GE (std::chrono::steady_clock::now() - before, 190ms);
}

TEST (BridgeShutdown, pausesOnlyAfterTheLastEngineOfTheProcess)
{
    test::RecordingEngine first, last;
    const auto bridge = VorlanAPIstatic::create (0, "/", [] {}, { .factory = last.factory() });

    // A pause in either of these would outlast the test's time limit.
    VorlanAPIstatic::create (0, "/", [] {}, { .pauseAfterShutdown = 24h })->shutdownEngine();
    bridge->startEngine();
    VorlanAPIstatic::create (0, "/", [] {}, { .factory = first.factory(), .pauseAfterShutdown = 24h })
        ->startEngine();

    const auto before = std::chrono::steady_clock::now();
    bridge->shutdownEngine();
    EXPECT_GE (std::chrono::steady_clock::now() - before, 490ms);
}
} // namespace
} // namespace vorlan
