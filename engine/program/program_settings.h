// What the processor's configuration says about all of its programs.
#pragma once

#include "engine/runtime/text/engine_string.h"

namespace vorlan
{
struct ProgramSettings
{
    int lastElement = 10;              // HDIMMAX: the number of the last Hn, and the index of a hybrid's tail
    CoreString vectorSubPath = {};     // stands before every file name
    int longestKernelMicroseconds = 0; // LFREQD; below 1 it is a second
    int lookAheadSamples = 0;          // shared between the pre-delay and the followers' look-ahead

    // Host parameters 9 and 10 are MIX9 and MIX10 in place of the input and the output gain.
    bool mix9 = false, mix10 = false;

    bool disableEvf = false, disableSideChain = false;
    bool forceDirac = false; // H1's kernels become a unit impulse, all others silence

    int stretchFadeMicroseconds = 200000; // TMSXFADE
    int stretchFadeCurve = 2;             // CONVXFADESMOOTH
    int stretchTailMicroseconds = 200000; // TMSTRIMEND
};
} // namespace vorlan
