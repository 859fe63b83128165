// A processor's variables that are truth values.
#include "engine/processor/properties/places.h"

namespace vorlan::properties
{
namespace
{
template <const auto& place>
constexpr auto takeFlag = [] (CorePrcs& p) { return place (p).exchange (false); };

constexpr auto pollMeters = [] (CorePrcs& p) { return p.meters.pollMeters(); };
constexpr auto applyListFile = [] (CorePrcs& p)
{ return p.setupLists.reloadLibraryList (p.kept.listFileName.get()); };

void setPacingOff (CorePrcs& p, bool off)
{
    p.program.header.invisibleThread = off;
    p.switches.pacingOff = off;
}

// Until the reload, the host's sample rate is ignored.
bool takeRateConversionRequest (CorePrcs& p)
{
    if (! p.sampleRates.takeConversionRequest())
        return false;

    p.chunk.rateReloadPending = true;
    return true;
}

bool isLibraryReloadDue (CorePrcs& p)
{
    return p.kept.libraryReload && ! p.loader.loads.pluginProgram;
}

constexpr BoolProperty table[] = {
    // Boot, standby and the flow of audio
    { BoolId::fastBootInForce,
      [] (CorePrcs& p) { return p.settings.fastBoot && ! p.configuration.source.installerOverlayUsed; } },
    { BoolId::booting, status<&ProcessorStatus::booting> },
    { BoolId::bootPending, status<&ProcessorStatus::booting> },
    { BoolId::bootStep, writeOnly, [] (CorePrcs& p, bool runAll) { p.boot.bootAndPublish (runAll); } },
    { BoolId::bootStepWasFirst, [] (CorePrcs& p) { return p.boot.publishedReport().first; } },
    { BoolId::bootStepWasLast, [] (CorePrcs& p) { return p.boot.publishedReport().last; } },
    { BoolId::bootStepResult, [] (CorePrcs& p) { return p.boot.publishedReport().succeeded; } },
    { BoolId::completeBoot, [] (CorePrcs& p) { return p.boot.completeBootIfPending(); } },
    { BoolId::standby, [] (CorePrcs& p) { return p.gate.isStandby(); },
      [] (CorePrcs& p, bool on) { p.gate.setStandbyFlag (on); } },
    { BoolId::bypass, [] (CorePrcs& p) { return p.gate.isStandbyReported(); },
      [] (CorePrcs& p, bool on)
      {
          if (! p.settings.noBypass)
              p.standby.setSoftwareBypass (on);
      } },
    { BoolId::refreshPending, takeFlag<status<&ProcessorStatus::refreshPending>> },
    { BoolId::processedSincePoll, takeFlag<status<&ProcessorStatus::processedSincePoll>> },
    { BoolId::pollMeters, pollMeters },
    { BoolId::pollFirstMeters, pollMeters },
    { BoolId::overloadShown, [] (CorePrcs& p) { return p.meters.timedFlagShown.load(); } },
    { BoolId::workerHandOff, afterBoot, units<&UnitSet::workerHandOff> },
    { BoolId::threaded, afterBoot, [] (CorePrcs& p) { return p.configuration.sizes.useWorker; } },
    { BoolId::sideChainRequest, edit, writeOnly,
      [] (CorePrcs& p, bool wanted)
      {
          p.dispatch.sideChainRequest = wanted;
          p.dispatch.updateSideChain();
      } },
    { BoolId::sideChainActive, [] (CorePrcs& p) { return p.dispatch.sideChainActive.load(); } },
    { BoolId::sideChainUnwanted,
      [] (CorePrcs& p) { return p.settings.legacyStereoChannel || ! p.dispatch.sideChainRequest; } },
    { BoolId::rateDiffersFromConfigured, [] (CorePrcs& p) { return p.configuration.rateForced; } },

    // Batches, loads and state
    { BoolId::runBatchStep, [] (CorePrcs& p) { return p.batch.runBatch(); } },
    { BoolId::controllerAttached, ofPart<&CorePrcs::batch, &BatchInterpreter::controllerAttached>, writable },
    { BoolId::programReady, loads<&LoadStatus::programReady> },
    { BoolId::pluginProgram, loads<&LoadStatus::pluginProgram> },
    { BoolId::hostedSetupChanged, loads<&LoadStatus::hostedSetupChanged>, writable },
    { BoolId::locationLoaded, takeFlag<loads<&LoadStatus::locationLoaded>> },
    { BoolId::shortLoad, takeFlag<loads<&LoadStatus::shortLoad>> },
    { BoolId::loadFinished,
      [] (CorePrcs& p) { return p.loader.loads.loadFinished && ! p.chunk.inProgress; } },
    { BoolId::filesLoadedOrIdle,
      [] (CorePrcs& p) { return p.loader.loads.filesLoaded || ! p.chunk.inProgress; } },
    { BoolId::takeRateConversionRequest, afterBoot,
      [] (CorePrcs& p) { return takeRateConversionRequest (p); } },
    { BoolId::refreshLastChunk,
      [] (CorePrcs& p)
      {
          p.chunk.takeRateSnapshot();
          return false;
      } },
    { BoolId::chunkOption, writeOnly, [] (CorePrcs& p, bool on) { p.chunk.recordsSelection = on; } },
    { BoolId::chunkFirstLazyForcedRate, writeOnly,
      [] (CorePrcs& p, bool on) { p.settings.chunkFirstLazyForcedRate = on; } },
    { BoolId::applyListFile, applyListFile },
    { BoolId::reloadListFile, applyListFile },
    { BoolId::libraryReload, kept<&KeptValues::libraryReload> },
    { BoolId::libraryReloadDue, [] (CorePrcs& p) { return isLibraryReloadDue (p); } },
    { BoolId::testLibraryReload,
      [] (CorePrcs& p)
      {
          p.kept.libraryReload = true;
          return isLibraryReloadDue (p);
      } },
    { BoolId::routingFound, ofPart<&CorePrcs::configuration, &Configuration::routingFound>, writable },
    { BoolId::channelFunctionsChanged,
      [] (CorePrcs& p) { return p.configuration.channelFunctions.variantsChanged.load(); } },
    { BoolId::takeChannelFunctionsChanged,
      [] (CorePrcs& p) { return p.configuration.channelFunctions.variantsChanged.exchange (false); } },
    { BoolId::skinChoiceHidden, kept<&KeptValues::skinChoiceHidden>, writable },
    { BoolId::resizeValues, kept<&KeptValues::resizeValues>, writable },
    { BoolId::marked, kept<&KeptValues::marked>,
      [] (CorePrcs& p, bool raise)
      {
          if (raise)
              p.kept.marked = true;
      } },

    // The program
    { BoolId::programPacked, afterBoot,
      [] (CorePrcs& p) { return library (p).isLocationPacked (p.status.currentLocation); } },
    { BoolId::programRateFromProgram, afterBoot,
      ofPart<&CorePrcs::programRate, &ProgramRate::programRateFromProgram>, writable },
    { BoolId::selectCrossfade, indexed,
      [] (CorePrcs& p, At i) { return p.unitSetup.selectCrossfade (std::int16_t (i.first)); } },
    { BoolId::forceOt2, afterBoot | held, header<&Header::forceOt2>, writable },
    { BoolId::invisibleThread, afterBoot | edit, header<&Header::invisibleThread>,
      [] (CorePrcs& p, bool on) { setPacingOff (p, on); } },
    { BoolId::hybridMode, afterBoot | held, header<&Header::forceHybrid> },
    { BoolId::monoMode, afterBoot | edit, header<&Header::forceMono>, writable },
    { BoolId::rateDiffers, afterBoot, adopted<&AdoptedProgram::rateDiffers> },
    { BoolId::programNameChanged, held, [] (CorePrcs& p) { return p.program.nameChanged; } },
    { BoolId::programHasAux, held, [] (CorePrcs& p) { return p.program.inUse().hasAuxSection; } },
    { BoolId::programNoEdit, held, header<&Header::noEdit> },
    { BoolId::algorithmUsable, indexed,
      [] (CorePrcs& p, At i) { return p.units.isAlgorithmUsable (i.first); } },
    { BoolId::unitUsesLengthSet, held | indexed,
      [] (CorePrcs& p, At i) { return p.unitSetup.unitFlag (i.first, i.second); } },
    { BoolId::elementSideRequest, held | indexed, writeOnly,
      [] (CorePrcs& p, bool on, At i) { p.program.setElementForceOt2 (i.first, on); } },
    { BoolId::funOperandAIsConstant, held | eachFun,
      [] (CorePrcs& p, At i) { return fun (p, i).a.isConstant(); } },
    { BoolId::funOperandBIsConstant, held | eachFun,
      [] (CorePrcs& p, At i) { return fun (p, i).b.isConstant(); } },
    { BoolId::prmOperandAIsConstant, held | eachPrm,
      [] (CorePrcs& p, At i) { return prm (p, i).a.isConstant(); } },
    { BoolId::prmOperandBIsConstant, held | eachPrm,
      [] (CorePrcs& p, At i) { return prm (p, i).b.isConstant(); } },
    { BoolId::prmShown, held | eachPrm, [] (CorePrcs& p, At i) { return prm (p, i).isOnDisplay(); },
      [] (CorePrcs& p, bool show, At i)
      {
          prm (p, i).setShown (show);
          p.hostControls.bindHostParameters();
      } },

    // Host parameters and MIDI
    { BoolId::parameterUsesSecondSlot, eachParameter,
      [] (CorePrcs& p, At i) { return p.status.booting || parameter (p, i).usesSecondSlot(); } },
    { BoolId::parameterSelectSecondSlot, eachParameter, writeOnly,
      [] (CorePrcs& p, bool second, At i) { parameter (p, i).useSecondSlot (second); } },
    { BoolId::parameterActive, eachParameter,
      [] (CorePrcs& p, At i) { return parameter (p, i).isActive(); } },
    { BoolId::midiReceived, [] (CorePrcs& p) { return p.midiMap.takeReceived(); } },
    { BoolId::midiSlotLearning, [] (CorePrcs& p) { return p.kept.midiSlot.get().learning; } },

    // Libraries and the combination index, whose items are numbered from 1
    { BoolId::categoryIsLeaf, ofLibrary<&ProgramLibrary::categoryLeaf> },
    { BoolId::presetCategoryIsLeaf, ofPresets<&ProgramLibrary::categoryLeaf> },
    { BoolId::combinationHasItem, below (CombinationIndex::kMostItems),
      [] (CorePrcs& p, At i)
      { return p.combinations.combinationHas (p.status.currentLocation, i.first + 1); } },
    { BoolId::combinationsEnabled, [] (CorePrcs& p) { return p.combinations.isEnabled(); } },

    // Settings
    { BoolId::scanBoot, afterBoot, setting<&Settings::scanBoot>, writable },
    { BoolId::fastBoot, afterBoot, setting<&Settings::fastBoot>, writable },
    { BoolId::autoThread, afterBoot, setting<&Settings::autoThread>, writable },
    { BoolId::noDrop, afterBoot | edit, setting<&Settings::noDrop>,
      [] (CorePrcs& p, bool on)
      {
          p.settings.noDrop = on;
          setPacingOff (p, on);
      } },
    { BoolId::fullPageSet, setting<&Settings::mode>, writable },
    { BoolId::fineProgramRate, setting<&Settings::up> },
    { BoolId::hasMixRate, [] (CorePrcs& p) { return p.settings.mixRate > 0; } },
    { BoolId::dataInContainer, [] (CorePrcs& p) { return p.configuration.paths.isContainer; } },
    { BoolId::dynamicRateConversion, [] (CorePrcs& p) { return p.sampleRates.convertsDynamically(); } },
    { BoolId::legacyStereoChannel, setting<&Settings::legacyStereoChannel> },
    { BoolId::coreH, setting<&Settings::coreH> },
    { BoolId::noBypass, setting<&Settings::noBypass> },
    { BoolId::forceInternal, setting<&Settings::forceInternal> },
    { BoolId::ghost, setting<&Settings::ghost> },
    { BoolId::syncOffset, setting<&Settings::syncOffset> },
    { BoolId::zeroLatency, setting<&Settings::zeroLatency> },
    { BoolId::autoHostBuffer, setting<&Settings::autoHostBuffer> },
    { BoolId::lazyLoading, setting<&Settings::lazyLoading> },
    { BoolId::trueDummy, setting<&Settings::trueDummy> },
    { BoolId::mvcParameters, setting<&Settings::mvcParameters> },
    { BoolId::lazyScanMenu, setting<&Settings::lazyScanMenu> },
    { BoolId::browser, setting<&Settings::browser> },
    { BoolId::settings, setting<&Settings::settings> },
    { BoolId::disableLedSpeed, setting<&Settings::disableLedSpeed> },
    { BoolId::extPresetDisable, setting<&Settings::extPresetDisable> },
    { BoolId::pexoraClient, setting<&Settings::pexoraClient> },
    { BoolId::pexoraServer, setting<&Settings::pexoraServer> },
    { BoolId::pexoraBanks, setting<&Settings::pexoraBanks> },
    { BoolId::roundSequence, setting<&Settings::roundSequence> },
    { BoolId::serverBackupAddress, setting<&Settings::v4ServerBackupAddress> },
    { BoolId::editVdsp, setting<&Settings::editVdsp> },
    { BoolId::lazyLoadControl, setting<&Settings::lazyLoadControl> },
    { BoolId::manualPriority, setting<&Settings::manualPriority> },
    { BoolId::disableBitmapPriority, setting<&Settings::disableBitmapPriority> },
    { BoolId::disableButtonPriority, setting<&Settings::disableButtonPriority> },
    { BoolId::enableAltShortcut, setting<&Settings::enableAltShortcut> },
    { BoolId::chunkAddOnSetup, setting<&Settings::chunkAddonSetup> },
    { BoolId::columnMode, setting<&Settings::columnMode> },
    { BoolId::carbonCopy, setting<&Settings::carbonCopy> },
    { BoolId::dynamicChannelFunctions, setting<&Settings::dynamicChanFun> },
};
} // namespace

std::span<const BoolProperty> tableOf (BoolId)
{
    return table;
}
} // namespace vorlan::properties
