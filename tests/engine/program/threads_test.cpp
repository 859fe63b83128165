// Programs whose ticks, edits, saves and stretch jobs run on several threads.
#include "tests/engine/program/program_rig.h"
#include "tests/engine/runtime/threads/on_threads.h"

#include <gtest/gtest.h>

namespace
{
using namespace vorlan;
using namespace test;

TEST (ProgramThreads, twoProgramsShareABusWhoseEntriesAreBeingReset)
{
    ProgramRig writer, reader ({ .lookAheadSamples = 0 }, writer.bank);
    writer.addWave ("k.wav", { 1, 0.5 });
    reader.addExampleFiles();
    ASSERT_TRUE (writer.load ("CON1{ SYNC=1 A=0.25 } " + leafElement ("H1", "SYNC=0", { "k.wav" })));
    ASSERT_TRUE (reader.load ("CON1{ SYNC=1 TARGET=BUS1 } "
                              + leafElement ("H1", "", { "unit.wav" }, "SYNCBEGIN=0 SYNCEND=1")));

    const Samples impulse { 1, 0, 0 }, whole { 1, 0.5, 0 };
    std::atomic<bool> isOver { false };
    onThreads (3,
               [&] (int thread)
               {
                   for (int round = 0; thread == 0 && round < 200; ++round)
                   {
                       reader.tick();
                       const auto heard = reader.play (impulse);
                       const auto value = reader.signal ("BUS1");

                       // Silence, the kernel, or a fade between the two.
                       EXPECT_TRUE (heard[0] >= 0 && heard[0] <= 1 && heard[1] >= 0 && heard[1] <= 0.5
                                    && heard[2] == 0);
                       EXPECT_TRUE (value == 0.25 || value == 0) << value;
                   }

                   if (thread == 0)
                       isOver = true;
                   for (; ! isOver; std::this_thread::yield())
                       thread == 1 ? writer.tick() : writer.bank->resetEntries ({ 0, 1 });
               });

    writer.tick();
    reader.tick();
    EXPECT_EQ (reader.play (impulse), whole);
    EXPECT_EQ (reader.signal ("BUS1"), 0.25);
}

TEST (ProgramThreads, aProgramIsEditedAndLoadedWhileItsStretchWorkerIsBusy)
{
    ProgramRig rig ({ .stretchFadeMicroseconds = 0, .stretchTailMicroseconds = 0 });
    rig.addWave ("k.wav", noise (4000, 1));
    const auto keys = "MIX1=0 TMS1{ A=MIX1 BMIN=0.5 BMAX=2 } "
                      + leafElement ("H1", "SYNC=0 OT1{ LENGTH=2000 } OT2{}", { "k.wav" });

    for (int round = 0; round < 8; ++round)
    {
        ASSERT_TRUE (rig.load ((round % 2 == 0 ? "FORCEHYBRID=1 " : "SMOOTH=1 ") + keys));
        const auto startJob = [&] (double position)
        {
            rig.setMix (1, position);
            rig.tick();
        };

        startJob (0.5);
        EXPECT_TRUE (rig.program.reloadElement (0, 0, 500));
        startJob (-0.5);
        EXPECT_TRUE (rig.program.setElementFadeOut (0, 100));
        startJob (1);
        rig.program.selectElementVariant (0, 0);
        EXPECT_NE (rig.kernel(), noise (500, 1));

        // A ratio of 1 gives the file back, whatever the edits met.
        startJob (0);
        rig.program.selectElementVariant (0, 0);
        EXPECT_EQ (rig.kernel(), noise (500, 1));
        startJob (0.25);
    }
}

TEST (ProgramThreads, aSaveAndASecondCallerOfTheTrimsRunBesideTheTick)
{
    ProgramRig rig;
    rig.addExampleFiles();
    ASSERT_TRUE (rig.load (everySectionProgram));
    const auto text = rig.save();

    std::atomic<bool> isOver { false };
    onThreads (2,
               [&] (int thread)
               {
                   for (int round = 0; thread == 0 && round < 10; ++round)
                   {
                       EXPECT_EQ (rig.save(), text);
                       rig.program.inputTrimGain();
                   }

                   if (thread == 0)
                       isOver = true;
                   while (! isOver)
                   {
                       rig.program.feedEnvelopeFollowers (0.5, 0.5, 0.5, 0.5, false);
                       rig.tick();
                       rig.program.inputTrimGain();
                   }
               });
}
} // namespace
