// A processor's settings: one member for each key of the configuration, named like it, with its default.
#pragma once

#include "engine/documents/keywords/constant_texts.h"
#include "engine/runtime/text/engine_string.h"

#include <atomic>
#include <cstdint>

namespace vorlan
{
constexpr bool isUsableSampleRate (std::int32_t hertz)
{
    return hertz >= 1 && hertz <= 1'000'000;
}

// Any thread may read and write the flags and numbers. Of the texts, only setupRomName, skinName and
// routingRomName change after the construction: programLock guards those. Times are in microseconds.
struct ProcessorSettings
{
    using Flag = std::atomic<bool>;
    using Short = std::atomic<std::int16_t>;
    using Int = std::atomic<std::int32_t>;
    using Number = std::atomic<double>;
    using Text = CoreString;

    // Boot and loading.
    Flag fastBoot = false, scanBoot = true, frozenBoot = false, lazyLoading = false, noDrop = false;
    Short oTimed = 3;  // the optimisation level
    Short oFreqd = 20; // the default algorithm
    Int lTimed = 10'000, lFreqd = 1'000'000;

    // Buffers, in samples. dspBuffer stays as it was given: BlockSizes has the length in force.
    Int dspBuffer = 8192, hostBuffer = 8192, workBuffer = 32'000, maxBuffer = 0;
    Short maxBufferHint = 1, kalvQuadFactor = 4;
    Flag autoHostBuffer = false;
    Short hDim = 1;     // how many elements play at most
    Short hDimMax = 10; // the last unit

    // Latency.
    Flag zeroLatency = false, partitionedLatency = false, preserveOffset = false;
    Int forceOffset = -1, aheadLength = 3000;
    Int addDelayCompensation = 0, extDelayCompensation = 0; // samples

    // Rates.
    Int programRate = 3000, processRate = 0, mixRate = -1, mixRateCycles = 0, exportAudioQuality = 1;
    Flag fixedQuality = false;
    Int rateConversion = 0, dynamicRateConversionType = 3;
    Flag dynamicRateConversion = false, disableForceRate = false, forcedRateKhz = false;
    Int forceInitRate = 0; // Hz; without the key, the rate that the processor was given
    Short defaultRateKhz = -1;
    Number bpmDefault = 120; // beats per minute; the key gives thousandths

    // Threads.
    Int threads = 0, threadsMinDim = 2048, ippThreads = 1;
    Flag autoThread = true;

    // Bypass, fades and levels.
    Int fadeOutBypass = 500'000, fadeInBypass = 100'000, refreshOverflow = 10'000'000;
    Number gainBypass = 1; // linear; the key gives dB
    Number protectionDb = 24;
    Flag noBypass = false;
    Short meterType = 2;
    Int convXFade = 10'000, convXFadeSmooth = 2, tmsXFade = 200'000, tmsTrimEnd = 200'000;

    // Logging.
    Short logLevel = -1; // DL4
    Flag forceLog = false;

    // Folders and files. DataPaths has what follows from them.
    Text dataPath = "C:\\VorlanTempRepository\\", magic = texts::none;
    Text programSubPath = "", vectorSubPath = "", setupSubPath = "", propertySubPath = "";
    Text virelSubPath = "", virelPluginSubPath = "", virelPluginPath = "", dlVrSubPath = "";
    Text skinSubPath = "", dictionarySubPath = "", cacheSubPath = "", routingSubPath = "", addonSubPath = "";
    Text presetSubPath = "", presetSubPathRootName = "", dlPresetSubPath = "";
    Text engineSubPath = "", engineVersion = "";
    Text skinName = "", skinBodyName = "", alternativeSkinName = "", alternateSkinName = "";
    Text mergeSkinRootName = "", mergeSkinSubPath = "";
    Text userPresetPath = "", userPresetSubPath = "", userPresetName = "", persistentPath = "";
    Text setupRomName = "", dictionaryRomName = texts::nullKeyword, routingRomName = texts::nullKeyword;
    Text memoryLastCategory = "";

    // The program library.
    Flag cache2ndLevel = false, cacheCsv = false, noCategoryTruncation = false;
    Int cache2ndLevelCompactionThreshold = 0;
    Flag vectorSubPathPrioritary = false, extPresetDisable = false;

    // Programs.
    Flag mix9 = false, mix10 = false, freezeResources = false, conditionalInputAdjust = false;
    Flag disableSideChain = false, disableEvf = false, forceDirac = false;
    Flag ghost = false, disableGhostOptimizations = false;
    Flag feedbackForcePingPong = false, invisibleTrimOut = false;
    Flag gainDryTrimOutCompensation = false, gainPadInTrimSync = false;
    Flag skipDuplicates = false, dynamicChanFun = false;
    Flag optimisticLoadFeedback = false, lazyLoadControl = false;

    // Chunks and batches.
    Flag keepSequence = false, noMemory = false, forceNoMemory = false;
    Flag chunkIgnore = false, chunkIgnoreLazy = false, chunkAddonSetup = false;
    Flag chunkFirstLazyForcedRate = true, lazyOptimization = false, addonReplaceRecall = false;
    Int chunkType = 0, presetsMenuType = 1;
    Flag presetsNotSelectedProgram = false;

    // Channels, and the place in a rack.
    Short inputChannels = -1, processChannels = -1, routingChannels = -1, carbonChannels = -1;
    Short row = -1, col = -1; // a routing document replaces them by those of its cell
    Short midiChannel = -1, disableParallelVarsBatch = 0;
    Flag forceSpeakerQuadro = false, forceQuadroRunning = false, legacyStereoChannel = false;
    Flag trueDummy = false, syncOffset = false, forceInternal = false, carbonCopy = false;
    Flag mvcParameters = false, coreH = false;
    Int pexoraRacks = 0, pexoraFirstChannel = 1, pexoraLastChannel = -1;
    Text pexoraGroup = texts::defaultGroup;
    Flag pexoraBanks = false, pexoraClient = false, pexoraServer = false;

    // Held for the panel.
    Flag mode = true, up = true;
    Short fontColour = 0, loaderPriority = 1, forColumn = 24, setups = 1, knobControl = -1;
    Short expansions = 0, expandedAuxs = 0;
    Int zoomModifier = -1, defaultModifier = -1;
    Int guiRate = 40'000, guiFeedbackRate = 10'000, guiFeedbackQuantizedRate = 200'000;
    Number ledSpeed = -1;
    Flag disableLedSpeed = false, roundSequence = false, columnMode = false, editVdsp = false;
    Flag browser = false, settings = false, lazyScanMenu = false, enableAltShortcut = false;
    Flag manualPriority = false, disableBitmapPriority = false, disableButtonPriority = false;
    Text vendor = texts::vendor;

    // Held for the audio analysis.
    Int dlVrPeriod = -1, dlVrTime = -1, dlThreshold = 0, dlWindow = -1;

    // Held for the links.
    Text serverAddress = "", serverPort = texts::nullKeyword;
    Text v4ServerAddress = "", v4ServerPort = texts::nullKeyword;
    Flag v4ServerBackupAddress = false;
    Text v4DiscoveryServerAddress = "", v4DiscoveryServerPort = texts::nullKeyword;
    Text v4DiscoveryNextServerAddress = "", v4DiscoveryNextServerPort = texts::nullKeyword;
    Text v4DiscoveryServerName = "", v4DiscoveryServerNameSuffix = "";
    Int v4DiscoveryPeriod = -1, v4DiscoveryReplication = 1;
};
} // namespace vorlan
