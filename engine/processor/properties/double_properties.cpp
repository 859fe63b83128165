// A processor's variables that are real numbers.
#include "engine/processor/properties/places.h"

namespace vorlan::properties
{
namespace
{
constexpr double kSecondsPerDay = 86'400;
constexpr int kShownDspBlocks = 64;
constexpr Rules eachLengthSet = below (0, 2);

double toMicroseconds (CorePrcs& p, double samples)
{
    return samples * 1e6 / std::max (p.status.sampleRate.load(), 1);
}

// In a hybrid program the second length set of H1 is that of the tail.
const Element& secondSetOf (CorePrcs& p, At i)
{
    return p.program.element (p.units.hybridMode && i.first == 0 ? p.program.lastElement() : i.first);
}

// The level in dB of an AUX control or, with a second index, of an EVF.
double auxLevel (CorePrcs& p, At i)
{
    if (i.second >= 0)
        return i.second < ProgramClock::kFollowers ? gainToDb (p.clock.requestFollowerLevel (i.second)) : 0;

    const AudioGate::ProgramHold hold (p.gate);
    const auto control = p.program.auxRef (i.first);
    return control.isSet() ? gainToDb (control->value()) : 0;
}

void setLfoRates (LfoModulator& modulator, double lowest, double highest)
{
    auto settings = modulator.settings();
    settings.minRate = lowest;
    settings.maxRate = highest;
    modulator.configure (settings);
}

template <int index>
constexpr auto gain = [] (CorePrcs& p)
{ return 2 * parameter (p, { index }).normalized (Slot::current, HostParameter::Freeze::respect); };

template <Slot slot>
constexpr auto normalized = [] (CorePrcs& p, At i) { return parameter (p, i).normalized (slot); };

template <Slot slot>
constexpr auto automate = [] (CorePrcs& p, double value, At i)
{ p.hostControls.setHostParameter (i.first, value, slot == Slot::first); };

template <Slot slot>
constexpr auto plain = [] (CorePrcs& p, At i) { return parameter (p, i).plain (slot); };

template <Slot slot, bool active>
constexpr auto setPlain = [] (CorePrcs& p, double value, At i)
{ parameter (p, i).setPlain (value, active, slot); };

template <auto member>
constexpr auto changeDnm = [] (CorePrcs& p, double value, At i) { dnmEdit<member> (p, i) = value; };

template <auto member>
constexpr auto changeEnv = [] (CorePrcs& p, double value, At i) { envEdit<member> (p, i) = value; };

constexpr auto meterLevel = [] (CorePrcs& p, At i)
{ return p.meters.meterLevels[std::size_t (i.first)].load(); };

constexpr DoubleProperty table[] = {
    // The program
    { DoubleId::gainPadIn, afterBoot | edit, header<&Header::gainPadIn>, writable },
    { DoubleId::gainPadOut, afterBoot | edit, header<&Header::gainPadOut>, writable },
    { DoubleId::gainIn, afterBoot, gain<ProgramComponents::kGainIn> },
    { DoubleId::gainOut, afterBoot, gain<ProgramComponents::kGainOut> },
    // Only a load shortens a DELAYER's time by the latency of the feedback loop. When the feedback is raised
    // from 0, the echoes lie further apart by that much until the next load.
    { DoubleId::feedbackFactor, afterBoot | edit, header<&Header::feedbackFactor>,
      [] (CorePrcs& p, double factor)
      {
          p.program.header.feedbackFactor = factor;
          p.switches.feedbackOn = factor > 0;
      } },
    { DoubleId::gainDryFactor, afterBoot | edit, header<&Header::gainDryFactor>, writable },
    { DoubleId::crossfadeCurve, afterBoot, [] (CorePrcs& p) { return p.units.crossfadeType + 1; } },
    { DoubleId::signalValue, eachSignal,
      [] (CorePrcs& p, At i) { return p.program.signals().value (Signal (i.first + 1)); } },

    // Its elements. The setters take their locks themselves.
    { DoubleId::elementFadeOut, readHeld | indexed,
      [] (CorePrcs& p, At i) { return toMicroseconds (p, secondSetOf (p, i).lengths.fadeOutLength[1]); },
      [] (CorePrcs& p, double time, At i) { p.unitSetup.setUnitFadeOut (i.first, time); } },
    { DoubleId::elementLongestFadeOut, held | indexed,
      [] (CorePrcs& p, At i) { return toMicroseconds (p, secondSetOf (p, i).lengths.longestFadeOut (1)); } },
    { DoubleId::elementRequestedLength, held | eachLengthSet,
      [] (CorePrcs& p, At i)
      { return toMicroseconds (p, p.program.element (i.first).lengths.requested[std::size_t (i.second)]); } },
    { DoubleId::elementLongestLength, held | eachLengthSet,
      [] (CorePrcs& p, At i) { return toMicroseconds (p, p.program.element (i.first).lengths.greatest); } },
    { DoubleId::elementLength, readHeld | eachLengthSet,
      [] (CorePrcs& p, At i) { return p.unitSetup.unitLengthMicros (i.first, i.second); },
      [] (CorePrcs& p, double time, At i) { p.unitSetup.setUnitLength (i.first, i.second, time); } },

    // LFOs and FUNs
    { DoubleId::lfoRateQuantize, edit | eachLfo,
      [] (CorePrcs& p, At i) { return std::max (lfo (p, i).settings().rateQuantize, 0.0); },
      changeLfo<&LfoSettings::rateQuantize> },
    { DoubleId::lfoPhase, edit | eachLfo, lfoSetting<&LfoSettings::phaseFactor>,
      changeLfo<&LfoSettings::phaseFactor> },
    { DoubleId::lfoRateLowerLimit, eachLfo, [] (CorePrcs&) { return LfoModulator::kNominalMinRate; } },
    { DoubleId::lfoRateUpperLimit, eachLfo, [] (CorePrcs&) { return LfoModulator::kNominalMaxRate; } },
    { DoubleId::lfoMinRate, held | eachLfo, lfoSetting<&LfoSettings::minRate> },
    { DoubleId::lfoMaxRate, held | eachLfo, lfoSetting<&LfoSettings::maxRate> },
    { DoubleId::lfoNewMinRate, edit | eachLfo, writeOnly,
      [] (CorePrcs& p, double rate, At i)
      { setLfoRates (lfo (p, i), rate, std::max (rate, lfo (p, i).settings().maxRate)); } },
    { DoubleId::lfoNewMaxRate, edit | eachLfo, writeOnly,
      [] (CorePrcs& p, double rate, At i)
      { setLfoRates (lfo (p, i), std::min (rate, lfo (p, i).settings().minRate), rate); } },
    { DoubleId::funOperandA, held | eachFun, [] (CorePrcs& p, At i) { return fun (p, i).a.constant(); } },
    { DoubleId::funOperandB, held | eachFun, [] (CorePrcs& p, At i) { return fun (p, i).b.constant(); } },

    // EVFs
    { DoubleId::evfOutputBalance, held | eachEvf, evfSetting<&EvfSettings::outputBalance> },
    // Until the follower is configured anew, the output counts twice as much as the balance says.
    { DoubleId::evfNewOutputBalance, edit | eachEvf, writeOnly,
      [] (CorePrcs& p, double balance, At i)
      {
          evf (p, i).editSettings().outputBalance = balance;
          evf (p, i).setOutputWeight (balance);
      } },
    { DoubleId::evfAttackMinimum, held | eachEvf,
      [] (CorePrcs& p, At i) { return evf (p, i).attackControl().minimum(); } },
    { DoubleId::evfAttackMaximum, held | eachEvf,
      [] (CorePrcs& p, At i) { return evf (p, i).attackControl().maximum(); } },
    { DoubleId::evfReleaseMinimum, held | eachEvf,
      [] (CorePrcs& p, At i) { return evf (p, i).releaseControl().minimum(); } },
    { DoubleId::evfReleaseMaximum, held | eachEvf,
      [] (CorePrcs& p, At i) { return evf (p, i).releaseControl().maximum(); } },
    { DoubleId::evfFilterFrequency, edit | eachEvf, evfSetting<&EvfSettings::filterFrequency>, writable },

    // DNMs and ENVs: a get reads the settings in force, and what is set waits for the command that applies
    // it.
    { DoubleId::dnmRange, held | eachDnm, [] (CorePrcs& p, At i) { return dnm (p, i).settings().rangeLimit; },
      changeDnm<&DnmSettings::rangeLimit> },
    { DoubleId::dnmGainPad, held | eachDnm, [] (CorePrcs& p, At i) { return dnm (p, i).settings().gainPad; },
      changeDnm<&DnmSettings::gainPad> },
    { DoubleId::envLevel, held | eachEnvSegment,
      [] (CorePrcs& p, At i) { return env (p, i).settings().levels[std::size_t (i.second)]; },
      [] (CorePrcs& p, double level, At i) { env (p, i).edits().levels[std::size_t (i.second)] = level; } },
    { DoubleId::envFirstAmount, held | eachEnv,
      [] (CorePrcs& p, At i) { return env (p, i).settings().levelFactor; },
      changeEnv<&EnvSettings::levelFactor> },
    { DoubleId::envSecondAmount, held | eachEnv,
      [] (CorePrcs& p, At i) { return env (p, i).settings().timeFactor; },
      changeEnv<&EnvSettings::timeFactor> },

    // PRMs
    { DoubleId::prmBarFill, held | eachPrm, [] (CorePrcs& p, At i) { return prm (p, i).barPosition(); } },
    { DoubleId::prmDisplayValue, held | eachPrm,
      [] (CorePrcs& p, At i) { return prm (p, i).displayValue(); } },
    { DoubleId::prmOperandA, held | eachPrm, [] (CorePrcs& p, At i) { return prm (p, i).a.constant(); } },
    { DoubleId::prmOperandB, held | eachPrm, [] (CorePrcs& p, At i) { return prm (p, i).b.constant(); } },
    { DoubleId::prmMinValue, held | eachPrm, prmDisplay<&PrmDisplay::minValue>, writable },
    { DoubleId::prmMaxValue, held | eachPrm, prmDisplay<&PrmDisplay::maxValue>, writable },
    { DoubleId::prmBarMinValue, held | eachPrm, prmDisplay<&PrmDisplay::barMin>, writable },
    { DoubleId::prmBarMaxValue, held | eachPrm, prmDisplay<&PrmDisplay::barMax>, writable },

    // Host parameters. The audio thread may call these.
    { DoubleId::parameter, afterBoot | eachParameter, normalized<Slot::current>, automate<Slot::current> },
    { DoubleId::parameterBase, afterBoot | eachParameter, normalized<Slot::first>, automate<Slot::first> },
    { DoubleId::parameterBaseQuiet, getAfterBoot | eachParameter, normalized<Slot::first>,
      [] (CorePrcs& p, double value, At i) { parameter (p, i).setNormalized (value); } },
    { DoubleId::parameterPlain, eachParameter, plain<Slot::current>, setPlain<Slot::current, false> },
    { DoubleId::parameterBasePlain, eachParameter, plain<Slot::first>, setPlain<Slot::first, false> },
    { DoubleId::parameterPlainActive, eachParameter, writeOnly, setPlain<Slot::current, true> },
    { DoubleId::parameterBasePlainActive, eachParameter, writeOnly, setPlain<Slot::first, true> },
    { DoubleId::parameterAuxiliary, eachParameter,
      [] (CorePrcs& p, At i) { return parameter (p, i).auxValue(); },
      [] (CorePrcs& p, double value, At i) { parameter (p, i).setAuxValue (value); } },
    { DoubleId::parameterMirror, eachParameter, writeOnly,
      [] (CorePrcs& p, double value, At i) { parameter (p, i).mirror (value); } },

    // Meters
    { DoubleId::routedMeterLevel, below (LevelMeters::kShown), meterLevel },
    { DoubleId::meterLevel, below (LevelMeters::kShown), meterLevel },
    { DoubleId::auxLevel, afterBoot | indexed, [] (CorePrcs& p, At i) { return auxLevel (p, i); } },

    // Settings and the processor
    { DoubleId::lookAhead, afterBoot,
      [] (CorePrcs& p) { return toMicroseconds (p, p.configuration.lookahead); },
      [] (CorePrcs& p, double time) { p.configuration.setLookahead (time, p.status.sampleRate); } },
    { DoubleId::tempo, afterBoot, status<&ProcessorStatus::tempo> },
    { DoubleId::dspBufferTime, afterBoot,
      [] (CorePrcs& p)
      { return kShownDspBlocks * toMicroseconds (p, p.configuration.sizes.dspBlockLength); } },
    { DoubleId::ledSpeed, setting<&Settings::ledSpeed> },
    { DoubleId::secondsSinceConstruction,
      [] (CorePrcs& p) { return (nowInDays() - p.status.createdAt) * kSecondsPerDay; } },
    { DoubleId::resizeValue, kept<&KeptValues::resizeValue>, writable },
};
} // namespace

std::span<const DoubleProperty> tableOf (DoubleId)
{
    return table;
}
} // namespace vorlan::properties
