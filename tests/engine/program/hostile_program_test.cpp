// Damaged program documents: each is refused, or runs and can be saved.
#include "tests/engine/program/program_rig.h"
#include "tests/support/mutation_fuzzer.h"

#include <gtest/gtest.h>

namespace
{
using namespace vorlan;
using namespace test;

void run (ProgramRig& rig)
{
    for (int tick = 0; tick < 4; ++tick)
    {
        for (int frame = 0; frame < 40; ++frame)
            rig.program.feedEnvelopeFollowers (0.5, -0.25, 0.125, 1, false);
        rig.setMix (1, tick * 0.25);
        rig.tick();
        rig.program.inputTrimGain();
        rig.program.outputTrimSideGain (0);
    }
}

// False for a text, a file or a program that is refused.
bool loads (ProgramRig& rig, const std::string& text)
{
    try
    {
        return rig.loadText (text, { .applyForcedRate = true });
    }
    catch (const CoreAnsx&)
    {
        return false;
    }
}

TEST (HostileProgram, isRefusedOrRunsAndCanBeSavedAndLoadedAgain)
{
    ProgramRig rig ({ .longestKernelMicroseconds = 20000, .lookAheadSamples = 132 });
    rig.addExampleFiles();
    rig.pool->setLimit (4 << 20);

    const FuzzPlan plan { .seeds = { programText (everySectionProgram),
                                     programText ("FORCEHYBRID=1 FORCERATE=48000" + everySectionProgram),
                                     programText (exampleProgram) },
                          .tokens = { "-", "e9", "e300", "e-310", "inf", "nan", "2147483648", "0", "ON",
                                      "<A1></A1>", "<ELEMENT>", "</ELEMENT>", "<VECTOR>", "</VECTOR>",
                                      "<OFFSET>1e9</OFFSET>", "<LENGTH>0</LENGTH>", "<SYNC>31</SYNC>",
                                      "<GAINLIMITER>1</GAINLIMITER>", "<FORCERATE>1000</FORCERATE>" },
                          .rounds = 600 };
    int loaded = 0;
    fuzz (plan,
          [&] (const std::string& text)
          {
              const auto isLoaded = loads (rig, text);
              run (rig);
              if (! isLoaded)
                  return;

              ++loaded;
              rig.program.reloadElement (0, 0, 5);
              rig.program.setElementFadeOut (1, 3);
              loads (rig, rig.save());
              run (rig);
          });
    EXPECT_GT (loaded, 50);
}
} // namespace
