// A node's gains, pan and liquid smoothing.
#include "engine/stages/vectors/node_mixer.h"

#include "engine/runtime/numbers/foreign_numbers.h"

#include <numbers>

namespace vorlan
{
namespace
{
constexpr double kLeastLiquid = 0.01, kMostLiquid = 0.99;
constexpr double kNegligibleResidue = 1e-20;

// Each mix keeps a share of the last one. After a greater gain, what is left of an old mix could still be
// heard when it counts as negligible.
constexpr double kGreatestGain = 1e10;

// A load rounds to nearest and the audio thread toward zero, so the same Controls give other last digits.
bool differByRoundingAtMost (const MixParameters& one, const MixParameters& other)
{
    const auto agreeIn = [&] (double MixParameters::*number, double scale = 1)
    { return std::abs (one.*number - other.*number) <= 1e-12 * std::abs (scale); };

    using P = MixParameters;
    return one.lowerIndex == other.lowerIndex && one.upperIndex == other.upperIndex
           && agreeIn (&P::lowerWeight, one.gain) && agreeIn (&P::upperWeight, one.gain)
           && agreeIn (&P::gain, one.gain) && agreeIn (&P::liquid) && agreeIn (&P::a) && agreeIn (&P::b)
           && agreeIn (&P::c) && agreeIn (&P::d);
}
} // namespace

NodeMixer::NodeMixer (const SignalTableRef& signals, const VectorNodeSettings& settings)
    : liquidControl (signals, 0, 1), gainPadControl (signals, 0, 1), gainControl (signals, 0, 1),
      panControl (signals), liquidFactor (std::clamp (settings.liquidFactor, kLeastLiquid, kMostLiquid)),
      gainPadFactor (settings.gainPadFactor), panFactor (settings.panFactor)
{
    liquidControl.assign (settings.liquidSource);
    gainPadControl.assign (settings.gainPadSource);
    gainControl.assign (settings.gainSource.value_or ("ON"));
    panControl.assign (settings.panSource);
}

double NodeMixer::liquid() const
{
    // A source beyond its range must not keep the mix from converging.
    return std::clamp (flushSubnormal (liquidControl.value() * liquidFactor), 0.0, kMostLiquid);
}

MixParameters NodeMixer::parametersFor (const AxisChoice& choice, double liquidShare) const
{
    const auto padGain = (1 - gainPadControl.value() * (1 - gainPadFactor)) * gainControl.value();
    const auto gain = std::clamp (flushSubnormal (finiteOrZero (normGain * padGain * (1 - liquidShare))),
                                  -kGreatestGain, kGreatestGain);

    MixParameters parameters { .gain = gain,
                               .liquid = liquidShare,
                               .lowerWeight = flushSubnormal (choice.lowerWeight * gain),
                               .upperWeight = flushSubnormal (choice.upperWeight * gain),
                               .lowerIndex = choice.lowerIndex,
                               .upperIndex = choice.upperIndex };
    if (! isPanned())
        return parameters;

    // Constant-power rotation: the far channel is mixed into the near one.
    const auto angle = finiteOrZero (panControl.value() * panFactor * std::numbers::pi / 2);
    (angle >= 0 ? parameters.a : parameters.d) = std::cos (angle);
    (angle >= 0 ? parameters.b : parameters.c) = std::sin (std::abs (angle));
    return parameters;
}

bool NodeMixer::advance (const MixParameters& step, bool inputsAtRest)
{
    if (! inputsAtRest || ! lastStep || ! differByRoundingAtMost (*lastStep, step))
    {
        lastStep = step;
        residual = 1;
        converged = false;
    }
    else if (! converged)
    {
        residual *= step.liquid;
        converged = residual < kNegligibleResidue;
    }
    return ! converged;
}

void NodeMixer::markConverged (const MixParameters& step)
{
    lastStep = step;
    converged = true;
}
} // namespace vorlan
