// A processor's settings: one member for each key in setting_keys.cpp, named like it, with its default, which
// the product's configuration may override: content/ORVANTHELIUM.XML.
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
    Flag fastBoot = false;    // all boot steps in one cycle of the panel, else one in each
    Flag scanBoot = true;     // lists the programs of the program folder too, from location 200
    Flag frozenBoot = false;  // takes what the last scan found, and looks for no others
    Flag lazyLoading = false; // reads a listed program only when it is first used
    Short oTimed = 3;         // the optimisation level
    Short oFreqd = 20;        // the default algorithm
    Int lTimed = 10'000;      // the kernel on which the diagnostic times the optimisation levels
    Int lFreqd = 1'000'000;   // the longest kernel

    // Buffers, in samples. Without its key, the boot works dspBuffer out and saves it. BlockSizes has the
    // length in force.
    Int dspBuffer = 8192, hostBuffer = 8192;
    Int workBuffer = 32'000;     // the rings between the host's blocks and the engine's
    Flag autoHostBuffer = false; // the host's longest call below dspBuffer replaces hostBuffer
    Int maxBuffer = 0;           // this and the next two have no effect
    Short maxBufferHint = 1, kalvQuadFactor = 4;
    Short hDim = 1;     // how many elements play at most
    Short hDimMax = 10; // the last unit

    // Latency.
    Flag zeroLatency = false;        // else the output is late by dspBuffer, with a worker by twice that
    Flag partitionedLatency = false; // hostBuffer takes the place of dspBuffer, where it is shorter
    Int aheadLength = 3000;          // how far the followers can look ahead
    // Adds to the reported latency. Below 0, dspBuffer isn't reported and aheadLength is off.
    Int forceOffset = -1;
    Flag preserveOffset = false;  // else zeroLatency makes forceOffset 0
    Int extDelayCompensation = 0; // samples: every program's delay, unless its EXTERNAL stages need more
    Int addDelayCompensation = 0; // samples that are only reported

    // Rates.
    Int programRate = 3000;              // from tick to tick
    Int exportAudioQuality = 1;          // how many times as often a program ticks offline
    Flag fixedQuality = false;           // always as often as offline
    Int processRate = 0;                 // from one reading of the meters to the next, at least a tick
    Int mixRate = -1, mixRateCycles = 0; // extra ticks on request: the time between them, and how many
    Int rateConversion = 0;              // has no effect: files are always converted
    Flag dynamicRateConversion = false;  // plays a program's own file for the host's rate, if it has one
    Int dynamicRateConversionType = 3;   // when it is loaded: 1 and 2 at once, 3 and 4 when the host resumes
    Flag disableForceRate = false;       // a project's program doesn't set the rate
    Int forceInitRate = 0;               // Hz; without the key, the rate that the processor was given
    Short defaultRateKhz = -1;           // above 0 it replaces $RATEKHZ in the lists' file names
    Flag forcedRateKhz = false;          // and stays, whatever the host's rate
    Number bpmDefault = 120;             // beats per minute; the key gives thousandths

    // Threads.
    Int threads = 0;          // from 1 on there is a worker, and its latency, unless zeroLatency is set
    Int threadsMinDim = 2048; // the worker plays only while the sub-blocks, of up to 128 samples, are longer
    Flag autoThread = true;   // the host's block length takes its place
    Flag noDrop = false;      // a call that leaves work to the worker doesn't sleep for as long as that takes
    Int ippThreads = 1;       // has no effect: the number crunching stays on its caller's thread

    // Bypass, fades and levels. BlockSizes has the bypass's two fades in samples.
    Int fadeOutBypass = 500'000;      // from the dry signal to the program's
    Int fadeInBypass = 100'000;       // and back, which takes no longer than the other
    Int refreshOverflow = 10'000'000; // how long the overload light stays on
    Number gainBypass = 1;            // linear; the key gives dB
    Number protectionDb = 24;         // the output is clipped there
    Flag noBypass = false;
    Short meterType = 2;                          // the meters' detector; below 0 most of them rest
    Int convXFade = 10'000, convXFadeSmooth = 2;  // from a kernel to the next: time and curve
    Int tmsXFade = 200'000, tmsTrimEnd = 200'000; // a stretched kernel's fade-out, and its cut end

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
    Short expansions = 0;             // host parameters beyond the usual ten
    Flag mix9 = false, mix10 = false; // parameters 9 and 10 are these, not the input and the output gain
    Flag freezeResources = false, conditionalInputAdjust = false; // have no effect
    Flag disableSideChain = false;
    Flag disableEvf = false; // no followers
    Flag forceDirac = false; // the first element plays a unit impulse, all others silence
    Flag ghost = false, disableGhostOptimizations = false;
    Flag feedbackForcePingPong = false;
    Flag invisibleTrimOut = false; // the output's trim acts behind the wet meter and the followers
    Flag gainDryTrimOutCompensation = false;
    Flag gainPadInTrimSync = false; // a trim changes the input and the output together
    Flag skipDuplicates = false;    // a location with the program that plays is selected without a load
    Flag dynamicChanFun = false;    // a program chooses variants of the channel functions
    Flag optimisticLoadFeedback = false, lazyLoadControl = false;

    // Chunks and batches.
    Flag keepSequence = false, noMemory = false, forceNoMemory = false;
    Flag chunkIgnore = false, chunkIgnoreLazy = false, chunkAddonSetup = false;
    Flag chunkFirstLazyForcedRate = true, lazyOptimization = false, addonReplaceRecall = false;
    Int chunkType = 0, presetsMenuType = 1;
    Flag presetsNotSelectedProgram = false;

    // Channels, and the rack.
    Short setups = 1;        // how many processors the engine has
    Flag columnMode = false; // they play in the order of their rows and columns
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
    Short fontColour = 0, loaderPriority = 1, forColumn = 24, knobControl = -1;
    Short expandedAuxs = 0;
    Int zoomModifier = -1, defaultModifier = -1;
    Int guiRate = 40'000, guiFeedbackRate = 10'000, guiFeedbackQuantizedRate = 200'000;
    Number ledSpeed = -1;
    Flag disableLedSpeed = false, roundSequence = false, editVdsp = false;
    Flag browser = false, settings = false, lazyScanMenu = false, enableAltShortcut = false;
    Flag manualPriority = false, disableBitmapPriority = false, disableButtonPriority = false;
    Text vendor = texts::vendor;

    // Held for the audio analysis.
    Int dlVrPeriod = -1, dlVrTime = -1, dlThreshold = 0, dlWindow = -1;

    // Held for the links. ServerSettings and RingSettings tell what they mean there, and in which units.
    Text serverAddress = "", serverPort = texts::nullKeyword;
    Text v4ServerAddress = "", v4ServerPort = texts::nullKeyword;
    Flag v4ServerBackupAddress = false;
    Text v4DiscoveryServerAddress = "", v4DiscoveryServerPort = texts::nullKeyword;
    Text v4DiscoveryNextServerAddress = "", v4DiscoveryNextServerPort = texts::nullKeyword;
    Text v4DiscoveryServerName = "", v4DiscoveryServerNameSuffix = "";
    Int v4DiscoveryPeriod = -1, v4DiscoveryReplication = 1;
};
} // namespace vorlan
