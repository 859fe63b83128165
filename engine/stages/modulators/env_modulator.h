// An envelope generator: attack, decay, slope, sustain and release. It publishes its level as ENVn.
#pragma once

#include "engine/stages/controls/control.h"
#include "engine/stages/controls/sampled_time.h"

namespace vorlan
{
struct EnvSettings
{
    CoreString activationSource = {}, deactivationSource = {}; // each acts when it rises to 0 or above
    std::array<double, 4> levels = {};                         // start, attack, break, sustain
    std::array<SampledTime, 4> stageLengths = {};              // attack, decay, slope, release
    std::array<std::int16_t, 4> curves = {};                   // their exponents; below 2 a straight line

    // All lengths, and all levels but the start, are scaled by their factor times their source, which is read
    // as 0 to 1.
    double levelFactor = 0;
    CoreString levelSource = {};
    double timeFactor = 0;
    CoreString timeSource = {};
};

// Its owner keeps every change away from `tick`, which is for the audio thread.
class EnvModulator
{
public:
    enum class Source
    {
        activation,
        deactivation,
        level,
        time
    };

    // Numbers start at 1.
    EnvModulator (const SignalTableRef& signals, int number);

    // At rest. An activation source that is a signal enables it, until the next `reset`.
    void configure (const EnvSettings& newSettings);
    void reset();
    const EnvSettings& settings() const { return current; }
    const Control& sourceControl (Source source) const { return controls[int (source)]; }

    // A copy of the settings that may be changed bit by bit, without effect until it is applied.
    EnvSettings& edits() { return edited; }
    void applyEdits() { configure (edited); }

    // Moves on by one stage at most.
    void tick (double samples);

private:
    enum class Stage
    {
        attack,
        decay,
        slope,
        sustain,
        release,
        finished
    };

    // The way from one level to the next; its bounds are in samples since the trigger.
    struct Ramp
    {
        std::int64_t start = 0, end = 0;
        double from = 0, to = 0;
        int curve = 0;

        double levelAt (std::int64_t position) const;
    };

    void trigger();
    void advance (std::int32_t samples);
    void enter (Stage next);
    void continueTo (double target, int timing);

    SignalTableRef signals;
    Signal output;
    EnvSettings current, edited;
    std::array<Control, 4> controls;

    Stage stage = Stage::finished;
    Ramp ramp;
    std::int64_t elapsed = 0;
    double level = 0;
    bool enabled = false, wasActivated = false, wasDeactivated = false, releaseRequested = false;
};
} // namespace vorlan
