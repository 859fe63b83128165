// A processor's variables that are texts.
#include "engine/documents/keywords/keywords.h"
#include "engine/processor/properties/file_properties.h"
#include "engine/processor/properties/places.h"
#include "engine/runtime/files/paths.h"
#include "engine/runtime/log/engine_log.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan::properties
{
namespace
{
using Text = const CoreString&;

// ---- The program

constexpr CoreString Header::*programTexts[] = { &Header::category,      &Header::subcategory1,
                                                 &Header::subcategory2,  &Header::vendor,
                                                 &Header::description,   &Header::feedbackSource,
                                                 &Header::gainDrySource, &Header::lookAheadSource };

constexpr auto programText = [](CorePrcs & p, At i) -> auto&
{
    return p.program.header.*programTexts[i.first];
};

template <auto call>
constexpr auto setSource = [] (CorePrcs& p, Text source) { (p.program.*call) (source); };

// The PRM that stands for a host parameter, if one does.
CoreRef<PrmModulator> prmOfParameter (CorePrcs& p, At i)
{
    return p.program.prmRef (parameter (p, i).tag());
}

template <auto ownText, auto prmText>
constexpr auto parameterText = [] (CorePrcs& p, At i)
{
    const auto bound = prmOfParameter (p, i);
    return bound.isSet() ? bound->display.*prmText : parameter (p, i).settings().*ownText;
};

CoreString parameterDisplay (CorePrcs& p, At i)
{
    constexpr int decimals = 3;
    if (const auto bound = prmOfParameter (p, i); bound.isSet())
    {
        bound->evaluate();
        return CoreString::concat (bound->display.preUnit,
                                   CoreString::constructFixed (bound->displayValue(), decimals))
            .append (bound->display.postUnit);
    }

    const auto value = parameter (p, i).normalized (Slot::current);
    return CoreString::constructFixed (parameter (p, i).settings().unit == "dB" ? gainToDb (value) : value,
                                       decimals);
}

// Until a group has been given, the configured one is only shown, and no save writes it.
void setGroup (CorePrcs& p, Text group)
{
    if (group != p.settings.pexoraGroup || ! p.adopted.pexoraGroup.isEmpty())
        p.adopted.pexoraGroup = group;
}

// ---- Libraries

template <auto call>
constexpr auto ofLocation = [] (CorePrcs& p, At i) { return (library (p).*call) (i.first); };

template <auto call>
constexpr auto setOfLocation = [] (CorePrcs& p, Text text, At i) { (library (p).*call) (i.first, text); };

void applySetupText (CorePrcs& p, Text list)
{
    p.setupLists.applySetupText (list, false);
    if (p.setupLists.takePendingReload())
        p.loader.selectProgram (p.boot.hasFailed() ? 0 : p.status.currentLocation.load());
}

CoreString presetDocument (CorePrcs& p, At i)
{
    auto* presets = p.libraries.presets.get();
    if (presets == nullptr || ! presets->isLocationUsed (i.first))
        return "";

    const auto text = presets->locationToProgramTree (i.first, true);
    return p.settings.presetsNotSelectedProgram
               ? replaceAllRescan (text, keyword::selectedProgram, keyword::trueDummy)
               : text;
}

CoreString presetCategoryTree (CorePrcs& p)
{
    auto* presets = p.libraries.presets.get();
    if (presets == nullptr)
        return "";

    if (engineLogWants (3))
        engineLog ({ "CorePrcs velto memory presets rebuilds:\n", presets->listingText() }, 7, 3);
    return presets->setupsByCategoryXml();
}

// ---- Routing

constexpr Rules eachChannelFunction = held | below (ChannelFunctions::kCount);

template <auto member>
constexpr auto channelFunction = [] (CorePrcs& p, At i)
{ return p.configuration.channelFunctions.records[std::size_t (i.first)].*member; };

// ---- Folders and files. Paths are joined as they are.

template <auto subPath>
constexpr auto inDataPath = [] (CorePrcs& p)
{ return CoreString::concat (p.settings.dataPath, p.settings.*subPath); };

template <auto subPath>
constexpr auto besideModule = [] (CorePrcs& p)
{
    const auto& path = p.settings.*subPath;
    return path.isEmpty() ? path : CoreString::concat (p.configuration.source.moduleFolder, path);
};

CoreString firstGiven (Text text, Text fallback)
{
    return text.isEmpty() ? fallback : text;
}

CoreString userPresetPath (CorePrcs& p)
{
    if (p.settings.userPresetName.isEmpty())
        return "";

    auto path = firstGiven (p.settings.userPresetPath, p.configuration.source.moduleFolder);
    return expandPathMacros (path.append (p.settings.userPresetSubPath).append (p.settings.userPresetName));
}

CoreString entryOrEmpty (const auto& entries, At i)
{
    return i.first >= 0 && std::size_t (i.first) < entries.size() ? entries[std::size_t (i.first)] : "";
}

constexpr TextProperty table[] = {
    // The program
    { TextId::programName, setAfterBoot | held,
      [] (CorePrcs& p)
      { return p.loader.loads.pluginProgram ? p.loader.currentProgramName : p.program.header.name; },
      [] (CorePrcs& p, Text name)
      {
          p.program.header.name = name;
          p.program.nameChanged = true;
      } },
    { TextId::programDescription, setAfterBoot | held, header<&Header::description>, writable },
    { TextId::programVendor, held, header<&Header::vendor> },
    { TextId::programText, held | below (int (std::size (programTexts))), programText, writable },
    { TextId::feedbackSource, afterBoot | edit, header<&Header::feedbackSource>,
      setSource<&ProgramChain::setFeedbackSource> },
    { TextId::gainDrySource, afterBoot | edit, header<&Header::gainDrySource>,
      [] (CorePrcs& p, Text source)
      {
          p.program.setGainDrySource (source);
          p.switches.dryGainBound = p.program.components().gainDryControl->isBound();
      } },
    { TextId::lookAheadSource, afterBoot | edit, header<&Header::lookAheadSource>,
      setSource<&ProgramChain::setLookaheadSource> },
    { TextId::programDocument, held, [] (CorePrcs& p) { return p.store.programText(); } },
    { TextId::suggestedFileName, afterBoot | held,
      [] (CorePrcs& p) { return p.store.suggestProgramFileName(); } },
    { TextId::locationFileName, afterBoot | held, ofLocation<&ProgramLibrary::locationOriginalFileName>,
      [] (CorePrcs& p, Text name) { p.store.setProgramFileName (name); } },
    { TextId::signalName, eachSignal, [] (CorePrcs&, At i) { return entryOf (Signal (i.first + 1)).key; } },
    { TextId::propertySkin, indexed,
      [] (CorePrcs& p, At i)
      { return PropertyFile (p.settings, library (p), p.status.currentLocation).propertyText (i.first); } },
    { TextId::saveName, held, adopted<&AdoptedProgram::pexoraElementName>, writable },
    { TextId::group, held,
      [] (CorePrcs& p) { return firstGiven (p.adopted.pexoraGroup, p.settings.pexoraGroup); },
      [] (CorePrcs& p, Text group) { setGroup (p, group); } },

    // LFOs and FUNs
    { TextId::lfoSource, held | eachLfo, lfoSetting<&LfoSettings::rateSource> },
    { TextId::lfoNewSource, edit | eachLfo, writeOnly, changeLfo<&LfoSettings::rateSource> },
    { TextId::lfoShape, edit | eachLfo, lfoSetting<&LfoSettings::shape>, changeLfo<&LfoSettings::shape> },
    { TextId::lfoPhaseSource, edit | eachLfo, lfoSetting<&LfoSettings::phaseSource>,
      changeLfo<&LfoSettings::phaseSource> },
    { TextId::funFunction, edit | eachFun, [] (CorePrcs& p, At i) { return fun (p, i).functionName(); },
      [] (CorePrcs& p, Text name, At i) { fun (p, i).selectFunction (name); } },
    { TextId::funSourceA, held | eachFun, [] (CorePrcs& p, At i) { return fun (p, i).a.sourceText(); } },
    { TextId::funSourceB, held | eachFun, [] (CorePrcs& p, At i) { return fun (p, i).b.sourceText(); } },
    { TextId::funOperandA, edit | eachFun, writeOnly,
      [] (CorePrcs& p, Text text, At i) { fun (p, i).a.assign (text); } },
    { TextId::funOperandB, edit | eachFun, writeOnly,
      [] (CorePrcs& p, Text text, At i) { fun (p, i).b.assign (text); } },

    // EVFs, DNMs and ENVs: what is set waits for the command that applies it.
    { TextId::evfAttackSource, edit | eachEvf,
      [] (CorePrcs& p, At i) { return evf (p, i).attackControl().text(); },
      [] (CorePrcs& p, Text source, At i) { evf (p, i).editSettings().attackSource = source; } },
    { TextId::evfReleaseSource, edit | eachEvf,
      [] (CorePrcs& p, At i) { return evf (p, i).releaseControl().text(); },
      [] (CorePrcs& p, Text source, At i) { evf (p, i).editSettings().releaseSource = source; } },
    { TextId::evfDynamicAttackSource, edit | eachEvf, evfSetting<&EvfSettings::attackCoefSource>, writable },
    { TextId::evfDynamicReleaseSource, edit | eachEvf, evfSetting<&EvfSettings::releaseCoefSource>,
      writable },
    { TextId::evfFilterSource, edit | eachEvf, evfSetting<&EvfSettings::filterSource>, writable },
    { TextId::dnmInputSource, held | eachDnm, dnmEdit<&DnmSettings::inputSource>, writable },
    { TextId::dnmThresholdSource, held | eachDnm, dnmEdit<&DnmSettings::thresholdSource>, writable },
    { TextId::dnmRatioSource, held | eachDnm, dnmEdit<&DnmSettings::ratioSource>, writable },
    { TextId::envActivationSource, held | eachEnv, envEdit<&EnvSettings::activationSource>, writable },
    { TextId::envDeactivationSource, held | eachEnv, envEdit<&EnvSettings::deactivationSource>, writable },
    { TextId::envLevelSource, held | eachEnv, envEdit<&EnvSettings::levelSource>, writable },
    { TextId::envModulationSource, held | eachEnv, envEdit<&EnvSettings::timeSource>, writable },

    // PRMs
    { TextId::prmPreLabel, held | eachPrm, prmDisplay<&PrmDisplay::preLabel>,
      [] (CorePrcs& p, Text label, At i)
      {
          prm (p, i).display.preLabel = label;
          p.hostControls.bindHostParameters();
      } },
    { TextId::prmLabel, held | eachPrm, prmDisplay<&PrmDisplay::label>, writable },
    { TextId::prmPreUnit, held | eachPrm, prmDisplay<&PrmDisplay::preUnit>, writable },
    { TextId::prmPostUnit, held | eachPrm, prmDisplay<&PrmDisplay::postUnit>, writable },
    { TextId::prmUnit, held | eachPrm, prmDisplay<&PrmDisplay::unit>, writable },
    { TextId::prmFunction, held | eachPrm, [] (CorePrcs& p, At i) { return prm (p, i).functionName(); },
      [] (CorePrcs& p, Text name, At i) { prm (p, i).selectFunction (name); } },
    { TextId::prmOperandA, held | eachPrm, [] (CorePrcs& p, At i) { return prm (p, i).a.sourceText(); },
      [] (CorePrcs& p, Text text, At i) { prm (p, i).a.assign (text); } },
    { TextId::prmOperandB, held | eachPrm, [] (CorePrcs& p, At i) { return prm (p, i).b.sourceText(); },
      [] (CorePrcs& p, Text text, At i) { prm (p, i).b.assign (text); } },

    // Host parameters
    { TextId::parameterOwnLabel, afterBoot | eachParameter,
      [] (CorePrcs& p, At i) { return parameter (p, i).settings().label; } },
    { TextId::parameterOwnUnit, afterBoot | eachParameter,
      [] (CorePrcs& p, At i) { return parameter (p, i).settings().unit; } },
    { TextId::parameterLabel, held | eachParameter,
      parameterText<&HostParameterSettings::label, &PrmDisplay::label> },
    { TextId::parameterUnit, held | eachParameter,
      parameterText<&HostParameterSettings::unit, &PrmDisplay::unit> },
    { TextId::parameterDisplay, held | eachParameter,
      [] (CorePrcs& p, At i) { return parameterDisplay (p, i); } },

    // The program library
    { TextId::locationName, indexed, ofLocation<&ProgramLibrary::locationName>,
      setOfLocation<&ProgramLibrary::setLocationName> },
    { TextId::locationDescription, indexed, ofLocation<&ProgramLibrary::locationDescription>,
      setOfLocation<&ProgramLibrary::setLocationDescription> },
    { TextId::locationExtraText, indexed, ofLocation<&ProgramLibrary::locationExtraText> },
    { TextId::locationPath, indexed, ofLocation<&ProgramLibrary::locationResolvedPath> },
    { TextId::locationVendor, indexed, ofLocation<&ProgramLibrary::locationVendor> },
    { TextId::locationVendorName, indexed,
      [] (CorePrcs& p, At i)
      { return p.libraries.dictionary->lookup (keyword::vendor, library (p).locationVendor (i.first)); } },
    { TextId::locationCategory, indexed,
      [] (CorePrcs& p, At i) { return library (p).locationCategory (i.first, i.second); } },
    { TextId::matchedName, indexed, ofLocation<&ProgramLibrary::matchListEntry>,
      [] (CorePrcs& p, Text category, At i)
      { library (p).setLocationCategory (i.first, i.second, category); } },
    { TextId::searchText, indexed, writeOnly, setOfLocation<&ProgramLibrary::setCategoryFilter> },
    { TextId::categoryName, ofLibrary<&ProgramLibrary::currentCategoryName> },
    { TextId::categoryDisplayName, ofLibrary<&ProgramLibrary::currentCategoryDisplayName> },
    { TextId::categoryLabel,
      [] (CorePrcs& p)
      {
          return firstGiven (p.settings.memoryLastCategory,
                             p.libraries.dictionary->lookup (keyword::category, texts::lstTag));
      } },
    { TextId::categoryTree, ofLibrary<&ProgramLibrary::setupsByCategoryXml> },
    { TextId::locationDocument, held, writeOnly,
      [] (CorePrcs& p, Text document)
      { library (p).locationFromProgramTree (document, { .forcedIndex = p.status.currentLocation }); } },
    { TextId::nameToLocate, writeOnly, [] (CorePrcs& p, Text name) { p.kept.nameToLocate.set (name); } },
    { TextId::setupText, writeOnly, [] (CorePrcs& p, Text list) { applySetupText (p, list); } },
    { TextId::listFileName, writeOnly, [] (CorePrcs& p, Text name) { p.kept.listFileName.set (name); } },
    { TextId::loadList, indexed, writeOnly,
      [] (CorePrcs& p, Text name, At i)
      { library (p).loadListFile (name, i.first, listOptionsOf (p.settings)); } },

    // Presets
    { TextId::presetName, indexed,
      [] (CorePrcs& p, At i)
      { return p.libraries.presetCount > 0 ? p.libraries.presets->locationName (i.first) : ""; } },
    { TextId::presetDocument, indexed, [] (CorePrcs& p, At i) { return presetDocument (p, i); } },
    { TextId::presetCategoryTree, [] (CorePrcs& p) { return presetCategoryTree (p); } },
    { TextId::presetCategoryName, ofPresets<&ProgramLibrary::currentCategoryName> },
    { TextId::presetCategoryDisplayName, ofPresets<&ProgramLibrary::currentCategoryDisplayName> },

    // Batches and messages, which stay readable during a load. The one message line has the numbers 0 and -1.
    { TextId::bootStatus, [] (CorePrcs& p) { return p.boot.publishedReport().status; } },
    { TextId::messageLine, indexed,
      [] (CorePrcs& p, At i) { return p.messageLines->line (i.first == -1 ? 0 : i.first); } },
    { TextId::batchMessage, [] (CorePrcs& p) { return p.batch.message(); } },
    { TextId::storeKey, kept<&KeptValues::storeKey>, writable },
    { TextId::storeValue, [] (CorePrcs& p) { return p.batch.store.get (p.kept.storeKey.get()); },
      [] (CorePrcs& p, Text value) { p.batch.store.set (p.kept.storeKey.get(), value); } },

    // Routing
    { TextId::channelFunction, eachChannelFunction, channelFunction<&ChannelFunction::fun> },
    { TextId::channelOperandA, eachChannelFunction, channelFunction<&ChannelFunction::a> },
    { TextId::channelOperandB, eachChannelFunction, channelFunction<&ChannelFunction::b> },
    { TextId::channelOperandC, eachChannelFunction, channelFunction<&ChannelFunction::c> },
    { TextId::channelOperandD, eachChannelFunction, channelFunction<&ChannelFunction::d> },
    { TextId::routingName, held,
      [] (CorePrcs& p)
      { return p.configuration.routingFound ? p.settings.routingRomName.view() : texts::nullKeyword; },
      [] (CorePrcs& p, Text name)
      {
          p.settings.routingRomName = name;
          p.configuration.loadRouting();
      } },

    // Folders
    { TextId::dataPath, setting<&Settings::dataPath> },
    { TextId::moduleFolder, [] (CorePrcs& p) { return p.configuration.source.moduleFolder; } },
    { TextId::addOnFolder, [] (CorePrcs& p) { return p.configuration.paths.addonFolder; } },
    { TextId::setupFolder, afterBoot, inDataPath<&Settings::setupSubPath> },
    { TextId::programFolder, afterBoot, inDataPath<&Settings::programSubPath> },
    { TextId::vectorFolder, afterBoot, inDataPath<&Settings::vectorSubPath> },
    { TextId::programFolderAtBoot, inDataPath<&Settings::programSubPath> },
    { TextId::vectorFolderAtBoot, inDataPath<&Settings::vectorSubPath> },
    { TextId::engineFolder, inDataPath<&Settings::engineSubPath> },
    { TextId::pluginFolder, [] (CorePrcs& p)
      { return firstGiven (p.settings.virelPluginPath, inDataPath<&Settings::virelPluginSubPath> (p)); } },
    { TextId::dlvrFolder, besideModule<&Settings::dlVrSubPath> },
    { TextId::dlPresetFolder, besideModule<&Settings::dlPresetSubPath> },
    { TextId::persistentPath,
      [] (CorePrcs& p) {
          return expandPathMacros (
              firstGiven (p.settings.persistentPath, p.configuration.source.moduleFolder));
      } },
    { TextId::dataFolder, indexed,
      [] (CorePrcs& p, At i) { return p.configuration.paths.dataFolders.nameAt (i.first); } },
    { TextId::addDataFolder, writeOnly,
      [] (CorePrcs& p, Text folder) { p.configuration.paths.dataFolders.insertUnique (folder); } },
    { TextId::removeDataFolder, writeOnly,
      [] (CorePrcs& p, Text folder) { p.configuration.paths.dataFolders.removeByName (folder); } },
    { TextId::listingFolder, held, writeOnly,
      [] (CorePrcs& p, Text folder) { p.kept.listingFolder = folder; } },
    { TextId::listingPattern, held, writeOnly,
      [] (CorePrcs& p, Text pattern) { p.kept.listingPattern = pattern; } },
    { TextId::listingName, held | indexed,
      [] (CorePrcs& p, At i) { return entryOrEmpty (p.kept.listingNames, i); } },

    // Files and skins
    { TextId::configurationPath, [] (CorePrcs& p) { return p.configuration.source.path; } },
    { TextId::setupRomName, held, setting<&Settings::setupRomName>, writable },
    { TextId::userPresetPath, [] (CorePrcs& p) { return userPresetPath (p); } },
    { TextId::importName, writeOnly, [] (CorePrcs& p, Text name) { p.kept.importName.set (name); } },
    { TextId::importContainer, writeOnly,
      [] (CorePrcs& p, Text path)
      { importContainer (p.configuration.pool, p.kept.importName.get(), path); } },
    { TextId::skinPath, held,
      [] (CorePrcs& p) {
          return CoreString::concat (inDataPath<&Settings::skinSubPath> (p),
                                     p.configuration.paths.chosenSkin);
      },
      [] (CorePrcs& p, Text path) { p.settings.skinName = fileName (path); } },
    { TextId::skinName, held, setting<&Settings::skinName> },
    { TextId::alternativeSkinFolder,
      [] (CorePrcs& p)
      {
          const auto& name = p.settings.alternativeSkinName;
          return name.isEmpty() ? name : fileFolder (p.settings.dataPath).append (name);
      } },
    { TextId::alternateSkinFile, [] (CorePrcs& p) { return p.configuration.paths.alternateSkinFile; } },
    { TextId::mergeSkin, indexed,
      [] (CorePrcs& p, At i) { return entryOrEmpty (p.configuration.paths.mergeSkinAddons, i); } },
    { TextId::patchText, [] (CorePrcs& p) { return p.configuration.patchList.sourceText(); } },
    { TextId::resizeName, kept<&KeptValues::resizeName>, writable },

    // The processor and its settings
    { TextId::engineVersion, [] (CorePrcs&) { return texts::engineVersion; } },
    { TextId::diskPageText, afterBoot, [] (CorePrcs&) { return texts::nullKeyword; } },
    { TextId::poolBytes, [] (CorePrcs& p) { return formatByteSize (p.configuration.pool->allocated()); } },
    { TextId::programMemory, [] (CorePrcs&) { return formatByteSize (0); } },
    { TextId::analysisBytes, [] (CorePrcs&) { return formatByteSize (0); } },
    { TextId::configuredEngineVersion, setting<&Settings::engineVersion> },
    { TextId::magic, setting<&Settings::magic> },
    { TextId::vendor, setting<&Settings::vendor> },
    { TextId::memoryLastCategory, setting<&Settings::memoryLastCategory> },
    { TextId::serverAddress, setting<&Settings::serverAddress> },
    { TextId::serverPort, setting<&Settings::serverPort> },
    { TextId::engineServerAddress, setting<&Settings::v4ServerAddress> },
    { TextId::engineServerPort, setting<&Settings::v4ServerPort> },
    { TextId::discoveryAddress, setting<&Settings::v4DiscoveryServerAddress> },
    { TextId::discoveryPort, setting<&Settings::v4DiscoveryServerPort> },
    { TextId::discoveryName, setting<&Settings::v4DiscoveryServerName> },
    { TextId::discoveryNameSuffix, setting<&Settings::v4DiscoveryServerNameSuffix> },
    { TextId::discoveryNextAddress, setting<&Settings::v4DiscoveryNextServerAddress> },
    { TextId::discoveryNextPort, setting<&Settings::v4DiscoveryNextServerPort> },
};
} // namespace

std::span<const TextProperty> tableOf (TextId)
{
    return table;
}
} // namespace vorlan::properties
