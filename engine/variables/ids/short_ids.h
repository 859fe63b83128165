// The engine variables that are 16-bit numbers: getbh, setbh and getah.
// The notes beside them are explained in engine/variables/variable_ids.h.
#pragma once

#include <cstdint>

namespace vorlan
{
enum class ShortId : std::int32_t
{
    // Units
    maxUnits = 43,         // "HDIMMAX"
    unitLimit = 54,        // "HDIM"
    programUnitLimit = 55, // the program's "HDIM"
    unitCount = 75,
    optimisationLevel = 50, // "OTIMED"
    defaultAlgorithm = 51,  // "OFREQD"
    crossfadeType = 74,     // -1 for none

    // The program
    evfDetector = 112,   // [EVF]
    dnmType = 129,       // [DNM]
    dnmRatioCurve = 130, // [DNM] 0 for none
    envCurve = 138,      // [ENV, segment]
    programGroup = 314,
    requestSlot = 498, // a get clears it
    requestGate = 532,

    // Host parameters and MIDI
    parameterTag = 194,       // [parameter] its PRM, or -1
    parameterDirection = 220, // [parameter 0 to 7]
    midiMapEntry = 179,       // set only; [status, controller]
    selectMidiSlot = 180,     // set only

    // The processor's place in its instance
    row = 270,
    column = 536,
    routingInput = 271,
    routingOutput = 272,
    routingCell = 441,
    instanceNumber = 278,
    messageStatus = 221,
    propertySkinCount = 303,

    // Settings
    fastBoot = 21,
    fontColour = 32,
    loaderPriority = 38,
    exportAudioQuality = 45,
    meterType = 48,
    logLevel = 73,
    forColumn = 251,
    setupCount = 265,
    knobControl = 268,
    expansions = 269,
    expandedAuxs = 274,
    routingChannels = 301,
    disableParallelVarsBatch = 336,
    inputChannels = 356,
    carbonChannels = 538,

    // The core and the panel's handle
    shownInstance = 305,
    instanceCount = 306,
};
} // namespace vorlan
