// The audio thread allocates nothing, whatever it meets.
#include "tests/engine/processor/audio/audio_fixture.h"
#include "tests/support/allocation_watch.h"

namespace
{
using namespace vorlan;
using namespace test;

TEST (AudioThread, allocatesNothingInFadesQualityChangesAndItsOwnTypedCalls)
{
    const auto everything = tag ("SMOOTH", "1") + tag ("FEEDBACKFACTOR", "20") + tag ("GAINDRYSOURCE", "MIX1")
                            + tag ("MIX1", "0.5") + tag ("EVF1", tag ("EXP", "4"))
                            + tag ("DELAYER", tag ("DELAY", "9000")) + tag ("CLIPPER", tag ("FUN", "tanhmys"))
                            + tag ("BLENDER1", tag ("FUN", "spread")) + externalStage (16);

    for (const auto& keys : { Keys(), kZeroLatency, kBusyWorker })
    {
        AudioRig rig;
        rig.addKeys (keys);
        rig.addKeys ({ { "EXPORTAUDIOQUALITY", "4" },
                       { "FADEINBYPASS", "20000" },
                       { "FADEOUTBYPASS", "50000" },
                       { "EXTDELAYCOMPENSATION", "64" } });
        rig.addKernelProgram ("Everything", noise (3000, 3), true, everything);
        auto& processor = rig.boot();
        auto signal = stereoNoise (512);

        const auto play = [&]
        {
            for (int block = 0; block < 60; ++block)
            {
                rig.parts().gate.setStandbyFlag (block >= 30 && block < 35);
                processor.setbd (DoubleId::parameter, block / 60.0, element (0));
                processor.setbi (IntId::midiEvent, 176 << 8 | 127 << 16, element (block % 2, 0));
                processor.setbl (LongId::advanceModulation, 300);
                processor.setbl (LongId::rackLatency, processor.getbl (LongId::latency));
                rig.call (signal[0].data(), signal[1].data(), block % 3 == 0 ? 100 : 512,
                          block % 8 < 4 ? 0 : 4);
            }
        };
        EXPECT_EQ (allocationsDuring (play), 0) << testing::PrintToString (keys);
    }
}
} // namespace
