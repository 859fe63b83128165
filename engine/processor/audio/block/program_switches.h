// Which parts of the block step the adopted program uses.
#pragma once

#include <atomic>
#include <cstdint>

namespace vorlan
{
class ProgramChain;

// The block step reads them, so they change under a pause only.
struct ProgramSwitches
{
    // Sets all switches but pacingOff for a program that has just been loaded.
    void adopt (const ProgramChain&, std::int32_t lookAheadSamples);

    // Sets only the look-ahead, after an edit of LOOKAHEAD.
    void adoptLookAhead (const ProgramChain&);

    bool silent = false, gainPad = false;
    bool feedbackOn = false, feedbackDelayOn = false, dryGainBound = false;
    bool inputTrim = false, inputSideTrim = false, outputTrim = false, outputSideTrim = false;

    std::int32_t programLatency = 0; // the kernels' pre-delay

    // The followers look ahead by the displacement and a Control's share of the range, in samples. The room
    // is what the input ring holds of the future.
    double lookAheadRange = 0, lookAheadDisplacement = 0;
    std::int32_t lookAheadRoom = 0;

    std::atomic<bool> pacingOff { false }; // any thread may read it
};
} // namespace vorlan
