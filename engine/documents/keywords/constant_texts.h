// The engine's fixed texts, beside the few that the runtime holds in the same namespace.
#pragma once

#include "engine/runtime/text/runtime_texts.h"

#include <array>
#include <string_view>

namespace vorlan::texts
{
// Keyword documents.
inline constexpr std::string_view root = "ROOT";
inline constexpr std::string_view tagOpen = "<";
inline constexpr std::string_view closingTagOpen = "</";
inline constexpr std::string_view tagClose = ">";
inline constexpr std::string_view commentOpen = "<!--";
inline constexpr std::string_view commentClose = "-->";
inline constexpr std::string_view jsonKeyEnd = "\":";
inline constexpr std::string_view escapedBackslash = "\\\\";
inline constexpr std::string_view blank = " ";

// Paths.
inline constexpr std::string_view slash = "/";
inline constexpr std::string_view backslash = "\\";
inline constexpr std::string_view dot = ".";
inline constexpr std::string_view logExtension = ".LOG";
inline constexpr std::string_view xmlExtension = ".XML";
inline constexpr std::string_view wavExtension = ".WAV";
inline constexpr std::string_view programExtension = ".V2P";
inline constexpr std::string_view vectorExtension = ".V2V";
inline constexpr std::string_view setupExtension = ".V2S"; // skin containers too
inline constexpr std::string_view captureExtension = ".V2K";
inline constexpr std::string_view pluginProgramExtension = ".VCP";
inline constexpr std::string_view pngExtension = ".PNG";
inline constexpr std::string_view csvExtension = ".CSV";
inline constexpr std::string_view vst3Extension = ".VST3";
inline constexpr std::string_view componentExtension = ".COMPONENT";
inline constexpr std::string_view aaxExtension = ".AAXPLUGIN";

// Names of files and folders, and the macros in configured paths.
inline constexpr std::string_view defaultConfigurationFile = "VORLAN2.XML";
inline constexpr std::string_view bootScanCacheFile = "~scanboot.xml";
inline constexpr std::string_view secondLevelCacheFile = "~2ndlevel.xml";
inline constexpr std::string_view installerSuffix = "_installer";
inline constexpr std::string_view skinSuffix = "_SKIN";
inline constexpr std::string_view mergedPart = "MERGED";
inline constexpr std::string_view mergeSkinSuffix = "_MERGESKIN";
inline constexpr std::string_view presetsSuffix = "_PRESETS";
inline constexpr std::string_view temporarySubPath = "TEMP/";
inline constexpr std::string_view userMacro = "$USER";
inline constexpr std::string_view homeMacro = "$HOME";
inline constexpr std::string_view rateMacro = "$RATEKHZ";

// Skins.
inline constexpr std::string_view defaultSkinName = "Vorlan Classic";
inline constexpr std::string_view skinDescriptionFile = "ROM.XML";
inline constexpr std::string_view alternativeMarker = "ALT"; // anywhere in the file name of an item's LED

// The signatures of library containers of the types 1 to 4. The blank is their eighth character.
inline constexpr std::array<std::string_view, 4> containerSignatures { "Vorlan2 ", "V4ffsng ", "Vorlan4 ",
                                                                       "Vor4__2 " };

// The keys of a container's table of contents.
inline constexpr std::string_view toc = "TOC";
inline constexpr std::string_view tocItem = "ITEM";
inline constexpr std::string_view tocEntry = "ENTRY";
inline constexpr std::string_view tocAddress = "ADDRESS";
inline constexpr std::string_view tocDim = "DIM";
inline constexpr std::string_view tocCrypted = "CRYPTED";
inline constexpr std::string_view tocKey = "KEY";
inline constexpr std::string_view tocCompDim = "COMPDIM";

// Identity.
inline constexpr std::string_view engineName = "UVirel";
inline constexpr std::string_view engineVersion = "1.4.556";
inline constexpr std::string_view loaderBanner = "(Tesk17OG4 Ux64)";
inline constexpr std::string_view vendor = "Kalvimor Audio";
inline constexpr std::string_view alternativeVendor = "Virel";
inline constexpr std::string_view fallbackIdentifier = "o010";

// Boot and progress lines. The trailing blanks belong to them.
inline constexpr std::string_view bootLoaderVersion = "KALVIMOR LOADER ver ";
inline constexpr std::string_view bootDebugLevel = "DEBUG level: ";
inline constexpr std::string_view bootStarting = "STARTING...";
inline constexpr std::string_view bootSettingsOk = "SETTINGS Ok ";
inline constexpr std::string_view bootMasterOk = "MASTER Ok ";
inline constexpr std::string_view bootMasterFailed = "MASTER Ko: master descriptor not found ";
inline constexpr std::string_view bootRomOk = "ROM MEMORY Ok ";
inline constexpr std::string_view bootRomFailed = "ROM MEMORY Ko: rom descriptor not found ";
inline constexpr std::string_view bootSse2Supported = "SSE2 supported ";
inline constexpr std::string_view bootSse2Missing = "SSE2 not supported ";
inline constexpr std::string_view bootGraphicsOk = "GRAPHICS Ok ";
inline constexpr std::string_view bootConvolverOk = "CONVOLVER ENGINE Ok ";
inline constexpr std::string_view bootProgramManagerOk = "PROGRAM MANAGER Ok ";
inline constexpr std::string_view bootFirstProgramOk = "PROGRAM #0 Ok ";
inline constexpr std::string_view bootFirstProgramFailed = "PROGRAM #0 Ko";
inline constexpr std::string_view loading = "Loading";
inline constexpr std::string_view parsing = "Parsing";
inline constexpr std::string_view executing = "Executing";
inline constexpr std::string_view convolutionLabel = "CONVOLUTION:";

// The engine link.
inline constexpr std::string_view linkGreeting = "V4Server";
inline constexpr std::string_view linkVersion = "1.4.379"; // what peers compare: not the engine's version
inline constexpr std::string_view datagramTag = "VOSV";
inline constexpr std::string_view serverPipeName = "VORLANSERVER_";
inline constexpr std::string_view pipePrefix = "\\\\.\\pipe\\";
inline constexpr std::string_view localSocketPrefix = "/tmp/VorlanServer_";
inline constexpr std::string_view defaultServerAddress = "127.0.0.1";

// Markers, tags and names.
inline constexpr std::string_view noChunk = "NOCHUNK";
inline constexpr std::string_view defaultGroup = "A";
inline constexpr std::string_view lstTag = "LST";
inline constexpr std::string_view vruTag = "VRU";
inline constexpr std::string_view vrpTag = "VRP";
inline constexpr std::string_view captureParameter = "PARAM";
inline constexpr std::string_view notAvailable = "N/A";
inline constexpr std::string_view off = "OFF";
inline constexpr std::string_view bus = "BUS";
inline constexpr std::string_view functionTableName = "DATAGFUN";
} // namespace vorlan::texts
