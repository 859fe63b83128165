// The engine variables that are 32-bit counts and numbers: getbi, setbi and getai.
// The notes beside them are explained in engine/variables/variable_ids.h.
#pragma once

#include <cstdint>

namespace vorlan
{
enum class IntId : std::int32_t
{
    // Rates and blocks
    sampleRate = 44,       // Hz
    updateSampleRate = 66, // set only; Hz
    hostSampleRate = 78,   // set only; Hz
    ringLength = 69,
    workerThreshold = 84, // set only
    hostBlockLength = 294,
    subBlockLength = 295,
    largestShortBlock = 297,
    processingLoad = 166, // [time meter] percent

    // Programs
    currentLocation = 67,
    selectProgram = 88,    // set only; location
    refreshLocation = 299, // -1 unless the program has "FORCEGUIREFRESH"
    saveLocation = 383,    // -2 while booting
    chunkMode = 480,       // set only
    bootStep = 145,
    evfFilterOrder = 260, // [EVF]

    // Host parameters and MIDI
    turnWheel = 82,       // set only
    parameterSteps = 178, // set only; [parameter]
    midiEvent = 186,      // set only; [delay, channel]; the message's four bytes, lowest first
    midiSlotStatus = 182,
    midiSlotController = 183,
    midiSlotSource = 184,
    midiSlotRawValue = 185,

    // Libraries, listings and the combination index
    nextLocation = 168,         // [from, step]
    nextMatchingLocation = 169, // [from, step]
    matchCategories = 172,      // acts
    matchTopCategories = 173,   // acts
    changeSearchLevel = 174,    // acts; [levels]
    selectCategoryChild = 245,  // set only; [level]
    categoryChildCount = 246,
    selectPresetCategoryChild = 321, // set only; [level]
    presetCategoryChildCount = 322,
    presetCount = 316,
    locationOfName = 507, // of the name in TextId::nameToLocate: a preset's, where there are presets
    listingCount = 239,
    mergeSkinCount = 313,
    dataFolderCount = 343,
    combinationEntry = 287, // set only; [offset, group]

    // The process
    poolBytes = 85,
    poolPeakBytes = 86,
    analysisBytes = 257, // always 0
    processId = 391,

    // Settings
    defaultModifier = 331,
    zoomModifier = 332,
    pexoraRacks = 384,
    pexoraFirstChannel = 400, // from 0
    pexoraLastChannel = 401,  // from 0
    dlvrPeriod = 424,
    dlvrTime = 425,
    dlThreshold = 428,
    dlWindow = 429,
    chunkType = 478,
    discoveryPeriod = 485,
    discoveryReplication = 486,
    presetsMenuType = 506,
    dynamicRateConversionType = 529,

    // A server's session and hub
    registerClient = 358, // set only
    serverInstanceCount = 362,
    serverLoad = 363,
    serverSecondLoad = 364,
    serverPoolBytes = 365,
    serverProcessId = 395,
    memberCount = 376,
    hubChangeCount = 381,
    memberInstance = 377,   // [member]
    memberKind = 380,       // [member]
    memberSerial = 382,     // [member]
    instancePosition = 404, // [instance]
    moveInstance = 405,     // set only; [instance]
    currentNumber = 447,
    mappedNumber = 460,     // [number]
    infoA1 = 448,           // [info]
    infoA2 = 449,           // [info]
    infoA3 = 476,           // [info]
    infoB1 = 451,           // [info]
    infoC1Low = 464,        // [info]
    infoC1High = 465,       // [info]
    infoNumber = 467,       // [info, key]
    linkInfos = 452,        // set only; [info, option]
    unlinkInfos = 453,      // set only; [info]
    checkInfo = 454,        // [a1, option]
    infoOfB2 = 475,         // [b2]
    recordOfInfos = 455,    // [info, info]
    recordValueA = 457,     // [record]
    recordValueB = 458,     // [record]
    recordValueCOrD = 459,  // [record, D]
    entryOfInfo = 468,      // get: [info, entry]
    storeEntryRecord = 468, // set
    entryOfValues = 469,    // [third, second]
    infoOfEntry = 470,      // [entry, option]
    pairValue = 473,        // [info, key]
    nextServerPort = 489,
};
} // namespace vorlan
