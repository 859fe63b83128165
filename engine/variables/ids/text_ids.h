// The engine variables that are texts: getbs and setbs.
// The notes beside them are explained in engine/variables/variable_ids.h.
#pragma once

#include <cstdint>

namespace vorlan
{
enum class TextId : std::int32_t
{
    // The program
    programName = 56,
    programDescription = 64,
    programVendor = 339,
    programText = 176, // [text 0 to 7]
    feedbackSource = 9,
    gainDrySource = 13,
    lookAheadSource = 39,
    programMemory = 5,
    programDocument = 68, // acts
    suggestedFileName = 76,
    locationFileName = 87, // get: [location]
    programFileName = 87,  // set
    signalName = 357,      // [signal]
    propertySkin = 267,    // [number]

    // Modulators
    lfoSource = 89,                // get only; [LFO]
    lfoNewSource = 100,            // set only; [LFO]
    lfoShape = 90,                 // [LFO]
    lfoPhaseSource = 91,           // [LFO]
    funFunction = 103,             // [FUN]
    funSourceA = 110,              // get only; [FUN]
    funSourceB = 111,              // get only; [FUN]
    funOperandA = 104,             // set only; [FUN]
    funOperandB = 105,             // set only; [FUN]
    evfAttackSource = 116,         // [EVF]
    evfReleaseSource = 119,        // [EVF]
    evfDynamicAttackSource = 252,  // [EVF]
    evfDynamicReleaseSource = 253, // [EVF]
    evfFilterSource = 261,         // [EVF]
    dnmInputSource = 126,          // [DNM]
    dnmThresholdSource = 127,      // [DNM]
    dnmRatioSource = 128,          // [DNM]
    envActivationSource = 139,     // [ENV]
    envDeactivationSource = 140,   // [ENV]
    envLevelSource = 141,          // [ENV]
    envModulationSource = 142,     // [ENV]
    prmPreLabel = 197,             // [PRM]
    prmLabel = 198,                // [PRM]
    prmPreUnit = 201,              // [PRM]
    prmPostUnit = 202,             // [PRM]
    prmUnit = 203,                 // [PRM]
    prmFunction = 204,             // [PRM]
    prmOperandA = 210,             // [PRM]
    prmOperandB = 211,             // [PRM]

    // Host parameters, all by [parameter]
    parameterOwnLabel = 152,
    parameterOwnUnit = 153,
    parameterLabel = 229, // its PRM's, if it has one
    parameterDisplay = 230,
    parameterUnit = 231,

    // The program library
    locationName = 167,        // [location]
    locationDescription = 177, // [location]
    locationExtraText = 232,   // [location]
    locationPath = 308,        // [location]
    locationVendor = 340,      // [location]
    locationVendorName = 341,  // [location]
    locationCategory = 175,    // [location, level]
    matchedName = 170,         // get: [entry]
    newLocationCategory = 170, // set: [location, level]
    searchText = 171,          // set only; [level]
    categoryName = 247,
    categoryDisplayName = 249,
    categoryLabel = 250,
    categoryTree = 262,
    locationDocument = 353, // set only
    nameToLocate = 507,     // set only
    setupText = 494,        // set only; applies it
    listFileName = 495,     // set only
    loadList = 559,         // set only; [bank]

    // The preset library
    presetName = 317,     // [location]
    presetDocument = 318, // [location]
    presetCategoryTree = 319,
    presetCategoryName = 323,
    presetCategoryDisplayName = 324,

    // Batches and messages
    bootStatus = 145,
    messageLine = 221, // [line]
    batchMessage = 226,
    storeKey = 223,
    storeValue = 224, // under the key

    // Routing, by [channel function] where it says so
    channelFunction = 276, // [channel function]
    channelOperandA = 277, // [channel function]
    channelOperandB = 354, // [channel function]
    channelOperandC = 355, // [channel function]
    channelOperandD = 444, // [channel function]
    routingName = 440,     // "NULL" unless BoolId::routingFound

    // Folders and files
    dataPath = 72,
    moduleFolder = 519,
    configurationPath = 359,
    addOnFolder = 493,
    setupFolder = 15,
    programFolder = 16,
    vectorFolder = 17,
    programFolderAtBoot = 101, // answers while booting too
    vectorFolderAtBoot = 102,
    setupRomName = 18,
    pluginFolder = 368,
    engineFolder = 418,
    dlvrFolder = 423,
    dlPresetFolder = 426,
    userPresetPath = 497,
    persistentPath = 555,
    skinPath = 62,
    skinName = 310,
    alternativeSkinFolder = 291,
    alternateSkinFile = 293,
    mergeSkin = 313, // [add-on]
    patchText = 286,
    dataFolder = 343,              // [entry]
    addDataFolder = 344,           // set only
    removeDataFolder = 345,        // set only
    listingFolder = 237,           // set only
    listingPattern = 238,          // set only
    listingSubFolderPattern = 240, // set only; no listing has sub-folders
    listingName = 239,             // [entry]
    importName = 233,              // set only
    importContainer = 234,         // set only

    // The processor and its settings
    engineVersion = 47,
    configuredEngineVersion = 419,
    magic = 77,
    vendor = 302,
    memoryLastCategory = 508,
    diskPageText = 40,     // "NULL" after the boot
    firstSpareText = 163,  // always empty
    secondSpareText = 164, // always empty
    poolBytes = 85,
    analysisBytes = 257,
    saveName = 383,
    group = 408,
    resizeName = 556,
    serverAddress = 227,
    serverPort = 228,
    engineServerAddress = 360,
    engineServerPort = 361,
    discoveryAddress = 481,
    discoveryPort = 482,
    discoveryName = 483,
    discoveryNameSuffix = 484,
    discoveryNextAddress = 490,
    discoveryNextPort = 491,
    remoteEngineAddress = 508, // as the core reads it
    remoteEnginePort = 509,    // no processor answers it

    // The core
    analysisProgram = 427,
    meta = 430,       // [0 to 4] empty when unset
    storedMeta = 433, // [0 to 4] "0" when unset
    popupMenu = 496,  // [0 to 4]

    // A server's session and hub
    serverVersion = 366,
    memberName = 378,         // [member]
    instanceEffect = 393,     // [instance]
    instanceLabel = 404,      // [instance]
    instanceGroup = 409,      // [instance]
    textForNumber = 446,      // [number]
    otherTextForNumber = 477, // [number]
    infoText1 = 450,          // [info]
    infoText2 = 467,          // [info, key]
    infoText3 = 471,          // [info]
    hubList = 466,
    hubListOf = 558, // [number]
    serverRing = 487,
    nextServerAddress = 488,
};
} // namespace vorlan
