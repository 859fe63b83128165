// The engine variables that are real numbers: getbd, setbd and getad.
// The notes beside them are explained in engine/variables/variable_ids.h.
#pragma once

#include <cstdint>

namespace vorlan
{
enum class DoubleId : std::int32_t
{
    // The program; gains are linear
    gainPadIn = 0,
    gainPadOut = 1,
    gainIn = 3,
    gainOut = 4,
    programMemory = 5, // always 0
    feedbackFactor = 8,
    gainDryFactor = 12,
    crossfadeCurve = 14,          // 0 for none
    elementFadeOut = 150,         // [element] microseconds
    elementLongestFadeOut = 151,  // [element] microseconds
    elementRequestedLength = 159, // [element, set] microseconds
    elementLongestLength = 160,   // [element, set] microseconds
    elementLength = 161,          // [element, set] microseconds
    signalValue = 357,            // [signal]

    // Modulators
    lfoRateQuantize = 92,      // [LFO]
    lfoPhase = 93,             // [LFO] degrees
    lfoRateLowerLimit = 94,    // [LFO]
    lfoRateUpperLimit = 95,    // [LFO]
    lfoMinRate = 96,           // get only; [LFO]
    lfoMaxRate = 97,           // get only; [LFO]
    lfoNewMinRate = 98,        // set only; [LFO]
    lfoNewMaxRate = 99,        // set only; [LFO]
    funOperandA = 106,         // [FUN]
    funOperandB = 107,         // [FUN]
    evfOutputBalance = 113,    // get only; [EVF]
    evfNewOutputBalance = 120, // set only; [EVF]
    evfAttackMinimum = 122,    // [EVF]
    evfAttackMaximum = 123,    // [EVF]
    evfReleaseMinimum = 124,   // [EVF]
    evfReleaseMaximum = 125,   // [EVF]
    evfFilterFrequency = 259,  // [EVF] Hz
    dnmRange = 131,            // [DNM]
    dnmGainPad = 132,          // [DNM]
    envLevel = 134,            // [ENV, segment]
    envFirstAmount = 135,      // [ENV]
    envSecondAmount = 136,     // [ENV]
    prmBarFill = 199,          // [PRM] 1 at most
    prmDisplayValue = 200,     // [PRM]
    prmOperandA = 208,         // [PRM]
    prmOperandB = 209,         // [PRM]
    prmMinValue = 214,         // [PRM]
    prmMaxValue = 215,         // [PRM]
    prmBarMinValue = 216,      // [PRM]
    prmBarMaxValue = 217,      // [PRM]

    // Host parameters, all by [parameter]. "Base" and the mirror are value slot 0, the auxiliary value is in
    // no slot, and the others use the current one.
    parameter = 155,          // normalised
    parameterBase = 156,      // normalised
    parameterBaseQuiet = 193, // normalised; a set raises no flag
    parameterPlain = 188,
    parameterBasePlain = 189,
    parameterPlainActive = 190,     // set only
    parameterBasePlainActive = 191, // set only
    parameterAuxiliary = 235,
    parameterMirror = 292, // set only; normalised

    // Meters, in dB
    routedMeterLevel = 219, // [meter]
    meterLevel = 348,       // [meter]
    auxLevel = 263,         // [AUX control, EVF or negative for the control itself]

    // Settings and the processor
    lookAhead = 19,     // microseconds
    tempo = 34,         // beats per minute
    dspBufferTime = 36, // microseconds
    ledSpeed = 275,
    secondsSinceConstruction = 412,
    resizeValue = 557,

    // A server's hub
    memberLevel = 413, // [member]
    recordLevel = 461, // [record]
    infoX1 = 462,      // [info]
    infoX2 = 463,      // [info]
};
} // namespace vorlan
