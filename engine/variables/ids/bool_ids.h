// The engine variables that are truth values: getbb, setbb and getab.
// The notes beside them are explained in engine/variables/variable_ids.h.
#pragma once

#include <cstdint>

namespace vorlan
{
enum class BoolId : std::int32_t
{
    // Boot, standby and the flow of audio
    fastBootInForce = 22, // "FASTBOOT", and no installer overlay was merged
    booting = 46,
    bootPending = 342, // the same; at core level, of any slot
    standby = 53,
    bypass = 258,            // set: fades into standby or out of it
    refreshPending = 60,     // cleared by reading
    processedSincePoll = 63, // cleared by reading
    pollMeters = 81,         // acts; true when the program has played since the last poll
    pollFirstMeters = 349,   // the same; of slot 0 alone
    bootStep = 144,          // set: one step, or with true all of them
    bootStepWasFirst = 146,
    bootStepWasLast = 147,
    bootStepResult = 148,
    completeBoot = 530,  // acts
    overloadShown = 218, // as of the last poll
    workerHandOff = 25,
    threaded = 26,
    sideChainRequest = 254, // set only
    sideChainActive = 255,
    sideChainUnwanted = 335,
    rateDiffersFromConfigured = 326,

    // Batches, loads and state
    runBatchStep = 226, // acts; true when the batch is over
    programReady = 264,
    skinChoiceHidden = 304,
    pluginProgram = 307, // the loaded location holds a hosted setup
    hostedSetupChanged = 309,
    controllerAttached = 312,
    takeRateConversionRequest = 337, // acts
    libraryReload = 373,
    libraryReloadDue = 375,
    testLibraryReload = 528, // acts
    locationLoaded = 374,    // cleared by reading
    shortLoad = 560,         // cleared by reading
    marked = 399,            // can only be raised
    controllerless = 372,    // set only; no processor keeps it
    loadFinished = 407,
    filesLoadedOrIdle = 410,
    routingFound = 440,
    applyListFile = 495,            // acts
    reloadListFile = 526,           // acts, alike
    chunkOption = 499,              // set only
    chunkFirstLazyForcedRate = 516, // set only
    refreshLastChunk = 531,         // acts
    channelFunctionsChanged = 540,
    takeChannelFunctionsChanged = 542, // cleared by reading
    resizeValues = 557,

    // The program
    programPacked = 2,
    programRateFromProgram = 11,
    selectCrossfade = 14, // acts; [curve, negative for none]; false when it takes a reload
    forceOt2 = 23,
    invisibleThread = 24,
    hybridMode = 27,
    rateDiffers = 31,
    monoMode = 33,
    unitCondition = 42, // always false
    programNameChanged = 58,
    programHasAux = 263,
    programNoEdit = 525,
    algorithmUsable = 157,       // [algorithm]
    unitUsesLengthSet = 162,     // [unit, set]
    elementSideRequest = 165,    // set only; [element]
    funOperandAIsConstant = 108, // [FUN]
    funOperandBIsConstant = 109, // [FUN]
    prmShown = 196,              // [PRM]
    prmOperandAIsConstant = 206, // [PRM]
    prmOperandBIsConstant = 207, // [PRM]

    // Host parameters and MIDI
    parameterUsesSecondSlot = 154,   // [parameter]
    parameterSelectSecondSlot = 187, // set only; [parameter]
    parameterActive = 192,           // [parameter]
    parameterChanged = 397,          // getab only: its value differs from its auxiliary value
    midiReceived = 59,               // cleared by reading
    midiSlotLearning = 181,

    // Libraries and the combination index
    categoryIsLeaf = 248,
    presetCategoryIsLeaf = 325,
    combinationHasItem = 289, // [item]
    combinationsEnabled = 290,

    // Settings
    scanBoot = 20,
    fastBoot = 21,
    noDrop = 35,
    autoThread = 37,
    fullPageSet = 41,     // "MODE"
    fineProgramRate = 57, // "UP"
    legacyStereoChannel = 256,
    coreH = 266,
    noBypass = 273,
    forceInternal = 279,
    ghost = 280,
    syncOffset = 282,
    hasMixRate = 284,
    zeroLatency = 296,
    autoHostBuffer = 297,
    dataInContainer = 298, // the data path is a ".V2S"
    lazyLoading = 330,
    trueDummy = 334,
    mvcParameters = 338,
    lazyScanMenu = 346,
    browser = 347,
    settings = 350,
    disableLedSpeed = 370,
    extPresetDisable = 371,
    pexoraClient = 379,
    pexoraServer = 394,
    pexoraBanks = 420,
    roundSequence = 438,
    serverBackupAddress = 439,
    editVdsp = 443, // get only
    lazyLoadControl = 515,
    manualPriority = 518,
    disableBitmapPriority = 520,
    disableButtonPriority = 521,
    enableAltShortcut = 522,
    dynamicRateConversion = 524,
    chunkAddOnSetup = 527,
    columnMode = 534,
    carbonCopy = 537,
    dynamicChannelFunctions = 539,
    connectRemoteEngine = 523, // no processor answers it

    // The core and the panel's handle
    rackSilent = 392,         // set only
    rackDelayOnly = 434,      // set only
    remote = 398,             // true only through a link
    reorderSlots = 442,       // acts
    applyGridOrder = 535,     // acts
    instanceSelectable = 443, // set only
    popupChanged = 496,       // cleared by reading

    // A server's session and hub
    raiseSessionPriority = 367, // acts
    sessionAttached = 402,
    memberSolo = 385,              // [member]
    memberBypassed = 386,          // [member]
    memberSwitch = 435,            // [member]
    memberSoloOn = 387,            // acts; [member]
    memberSoloOff = 388,           // acts; [member]
    memberMuteOn = 389,            // acts; [member]
    memberMuteOff = 390,           // acts; [member]
    memberSwitchOn = 436,          // acts; [member]
    memberSwitchOff = 437,         // acts; [member]
    memberLoadFinished = 406,      // [member]
    memberFilesLoadedOrIdle = 411, // [member]
    memberAttached = 552,          // [-, position]
    storeInfo = 448,               // acts; [info, a1]
    recordFlag = 456,              // [record]
    hubCommand = 472,              // acts; [value, type]
    pairFlag = 474,                // [info, key]
    testInfo = 553,                // [info]
    entryFlag = 554,               // [entry]
    probeNextServer = 492,         // acts
};
} // namespace vorlan
