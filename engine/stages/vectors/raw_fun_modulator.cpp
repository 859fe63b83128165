// RAWFUN: publishes what an envelope kind makes of the values of one or two raw elements.
#include "engine/stages/vectors/raw_fun_modulator.h"

namespace vorlan
{
namespace
{
std::span<const double> valuesOf (const CoreRef<RawVectorNode>& node)
{
    return node.isSet() ? node->mixedLeft() : std::span<const double>();
}

double firstOf (std::span<const double> values)
{
    return values.empty() ? 0.0 : values.front();
}
} // namespace

RawFunModulator::RawFunModulator (const SignalTableRef& signalTable, Signal outputSignal)
    : signals (signalTable), output (outputSignal), controlA (signalTable, 0, 1), controlB (signalTable, 0, 1)
{
}

void RawFunModulator::configure (RawFunSettings newSettings, int rate)
{
    reset();
    kept = std::move (newSettings);
    controlA.assign (kept.a);
    controlB.assign (kept.b);
    sampleRate = rate;
    kind = &EnvelopeKindTable::find (kept.kind);
}

void RawFunModulator::reset()
{
    kept = {};
    kind = nullptr;
    inputs = {};
    lastInputs.forget();
}

void RawFunModulator::link (int input, CoreRef<RawVectorNode> node)
{
    inputs[input] = std::move (node);
}

void RawFunModulator::tick()
{
    if (! isActive())
        return;

    const EnvelopeInput input { .a = controlA.value(),
                                .b = controlB.value(),
                                .value = valuesOf (inputs[0]),
                                .second = valuesOf (inputs[1]),
                                .rate = double (sampleRate),
                                .unbounded = kept.unbounded };
    if (! kind->canEvaluate (input))
        return;

    if (! kind->single() || lastInputs.changed (firstOf (input.value), firstOf (input.second)))
        signals->publish (output, unitToBipolar (kind->evaluate (input)));
}
} // namespace vorlan
