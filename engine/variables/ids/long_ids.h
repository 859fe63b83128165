// The engine variables that are 32-bit lengths, times and rates: getbl and setbl.
// The notes beside them are explained in engine/variables/variable_ids.h.
#pragma once

#include <cstdint>

namespace vorlan
{
enum class LongId : std::int32_t
{
    // The program
    programSampleRate = 6,    // Hz
    programLookAhead = 7,     // microseconds
    programRate = 10,         // microseconds
    firstVectorRate = 28,     // Hz
    secondVectorRate = 29,    // Hz
    tailLength = 61,          // samples
    elementTimedLength = 149, // [element] samples
    evfMinAttack = 114,       // [EVF] samples
    evfMaxAttack = 115,       // [EVF] samples
    evfMinRelease = 117,      // [EVF] samples
    evfMaxRelease = 118,      // [EVF] samples
    envTime = 137,            // [ENV, segment] samples
    wheelParameter = 83,      // set only
    advanceModulation = 281,  // set only; samples

    // Delays, in samples
    latency = 49,
    rackLatency = 431,      // set only; no processor keeps it
    rackOffset = 432,       // the same
    rackTotalLatency = 445, // of the core alone

    // Settings
    rateConversion = 30,
    configuredProgramRate = 52, // microseconds
    guiRate = 65,
    forceOffset = 70,
    dspBlockLength = 71,
    configuredDspBlockLength = 236,
    lengthLimit = 158, // [0: "LTIMED", 1: "LFREQD"]
    guiFeedbackRate = 328,
    guiFeedbackQuantizedRate = 329,
};
} // namespace vorlan
