// A low-frequency oscillator. It publishes its waveform as LFOn and its rate as RATELFOn.
#pragma once

#include "engine/stages/controls/control.h"
#include "engine/stages/functions/function_table.h"

namespace vorlan
{
struct LfoSettings
{
    double minRate = 0, maxRate = 0; // hertz
    double rateQuantize = 0;         // above 0, the rate falls to a multiple of 60 / (tempo x this) hertz
    CoreString rateSource = {};
    CoreString shape = {};  // a waveform's short name
    double phaseFactor = 0; // degrees: where it starts, and how far the phase source moves it
    CoreString phaseSource = {};
};

// Its owner keeps `configure` away from `tick`, which is for the audio thread.
class LfoModulator
{
public:
    // The rates that the panel offers, in hertz.
    static constexpr double kNominalMinRate = 0, kNominalMaxRate = 24;

    // Numbers start at 1.
    LfoModulator (const SignalTableRef& signals, int number);

    // Restarts phase and random steps. An edit is a changed copy of `settings`.
    void configure (const LfoSettings& newSettings);
    const LfoSettings& settings() const { return current; }

    // The tempo is in beats per minute; without one the rate is not quantised.
    void tick (double seconds, double tempo);

private:
    double rateAt (double tempo) const;
    void advancePhase (double step);

    SignalTableRef signals;
    int number;
    Signal output, rateOutput;
    LfoSettings current;
    Control rateControl, phaseControl;
    const FunctionEntry* waveform = nullptr;
    FunctionState state;
    double phase = 0, phaseOffset = 0; // a cycle is 2; the phase includes the offset
};
} // namespace vorlan
