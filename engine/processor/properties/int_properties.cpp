// A processor's variables that are 32-bit counts and numbers.
#include "engine/processor/properties/places.h"

#include "platform/scheduling.h"

namespace vorlan::properties
{
namespace
{
constexpr std::int32_t kNoPlaceYet = -2;

template <auto member>
constexpr auto midiSlot = [] (CorePrcs& p) { return p.kept.midiSlot.get().*member; };

template <auto call>
constexpr auto ofPool = [] (CorePrcs& p) { return (*p.configuration.pool.*call)(); };

template <auto member>
constexpr auto countedFromZero = [] (CorePrcs& p) { return std::int64_t (p.settings.*member) - 1; };

constexpr IntProperty table[] = {
    // Rates and blocks
    { IntId::sampleRate, status<&ProcessorStatus::sampleRate>,
      [] (CorePrcs& p, std::int32_t rate) { p.sampleRates.setRateWord (rate); } },
    { IntId::updateSampleRate, writeOnly,
      [] (CorePrcs& p, std::int32_t rate)
      {
          if (p.sampleRates.updateSampleRate (rate))
              p.chunk.reloadForRate();
      } },
    { IntId::hostSampleRate, writeOnly,
      [] (CorePrcs& p, std::int32_t rate)
      {
          if (! p.chunk.rateReloadPending)
              p.sampleRates.setHostRate (rate);
      } },
    { IntId::ringLength, [] (CorePrcs& p) { return p.configuration.sizes.workRingLength; } },
    { IntId::workerThreshold, afterBoot, writeOnly,
      [] (CorePrcs& p, std::int32_t samples) { p.unitSetup.setWorkerThreshold (samples); } },
    { IntId::hostBlockLength, setAfterBoot, units<&UnitSet::hostBlockLength>,
      [] (CorePrcs& p, std::int32_t samples) { p.unitSetup.setHostBlockLength (samples); } },
    { IntId::subBlockLength, units<&UnitSet::subBlockLength> },
    { IntId::largestShortBlock, [] (CorePrcs& p) { return p.entry.longestShortCall.load(); } },
    { IntId::processingLoad, indexed,
      [] (CorePrcs& p, At i) { return p.cpuLoad.percent (i.first, p.status.sampleRate); } },

    // Programs
    { IntId::currentLocation,
      [] (CorePrcs& p)
      {
          return (p.settings.optimisticLoadFeedback ? p.loader.loads.requestedLocation
                                                    : p.status.currentLocation)
              .load();
      },
      [] (CorePrcs& p, std::int32_t location)
      { p.loader.loads.requestedLocation = p.status.currentLocation = location; } },
    { IntId::selectProgram, writeOnly,
      [] (CorePrcs& p, std::int32_t location)
      { p.loader.selectProgram (p.boot.hasFailed() ? 0 : location); } },
    { IntId::refreshLocation,
      [] (CorePrcs& p) { return p.adopted.forceGuiRefresh ? p.status.currentLocation.load() : -1; } },
    { IntId::saveLocation, setAfterBoot,
      [] (CorePrcs& p) { return p.status.booting ? kNoPlaceYet : p.adopted.pexoraElement.load(); },
      [] (CorePrcs& p, std::int32_t place) { p.adopted.pexoraElement = place; } },
    { IntId::chunkMode, writeOnly, [] (CorePrcs& p, std::int32_t mode) { p.chunk.chunkMode = mode; } },
    { IntId::bootStep, [] (CorePrcs& p) { return p.boot.publishedReport().step; } },
    { IntId::evfFilterOrder, edit | eachEvf, evfSetting<&EvfSettings::filterOrder>, writable },

    // Host parameters and MIDI
    { IntId::turnWheel, writeOnly,
      [] (CorePrcs& p, std::int32_t count)
      {
          if (const auto turned = p.program.hostParameterRef (p.kept.wheelParameter); turned.isSet())
              turned->nudge (count);
      } },
    { IntId::parameterSteps, eachParameter, writeOnly,
      [] (CorePrcs& p, std::int32_t steps, At i)
      {
          if (steps != 0)
              parameter (p, i).setStep (1.0 / steps);
      } },
    { IntId::midiEvent, afterBoot | indexed, writeOnly,
      [] (CorePrcs& p, std::int32_t message, At i)
      {
          if (p.settings.midiChannel < 0 || p.settings.midiChannel == i.second)
              p.hostControls.receiveMidi (i.first, message);
      } },
    { IntId::midiSlotStatus, midiSlot<&MidiMappingSlot::status> },
    { IntId::midiSlotController, midiSlot<&MidiMappingSlot::controller> },
    { IntId::midiSlotSource, midiSlot<&MidiMappingSlot::source> },
    { IntId::midiSlotRawValue, midiSlot<&MidiMappingSlot::rawValue> },

    // The program library
    { IntId::nextLocation, indexed,
      [] (CorePrcs& p, At i) { return library (p).findLocations (i.first, i.second); } },
    { IntId::nextMatchingLocation, indexed,
      [] (CorePrcs& p, At i) { return library (p).findSelectedLocations (i.first, i.second); } },
    { IntId::matchCategories, ofLibrary<&ProgramLibrary::matchSelectedCategories> },
    { IntId::matchTopCategories, ofLibrary<&ProgramLibrary::matchTopCategories> },
    { IntId::changeSearchLevel, indexed,
      [] (CorePrcs& p, At i) { return library (p).stepCategoryDepth (i.first); } },
    { IntId::selectCategoryChild, indexed, writeOnly,
      [] (CorePrcs& p, std::int32_t child, At i) { library (p).setCategoryIndex (i.first, child); } },
    { IntId::categoryChildCount, ofLibrary<&ProgramLibrary::categoryChildCount> },
    { IntId::locationOfName,
      [] (CorePrcs& p)
      {
          auto& menu = p.libraries.presets.isSet() ? *p.libraries.presets : library (p);
          return menu.findLocationByName (p.kept.nameToLocate.get());
      } },

    // Presets
    { IntId::presetCount, [] (CorePrcs& p) { return p.libraries.presetCount; } },
    { IntId::selectPresetCategoryChild, indexed, writeOnly,
      [] (CorePrcs& p, std::int32_t child, At i)
      {
          if (p.libraries.presets.isSet())
              p.libraries.presets->setCategoryIndex (i.first, child);
      } },
    { IntId::presetCategoryChildCount, ofPresets<&ProgramLibrary::categoryChildCount> },

    // Lists, and the combination index, whose items are numbered from 1
    { IntId::listingCount, held, [] (CorePrcs& p) { return p.kept.listingNames.size(); } },
    { IntId::mergeSkinCount, [] (CorePrcs& p) { return p.configuration.paths.mergeSkinAddons.size(); } },
    { IntId::dataFolderCount, [] (CorePrcs& p) { return p.configuration.paths.dataFolders.size(); } },
    { IntId::combinationEntry, indexed, writeOnly,
      [] (CorePrcs& p, std::int32_t item, At i)
      { p.combinations.setItem (std::min (item, CombinationIndex::kMostItems) + 1, i.first, i.second); } },

    // The process
    { IntId::poolBytes, ofPool<&CorePool::allocated> },
    { IntId::poolPeakBytes, ofPool<&CorePool::peakAllocated> },
    { IntId::processId, [] (CorePrcs&) { return platform::processId(); } },

    // Settings
    { IntId::pexoraFirstChannel, countedFromZero<&Settings::pexoraFirstChannel> },
    { IntId::pexoraLastChannel, countedFromZero<&Settings::pexoraLastChannel> },
    { IntId::pexoraRacks, setting<&Settings::pexoraRacks> },
    { IntId::defaultModifier, setting<&Settings::defaultModifier> },
    { IntId::zoomModifier, setting<&Settings::zoomModifier> },
    { IntId::dlvrPeriod, setting<&Settings::dlVrPeriod> },
    { IntId::dlvrTime, setting<&Settings::dlVrTime> },
    { IntId::dlThreshold, setting<&Settings::dlThreshold> },
    { IntId::dlWindow, setting<&Settings::dlWindow> },
    { IntId::chunkType, setting<&Settings::chunkType> },
    { IntId::discoveryPeriod, setting<&Settings::v4DiscoveryPeriod> },
    { IntId::discoveryReplication, setting<&Settings::v4DiscoveryReplication> },
    { IntId::presetsMenuType, setting<&Settings::presetsMenuType> },
    { IntId::dynamicRateConversionType, setting<&Settings::dynamicRateConversionType> },
};
} // namespace

std::span<const IntProperty> tableOf (IntId)
{
    return table;
}
} // namespace vorlan::properties
