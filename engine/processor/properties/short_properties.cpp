// A processor's variables that are 16-bit numbers.
#include "engine/processor/properties/file_properties.h"
#include "engine/processor/properties/places.h"

namespace vorlan::properties
{
namespace
{
void setExportQuality (CorePrcs& p, std::int16_t divisor)
{
    const std::int32_t quality = std::max<std::int32_t> (divisor, 1);
    if (quality == p.settings.exportAudioQuality)
        return;

    const AudioGate::Pause pause (p.gate);
    p.settings.exportAudioQuality = quality;
    p.programRate.selectProgramRate (p.programRate.programRateRequest);
}

constexpr ShortProperty table[] = {
    // Units. The setters take their locks themselves.
    { ShortId::maxUnits, setting<&Settings::hDimMax> },
    { ShortId::unitCount, units<&UnitSet::unitCount> },
    { ShortId::crossfadeType, units<&UnitSet::crossfadeType> },
    { ShortId::unitLimit, setting<&Settings::hDim>,
      [] (CorePrcs& p, std::int16_t limit) { p.unitSetup.setUnitLimit (limit); } },
    { ShortId::programUnitLimit, readHeld, header<&Header::hDim>,
      [] (CorePrcs& p, std::int16_t limit) { p.unitSetup.setProgramUnitLimit (limit); } },
    { ShortId::optimisationLevel, setting<&Settings::oTimed>,
      [] (CorePrcs& p, std::int16_t level) { p.unitSetup.setOptimizationLevel (level); } },
    { ShortId::defaultAlgorithm, setting<&Settings::oFreqd>,
      [] (CorePrcs& p, std::int16_t index) { p.unitSetup.setDefaultAlgorithm (index); } },

    // The program. For EVFs, DNMs and ENVs, what is set waits for the command that applies it.
    { ShortId::evfDetector, edit | eachEvf, evfSetting<&EvfSettings::detectorType>, writable },
    { ShortId::dnmType, held | eachDnm,
      [] (CorePrcs& p, At i) { return ! dnm (p, i).settings().compression; },
      [] (CorePrcs& p, std::int16_t type, At i) { dnm (p, i).edits().compression = type == 0; } },
    { ShortId::dnmRatioCurve, held | eachDnm,
      [] (CorePrcs& p, At i)
      { return dnm (p, i).settings().curveEnabled ? dnm (p, i).settings().curveOrder + 1 : 0; },
      [] (CorePrcs& p, std::int16_t curve, At i)
      {
          dnm (p, i).edits().curveEnabled = curve > 0;
          dnm (p, i).edits().curveOrder = std::int16_t (std::max<int> (curve, 0) - 1);
      } },
    { ShortId::envCurve, held | eachEnvSegment,
      [] (CorePrcs& p, At i) { return env (p, i).settings().curves[std::size_t (i.second)]; },
      [] (CorePrcs& p, std::int16_t curve, At i)
      { env (p, i).edits().curves[std::size_t (i.second)] = curve; } },
    { ShortId::programGroup, adopted<&AdoptedProgram::groupFlag> },

    // A request's number is read once, after the next selection or when the gate is opened.
    { ShortId::requestSlot, [] (CorePrcs& p) { return p.loader.loads.pendingCopy.exchange (0); },
      [] (CorePrcs& p, std::int16_t slot) { p.loader.loads.pendingValue = slot; } },
    { ShortId::requestGate, loads<&LoadStatus::pendingGate>,
      [] (CorePrcs& p, std::int16_t gate)
      {
          p.loader.loads.pendingGate = gate;
          if (gate > 0)
              p.loader.loads.pendingCopy = p.loader.loads.pendingValue.load();
      } },

    // Host parameters and MIDI
    { ShortId::parameterTag, eachParameter, [] (CorePrcs& p, At i) { return parameter (p, i).tag(); } },
    { ShortId::parameterDirection, each<decltype (LevelMeters::parameterDirections)>,
      [] (CorePrcs& p, At i) { return p.meters.parameterDirections[std::size_t (i.first)].load(); } },
    { ShortId::midiMapEntry, indexed, writeOnly,
      [] (CorePrcs& p, std::int16_t slot, At i) { p.midiMap.editSlot (slot, i.first, i.second); } },
    { ShortId::selectMidiSlot, writeOnly,
      [] (CorePrcs& p, std::int16_t slot)
      {
          if (slot >= 0 && slot < MidiControllerMap::slotCount)
              p.kept.midiSlot.set (p.midiMap.slot (slot));
      } },

    // The processor's place in its instance
    { ShortId::row, setting<&Settings::row> },
    { ShortId::column, setting<&Settings::col> },
    { ShortId::routingInput, [] (CorePrcs& p) { return p.configuration.channelFunctions.input.load(); } },
    { ShortId::routingOutput, [] (CorePrcs& p) { return p.configuration.channelFunctions.output.load(); } },
    { ShortId::routingCell, [] (CorePrcs& p) { return p.configuration.routingCell.load(); } },
    { ShortId::instanceNumber, status<&ProcessorStatus::instanceNumber>, writable },
    { ShortId::instanceCount, [] (CorePrcs&) { return 1; } },
    { ShortId::messageStatus, [] (CorePrcs& p) { return p.messageLines->capacity(); } },
    { ShortId::propertySkinCount, [] (CorePrcs& p)
      { return PropertyFile (p.settings, library (p), p.status.currentLocation).skinCount(); } },

    // Settings
    { ShortId::exportAudioQuality, setting<&Settings::exportAudioQuality>,
      [] (CorePrcs& p, std::int16_t divisor) { setExportQuality (p, divisor); } },
    { ShortId::meterType, setting<&Settings::meterType>,
      [] (CorePrcs& p, std::int16_t type) { p.meters.applyMeterType (type, true); } },
    { ShortId::fastBoot, setting<&Settings::fastBoot>, writable },
    { ShortId::fontColour, setting<&Settings::fontColour>, writable },
    { ShortId::loaderPriority, setting<&Settings::loaderPriority>, writable },
    { ShortId::logLevel, setting<&Settings::logLevel> },
    { ShortId::forColumn, setting<&Settings::forColumn> },
    { ShortId::setupCount, setting<&Settings::setups> },
    { ShortId::knobControl, setting<&Settings::knobControl> },
    { ShortId::expansions, setting<&Settings::expansions> },
    { ShortId::expandedAuxs, setting<&Settings::expandedAuxs> },
    { ShortId::routingChannels, setting<&Settings::routingChannels> },
    { ShortId::disableParallelVarsBatch, setting<&Settings::disableParallelVarsBatch> },
    { ShortId::inputChannels, setting<&Settings::inputChannels> },
    { ShortId::carbonChannels, setting<&Settings::carbonChannels> },
};
} // namespace

std::span<const ShortProperty> tableOf (ShortId)
{
    return table;
}
} // namespace vorlan::properties
