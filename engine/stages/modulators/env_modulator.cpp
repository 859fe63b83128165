// An envelope generator: attack, decay, slope, sustain and release.
#include "engine/stages/modulators/env_modulator.h"

#include "engine/runtime/numbers/foreign_numbers.h"

namespace vorlan
{
namespace
{
// Longer than anybody listens, and short enough for the sum of all stages to fit into 64 bits.
constexpr double kLongestStage = 1e18;
} // namespace

EnvModulator::EnvModulator (const SignalTableRef& signalTable, int number)
    : signals (signalTable),
      output (numberedSignal ("ENV", number)), controls { Control (signals), Control (signals),
                                                          Control (signals, 0, 1), Control (signals, 0, 1) }
{
}

void EnvModulator::configure (const EnvSettings& newSettings)
{
    current = newSettings;
    for (auto& stageLevel : current.levels)
        stageLevel = finiteOrZero (stageLevel);
    current.levelFactor = finiteOrZero (current.levelFactor);
    current.timeFactor = finiteOrZero (current.timeFactor);
    edited = current;

    controls[int (Source::activation)].assign (current.activationSource);
    controls[int (Source::deactivation)].assign (current.deactivationSource);
    controls[int (Source::level)].assign (current.levelSource);
    controls[int (Source::time)].assign (current.timeSource);

    stage = Stage::finished;
    level = 0;
    wasActivated = wasDeactivated = false;
    enabled = enabled || sourceControl (Source::activation).isBound();
}

void EnvModulator::reset()
{
    enabled = false;
    configure ({});
}

void EnvModulator::tick (double samples)
{
    if (enabled)
    {
        const bool activated = sourceControl (Source::activation).value() >= 0;
        const bool deactivated = sourceControl (Source::deactivation).value() >= 0;

        if (deactivated && ! wasDeactivated)
            releaseRequested = true;
        if (stage != Stage::finished)
            advance (saturatedInteger (samples));
        if (activated && ! wasActivated)
            trigger();

        wasActivated = activated;
        wasDeactivated = deactivated;
    }
    signals->publish (output, unitToBipolar (std::abs (level)));
}

// Without a start level, the envelope rises from its present level.
void EnvModulator::trigger()
{
    if (current.levels.front() > 0)
        level = current.levels.front();

    elapsed = 0;
    releaseRequested = false;
    ramp = { .to = level };
    enter (Stage::attack);
}

void EnvModulator::advance (std::int32_t samples)
{
    elapsed += samples;
    if (stage == Stage::sustain ? releaseRequested : elapsed > ramp.end)
        enter (Stage (int (stage) + 1));

    // The release starts where the last tick of the sustain ended.
    if (stage == Stage::sustain)
        ramp.end = elapsed;
    level = ramp.levelAt (elapsed);
}

void EnvModulator::enter (Stage next)
{
    constexpr int releaseTiming = 3;

    stage = next;
    if (stage < Stage::sustain)
    {
        const auto scale = sourceControl (Source::level).value() * current.levelFactor;
        continueTo (finiteOrZero (scale * current.levels[int (stage) + 1]), int (stage));
    }
    else if (stage == Stage::release)
        continueTo (0, releaseTiming);
    else
        ramp.from = ramp.to;
}

// `timing` is the index of the stage's length and curve.
void EnvModulator::continueTo (double target, int timing)
{
    const auto scale = sourceControl (Source::time).value() * current.timeFactor;
    const auto length = std::clamp (current.stageLengths[timing] * scale, -kLongestStage, kLongestStage);
    ramp = { ramp.end, ramp.end + saturatedInteger<std::int64_t> (length), ramp.to, target,
             current.curves[timing] };
}

double EnvModulator::Ramp::levelAt (std::int64_t position) const
{
    // A stage that is shorter than a tick can be over before it is first asked.
    const auto remaining =
        end > start ? std::clamp (double (end - position) / double (end - start), 0.0, 1.0) : 0.0;
    return finiteOrZero (to - (to - from) * (curve >= 2 ? std::pow (remaining, curve) : remaining));
}
} // namespace vorlan
