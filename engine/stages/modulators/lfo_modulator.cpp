// A low-frequency oscillator.
#include "engine/stages/modulators/lfo_modulator.h"

#include "engine/runtime/numbers/foreign_numbers.h"

namespace vorlan
{
namespace
{
constexpr double kShareOfNominalPerHertz = 0.041666666666; // twelve places, on purpose
constexpr double kDegreesPerPhaseUnit = 180;
constexpr double kFoldingPhase = 1024;
constexpr std::uint32_t kSeedSpread = 0x9e3779b9; // neighbouring seeds begin with nearly the same number
constexpr double kStepMargin = 1e-9; // a rate that lies on a step must not be rounded to the one below
} // namespace

LfoModulator::LfoModulator (const SignalTableRef& signalTable, int ownNumber)
    : signals (signalTable), number (ownNumber), output (numberedSignal ("LFO", number)),
      rateOutput (numberedSignal ("RATELFO", number)), rateControl (signals), phaseControl (signals, 0, 1)
{
    configure ({});
}

void LfoModulator::configure (const LfoSettings& newSettings)
{
    current = newSettings;
    for (auto* value : { &current.minRate, &current.maxRate, &current.rateQuantize, &current.phaseFactor })
        *value = finiteOrZero (*value);

    rateControl.assign (current.rateSource, current.minRate, current.maxRate);
    phaseControl.assign (current.phaseSource);
    waveform = &FunctionTable::find (FunctionTable::waveforms, current.shape);

    phase = phaseOffset = current.phaseFactor / kDegreesPerPhaseUnit;
    state = { .random = RandomGenerator (std::uint32_t (number) * kSeedSpread) };
}

void LfoModulator::tick (double seconds, double tempo)
{
    const auto rate = rateAt (tempo);
    advancePhase (rate * seconds * 2);

    const auto wrapped = wrapBipolar (phase);
    state.previousResult = waveform->evaluate (wrapped, 0, &state);
    state.previousInput = wrapped;

    signals->publish (output, state.previousResult);
    signals->publish (rateOutput, unitToBipolar (rate * kShareOfNominalPerHertz));
}

double LfoModulator::rateAt (double tempo) const
{
    const auto rate = rateControl.value();
    const auto stepsPerHertz = tempo * current.rateQuantize / 60;
    if (current.rateQuantize > 0 && stepsPerHertz > 0)
        return flushSubnormal (std::floor (stepsPerHertz * rate + kStepMargin) / stepsPerHertz);
    return rate;
}

void LfoModulator::advancePhase (double step)
{
    auto offset = phaseOffset, next = phase;
    if (phaseControl.isBound())
    {
        offset = phaseControl.value() * (current.phaseFactor / kDegreesPerPhaseUnit);
        next = phase - phaseOffset + offset;
    }

    next += step;
    if (! std::isfinite (next))
        return;

    // Dropping whole cycles keeps the phase precise enough for small steps. It stays outside -1 to 1, where
    // -1 and 1 would be told apart, though they are the same point of the cycle.
    phase = std::abs (next) < kFoldingPhase ? flushSubnormal (next)
                                            : std::fmod (next, 2) + std::copysign (2.0, next);
    phaseOffset = offset;
}
} // namespace vorlan
