// A processor's variables that are 32-bit lengths, times and rates.
#include "engine/processor/properties/places.h"

namespace vorlan::properties
{
namespace
{
// The longest kernel of the second length set, also where a unit plays the first.
std::int32_t tailLength (CorePrcs& p)
{
    if (p.gate.isStandby())
        return 0;

    const AudioGate::ProgramHold hold (p.gate);
    std::int32_t longest = 0;
    for (int unit = 0; unit < p.units.unitCount; ++unit)
        longest = std::max<std::int32_t> (longest, p.program.element (unit).lengths.length[1]);
    return longest;
}

void setProgramRate (CorePrcs& p, std::int32_t microseconds)
{
    const AudioGate::Pause pause (p.gate);
    p.programRate.explicitProgramRate = microseconds;
    p.programRate.selectProgramRate (microseconds);
}

// Times are given in samples at the present sample rate. A page of the panel writes all values of an element,
// so the same count is no edit.
void changeTime (CorePrcs& p, SampledTime& time, std::int32_t samples)
{
    if (samples != time)
        time = { samples, p.status.sampleRate };
}

template <auto member>
constexpr auto changeEvfTime = [] (CorePrcs& p, std::int32_t samples, At i)
{ changeTime (p, evfSetting<member> (p, i), samples); };

constexpr auto lengthLimit = [](CorePrcs & p, At i) -> auto&
{
    return i.first == 0 ? p.settings.lTimed : p.settings.lFreqd;
};

constexpr LongProperty table[] = {
    // The program
    { LongId::programSampleRate, afterBoot | held, [] (CorePrcs& p) { return p.program.programRate(); } },
    { LongId::programLookAhead, afterBoot | edit, header<&Header::lookAhead>,
      [] (CorePrcs& p, std::int32_t time)
      {
          p.program.header.lookAhead = time;
          p.switches.adoptLookAhead (p.program);
      } },
    { LongId::programRate, afterBoot, [] (CorePrcs& p) { return p.programRate.programRateSetting.load(); },
      [] (CorePrcs& p, std::int32_t time) { setProgramRate (p, time); } },
    { LongId::firstVectorRate, afterBoot, adopted<&AdoptedProgram::firstVectorRate> },
    { LongId::secondVectorRate, afterBoot, adopted<&AdoptedProgram::programSampleRate> },
    { LongId::tailLength, afterBoot, [] (CorePrcs& p) { return tailLength (p); } },
    { LongId::elementTimedLength, held | indexed,
      [] (CorePrcs& p, At i) { return p.program.element (i.first).lengths.length[0]; } },
    { LongId::evfMinAttack, edit | eachEvf, evfSetting<&EvfSettings::minAttack>,
      changeEvfTime<&EvfSettings::minAttack> },
    { LongId::evfMaxAttack, edit | eachEvf, evfSetting<&EvfSettings::maxAttack>,
      changeEvfTime<&EvfSettings::maxAttack> },
    { LongId::evfMinRelease, edit | eachEvf, evfSetting<&EvfSettings::minRelease>,
      changeEvfTime<&EvfSettings::minRelease> },
    { LongId::evfMaxRelease, edit | eachEvf, evfSetting<&EvfSettings::maxRelease>,
      changeEvfTime<&EvfSettings::maxRelease> },
    { LongId::envTime, held | eachEnvSegment,
      [] (CorePrcs& p, At i) { return env (p, i).settings().stageLengths[std::size_t (i.second)]; },
      [] (CorePrcs& p, std::int32_t samples, At i)
      { changeTime (p, env (p, i).edits().stageLengths[std::size_t (i.second)], samples); } },
    { LongId::wheelParameter, afterBoot, writeOnly,
      [] (CorePrcs& p, std::int32_t index) { p.kept.wheelParameter = index; } },

    // The audio thread may call these. rackLatency and rackOffset have no row, since no processor uses them.
    { LongId::latency, [] (CorePrcs& p) { return p.compensation.reportedLatency(); } },
    { LongId::advanceModulation, writeOnly,
      [] (CorePrcs& p, std::int32_t samples) { p.clock.advanceModulation (samples); } },

    // Settings
    { LongId::rateConversion, afterBoot | held, setting<&Settings::rateConversion>,
      [] (CorePrcs& p, std::int32_t mode)
      {
          if (mode >= 0)
              p.settings.rateConversion = mode;
          p.program.rateConversion = p.settings.rateConversion;
      } },
    { LongId::configuredProgramRate, setting<&Settings::programRate>,
      [] (CorePrcs& p, std::int32_t time)
      {
          if (p.settings.programRate.exchange (time) == time)
              return;
          p.programRate.programRateFromProgram = true;
          setProgramRate (p, time);
      } },
    { LongId::lengthLimit, below (2), lengthLimit, writable },
    { LongId::dspBlockLength, [] (CorePrcs& p) { return p.configuration.sizes.dspBlockLength; } },
    { LongId::configuredDspBlockLength, setting<&Settings::dspBuffer>, writable },
    { LongId::forceOffset, setting<&Settings::forceOffset>, writable },
    { LongId::guiRate, setting<&Settings::guiRate>, writable },
    { LongId::guiFeedbackRate, setting<&Settings::guiFeedbackRate> },
    { LongId::guiFeedbackQuantizedRate, setting<&Settings::guiFeedbackQuantizedRate> },
};
} // namespace

std::span<const LongProperty> tableOf (LongId)
{
    return table;
}
} // namespace vorlan::properties
