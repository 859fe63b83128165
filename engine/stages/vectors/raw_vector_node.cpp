// The root of a RAW element.
#include "engine/stages/vectors/raw_vector_node.h"

namespace vorlan
{
void fillRawInput (VectorNode& leaf, int index, std::span<const double> values, int length)
{
    EngineVector<double> filled (values.begin(), values.end());
    filled.resize (std::size_t (std::max (length, 1)), values.empty() ? 0.0 : values.back());
    leaf.registerInput (index, filled, filled);
}

RawVectorNode::RawVectorNode (const NodeContext& nodeContext, VectorNodeSettings newSettings,
                              Children newChildren, const std::optional<RawTarget>& rawTarget)
    : VectorNode (nodeContext, std::move (newSettings), std::move (newChildren)),
      signals (nodeContext.signals)
{
    if (! rawTarget)
        return;

    mixing = Mixing::firstValue;
    target = findSignal (rawTarget->signal);
    if (target != Signal::off)
        kind = &EnvelopeKindTable::find (rawTarget->kind);
}

void RawVectorNode::rawTick (int rate)
{
    tickTree (mixing, false);
    if (kind == nullptr || currentLength == 0)
        return;

    const EnvelopeInput input { .value = mixedLeft().first (1), .rate = double (rate) };
    if (kind->canEvaluate (input) && lastValue.changed (input.value.front()))
        signals->publish (target, unitToBipolar (kind->evaluate (input)));
}
} // namespace vorlan
