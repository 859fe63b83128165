// The configuration's keys.
#include "engine/processor/configuration/setting_keys.h"

#include "engine/documents/keywords/keywords.h"
#include "engine/runtime/files/paths.h"
#include "engine/runtime/log/engine_log.h"
#include "engine/runtime/numbers/levels.h"
#include "engine/runtime/text/text_editing.h"

#include <variant>

namespace vorlan
{
namespace
{
using S = ProcessorSettings;

enum class Form
{
    plain,
    path,           // with forward slashes
    positive,       // any other number counts as absent
    zeroWhenAbsent, // so the last section decides
    presence,       // on, whatever its value
    staysOn,        // a later section can't switch it off
    thousandths,
    decibels,     // kept as a gain
    notInSections // DataPaths reads it
};

struct SettingKey
{
    std::string_view key;
    std::variant<S::Flag S::*, S::Short S::*, S::Int S::*, S::Number S::*, S::Text S::*> member;
    Form form = Form::plain;
};

// In the order of the log.
constexpr SettingKey kLoggedKeys[] = {
    { keyword::fastBoot, &S::fastBoot },
    { keyword::scanBoot, &S::scanBoot },
    { keyword::noDrop, &S::noDrop },
    { keyword::autoThread, &S::autoThread },
    { keyword::mode, &S::mode },
    { keyword::legacyStereoChannel, &S::legacyStereoChannel },
    { keyword::programRate, &S::programRate },
    { keyword::processRate, &S::processRate },
    { keyword::mixRate, &S::mixRate },
    { keyword::guiRate, &S::guiRate },
    { keyword::guiFeedbackRate, &S::guiFeedbackRate },
    { keyword::guiFeedbackQuantizedRate, &S::guiFeedbackQuantizedRate },
    { keyword::exportAudioQuality, &S::exportAudioQuality },
    { keyword::lTimed, &S::lTimed },
    { keyword::lFreqd, &S::lFreqd },
    { keyword::forceOffset, &S::forceOffset },
    { keyword::rateConversion, &S::rateConversion },
    { keyword::dataPath, &S::dataPath, Form::notInSections },
    { keyword::programSubPath, &S::programSubPath, Form::path },
    { keyword::vectorSubPath, &S::vectorSubPath, Form::path },
    { keyword::setupSubPath, &S::setupSubPath, Form::path },
    { keyword::propertySubPath, &S::propertySubPath, Form::path },
    { keyword::virelSubPath, &S::virelSubPath, Form::path },
    { keyword::virelPluginSubPath, &S::virelPluginSubPath, Form::path },
    { keyword::virelPluginPath, &S::virelPluginPath, Form::path },
    { keyword::presetSubPath, &S::presetSubPath, Form::path },
    { keyword::presetSubPathRootName, &S::presetSubPathRootName, Form::path },
    { keyword::dlPresetSubPath, &S::dlPresetSubPath, Form::path },
    { keyword::engineSubPath, &S::engineSubPath, Form::path },
    { keyword::engineVersion, &S::engineVersion, Form::path },
    { keyword::setupRomName, &S::setupRomName },
    { keyword::dictionaryRomName, &S::dictionaryRomName },
    { keyword::routingRomName, &S::routingRomName },
    { keyword::cacheSubPath, &S::cacheSubPath, Form::path },
    { keyword::routingSubPath, &S::routingSubPath, Form::path },
    { keyword::dictionarySubPath, &S::dictionarySubPath, Form::path },
    { keyword::workBuffer, &S::workBuffer },
    { keyword::dspBuffer, &S::dspBuffer },
    { keyword::hostBuffer, &S::hostBuffer, Form::positive },
    { keyword::maxBuffer, &S::maxBuffer },
    { keyword::maxBufferHint, &S::maxBufferHint },
    { keyword::kalvQuadFactor, &S::kalvQuadFactor },
    { keyword::meterType, &S::meterType },
    { keyword::hDim, &S::hDim },
    { keyword::hDimMax, &S::hDimMax },
    { keyword::bpmDefault, &S::bpmDefault, Form::thousandths },
    { keyword::fontColour, &S::fontColour },
    { keyword::loaderPriority, &S::loaderPriority },
    { keyword::forColumn, &S::forColumn },
    { keyword::protectionDb, &S::protectionDb },
    { keyword::ippThreads, &S::ippThreads },
    { keyword::frozenBoot, &S::frozenBoot },
    { keyword::lazyLoading, &S::lazyLoading },
    { keyword::knobControl, &S::knobControl },
    { keyword::noCategoryTruncation, &S::noCategoryTruncation },
    { keyword::expansions, &S::expansions },
    { keyword::expandedAuxs, &S::expandedAuxs },
    { keyword::forceInitRate, &S::forceInitRate },
    { keyword::fadeInBypass, &S::fadeInBypass },
    { keyword::fadeOutBypass, &S::fadeOutBypass },
    { keyword::skipDuplicates, &S::skipDuplicates },
    { keyword::noBypass, &S::noBypass },
    { keyword::ledSpeed, &S::ledSpeed },
    { keyword::disableLedSpeed, &S::disableLedSpeed },
    { keyword::disableSideChain, &S::disableSideChain },
    { keyword::roundSequence, &S::roundSequence },
    { keyword::gainBypass, &S::gainBypass, Form::decibels },
    { keyword::disableForceRate, &S::disableForceRate },
    { keyword::keepSequence, &S::keepSequence },
    { keyword::forceInternal, &S::forceInternal },
    { keyword::forceSpeakerQuadro, &S::forceSpeakerQuadro, Form::presence },
    { keyword::forceQuadroRunning, &S::forceQuadroRunning, Form::presence },
    { keyword::ghost, &S::ghost },
    { keyword::trueDummy, &S::trueDummy },
    { keyword::syncOffset, &S::syncOffset },
    { keyword::invisibleTrimOut, &S::invisibleTrimOut },
    { keyword::optimisticLoadFeedback, &S::optimisticLoadFeedback },
    { keyword::noMemory, &S::noMemory },
    { keyword::zeroLatency, &S::zeroLatency },
    { keyword::preserveOffset, &S::preserveOffset },
    { keyword::autoHostBuffer, &S::autoHostBuffer },
    { keyword::freezeResources, &S::freezeResources },
    { keyword::gainDryTrimOutCompensation, &S::gainDryTrimOutCompensation },
    { keyword::gainPadInTrimSync, &S::gainPadInTrimSync },
    { keyword::mixRateCycles, &S::mixRateCycles },
    { keyword::routingChannels, &S::routingChannels },
    { keyword::processChannels, &S::processChannels },
    { keyword::midiChannel, &S::midiChannel },
    { keyword::disableParallelVarsBatch, &S::disableParallelVarsBatch },
    { keyword::dynamicRateConversion, &S::dynamicRateConversion },
    { keyword::mvcParameters, &S::mvcParameters },
    { keyword::cache2ndLevel, &S::cache2ndLevel },
    { keyword::cacheCsv, &S::cacheCsv },
    { keyword::lazyScanMenu, &S::lazyScanMenu },
    { keyword::lazyOptimization, &S::lazyOptimization },
    { keyword::browser, &S::browser },
    { keyword::settings, &S::settings },
    { keyword::vendor, &S::vendor },
    { keyword::cache2ndLevelCompactionThreshold, &S::cache2ndLevelCompactionThreshold },
    { keyword::inputChannels, &S::inputChannels },
    { keyword::mix9, &S::mix9 },
    { keyword::mix10, &S::mix10 },
    { keyword::feedbackForcePingPong, &S::feedbackForcePingPong },
    { keyword::conditionalInputAdjust, &S::conditionalInputAdjust },
    { keyword::extPresetDisable, &S::extPresetDisable },
    { keyword::pexoraClient, &S::pexoraClient },
    { keyword::pexoraServer, &S::pexoraServer },
    { keyword::dlThreshold, &S::dlThreshold },
    { keyword::dlWindow, &S::dlWindow },
    { keyword::chunkType, &S::chunkType },
    { keyword::disableEvf, &S::disableEvf },
    { keyword::forceDirac, &S::forceDirac },
    { keyword::threadsMinDim, &S::threadsMinDim },
};

constexpr SettingKey kOtherKeys[] = {
    { "DL4", &S::logLevel },
    { keyword::oTimed, &S::oTimed },
    { keyword::oFreqd, &S::oFreqd },
    { keyword::partitionedLatency, &S::partitionedLatency },
    { keyword::aheadLength, &S::aheadLength },
    { keyword::addDelayCompensation, &S::addDelayCompensation, Form::zeroWhenAbsent },
    { keyword::extDelayCompensation, &S::extDelayCompensation, Form::zeroWhenAbsent },
    { keyword::fixedQuality, &S::fixedQuality, Form::staysOn },
    { keyword::dynamicRateConversionType, &S::dynamicRateConversionType },
    { keyword::forcedRateKhz, &S::forcedRateKhz },
    { keyword::defaultRateKhz, &S::defaultRateKhz },
    { keyword::threads, &S::threads, Form::zeroWhenAbsent },
    { keyword::refreshOverflow, &S::refreshOverflow },
    { keyword::convXFade, &S::convXFade },
    { keyword::convXFadeSmooth, &S::convXFadeSmooth },
    { keyword::tmsXFade, &S::tmsXFade },
    { keyword::tmsTrimEnd, &S::tmsTrimEnd },
    { keyword::forceLog, &S::forceLog },
    { keyword::dlVrSubPath, &S::dlVrSubPath, Form::path },
    { keyword::skinSubPath, &S::skinSubPath, Form::path },
    { keyword::addonSubPath, &S::addonSubPath, Form::path },
    { keyword::skinName, &S::skinName },
    { keyword::skinBodyName, &S::skinBodyName },
    { keyword::alternativeSkinName, &S::alternativeSkinName },
    { keyword::alternateSkinName, &S::alternateSkinName },
    { keyword::mergeSkinRootName, &S::mergeSkinRootName },
    { keyword::mergeSkinSubPath, &S::mergeSkinSubPath },
    { keyword::userPresetPath, &S::userPresetPath, Form::path },
    { keyword::userPresetSubPath, &S::userPresetSubPath, Form::path },
    { keyword::userPresetName, &S::userPresetName, Form::path },
    { keyword::persistentPath, &S::persistentPath, Form::path },
    { keyword::memoryLastCategory, &S::memoryLastCategory },
    { keyword::vectorSubPathPrioritary, &S::vectorSubPathPrioritary },
    { keyword::disableGhostOptimizations, &S::disableGhostOptimizations },
    { keyword::dynamicChanFun, &S::dynamicChanFun },
    { keyword::lazyLoadControl, &S::lazyLoadControl },
    { keyword::forceNoMemory, &S::forceNoMemory },
    { keyword::chunkIgnore, &S::chunkIgnore },
    { keyword::chunkIgnoreLazy, &S::chunkIgnoreLazy },
    { keyword::chunkAddonSetup, &S::chunkAddonSetup },
    { keyword::chunkFirstLazyForcedRate, &S::chunkFirstLazyForcedRate },
    { keyword::addonReplaceRecall, &S::addonReplaceRecall },
    { keyword::presetsMenuType, &S::presetsMenuType },
    { keyword::presetsNotSelectedProgram, &S::presetsNotSelectedProgram },
    { keyword::carbonChannels, &S::carbonChannels },
    { keyword::row, &S::row },
    { keyword::col, &S::col },
    { keyword::carbonCopy, &S::carbonCopy, Form::zeroWhenAbsent },
    { keyword::coreH, &S::coreH },
    { keyword::pexoraRacks, &S::pexoraRacks },
    { keyword::pexoraFirstChannel, &S::pexoraFirstChannel },
    { keyword::pexoraLastChannel, &S::pexoraLastChannel },
    { keyword::pexoraGroup, &S::pexoraGroup },
    { keyword::pexoraBanks, &S::pexoraBanks },
    { keyword::up, &S::up },
    { keyword::setups, &S::setups },
    { keyword::zoomModifier, &S::zoomModifier },
    { keyword::defaultModifier, &S::defaultModifier },
    { keyword::columnMode, &S::columnMode },
    { keyword::editVdsp, &S::editVdsp },
    { keyword::enableAltShortcut, &S::enableAltShortcut },
    { keyword::manualPriority, &S::manualPriority },
    { keyword::disableBitmapPriority, &S::disableBitmapPriority },
    { keyword::disableButtonPriority, &S::disableButtonPriority },
    { keyword::dlVrPeriod, &S::dlVrPeriod },
    { keyword::dlVrTime, &S::dlVrTime },
    { keyword::serverAddress, &S::serverAddress },
    { keyword::serverPort, &S::serverPort },
    { keyword::v4ServerAddress, &S::v4ServerAddress },
    { keyword::v4ServerPort, &S::v4ServerPort },
    { keyword::v4ServerBackupAddress, &S::v4ServerBackupAddress },
    { keyword::v4DiscoveryServerAddress, &S::v4DiscoveryServerAddress },
    { keyword::v4DiscoveryServerPort, &S::v4DiscoveryServerPort },
    { keyword::v4DiscoveryNextServerAddress, &S::v4DiscoveryNextServerAddress },
    { keyword::v4DiscoveryNextServerPort, &S::v4DiscoveryNextServerPort },
    { keyword::v4DiscoveryServerName, &S::v4DiscoveryServerName },
    { keyword::v4DiscoveryServerNameSuffix, &S::v4DiscoveryServerNameSuffix },
    { keyword::v4DiscoveryPeriod, &S::v4DiscoveryPeriod },
    { keyword::v4DiscoveryReplication, &S::v4DiscoveryReplication },
};

template <typename Action>
void forEachKey (Action action)
{
    std::ranges::for_each (kLoggedKeys, action);
    std::ranges::for_each (kOtherKeys, action);
}

void readValue (const CoreNode& section, const SettingKey& row, S::Flag& flag)
{
    flag = row.form == Form::presence || section.getBool (row.key) || (row.form == Form::staysOn && flag);
}

template <typename Integer>
void readValue (const CoreNode& section, const SettingKey& row, std::atomic<Integer>& integer)
{
    if (const auto value = section.getIntOr (row.key, 0); value > 0 || row.form != Form::positive)
        integer = Integer (value);
}

void readValue (const CoreNode& section, const SettingKey& row, S::Number& number)
{
    auto value = section.getDouble (row.key);
    if (row.form == Form::thousandths)
        value /= 1000;
    if (row.form == Form::decibels)
        value = dbToGain (value);

    if (std::isfinite (value))
        number = value;
}

void readValue (const CoreNode& section, const SettingKey& row, S::Text& text)
{
    text = row.form == Form::path ? forwardSlashes (section.getText (row.key)) : section.getText (row.key);
}

void readKey (const CoreNode& section, const SettingKey& row, S& settings)
{
    if (row.form != Form::notInSections && (row.form == Form::zeroWhenAbsent || section.hasValue (row.key)))
        std::visit ([&] (auto member) { readValue (section, row, settings.*member); }, row.member);
}

template <std::integral Integer>
CoreString asText (const std::atomic<Integer>& integer)
{
    return intToText (integer.load());
}

CoreString asText (const S::Number& number)
{
    return CoreString::constructFromDouble (number);
}

CoreString asText (const S::Text& text)
{
    return text;
}

CoreString valueText (const S& settings, const SettingKey& row)
{
    return std::visit ([&] (auto member) { return asText (settings.*member); }, row.member);
}

void logLine (std::string_view key, std::string_view separator, std::string_view value)
{
    engineLog ({ key, separator, value }, 0, 3);
}
} // namespace

void readSettings (const CoreNode& section, ProcessorSettings& settings)
{
    // A section without PROGRAMRATE sets it to the AHEADLENGTH so far, and one without AHEADLENGTH sets that
    // to the new PROGRAMRATE.
    settings.programRate = settings.aheadLength.load();
    forEachKey ([&] (const SettingKey& row) { readKey (section, row, settings); });
    if (! section.hasValue (keyword::aheadLength))
        settings.aheadLength = settings.programRate.load();

    if (section.hasValue (keyword::dspBuffer) && settings.dspBuffer > 0)
        settings.hostBuffer = std::min<std::int32_t> (settings.hostBuffer, settings.dspBuffer);
    if (section.hasValue (keyword::alternateSkinName))
        settings.alternativeSkinName = settings.alternateSkinName;
}

void logSettings (const ProcessorSettings& settings, const BlockSizes& sizes, std::int32_t givenSampleRate)
{
    for (const auto& row : kLoggedKeys)
    {
        if (row.key == keyword::forceInitRate)
            logLine ("*rate", ":", intToText (givenSampleRate));

        if (row.key == keyword::dspBuffer)
        {
            logLine (row.key, ": delay ", intToText (sizes.dspBlockLength));
            logLine (row.key, ": dspbf ", intToText (sizes.dspBlockConfigured));
        }
        else if (row.key != keyword::threadsMinDim || sizes.useWorker)
        {
            logLine (row.key, ":", valueText (settings, row));
        }
    }
}

CoreString settingAsText (const ProcessorSettings& settings, std::string_view key)
{
    CoreString text = "";
    forEachKey (
        [&] (const SettingKey& row)
        {
            if (row.key == key)
                text = valueText (settings, row);
        });
    return text;
}
} // namespace vorlan
