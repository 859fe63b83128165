// The root of a RAW element: a vector tree that mixes lists of values, and may publish the result.
#pragma once

#include "engine/stages/functions/envelope_kinds.h"
#include "engine/stages/vectors/vector_node.h"

namespace vorlan
{
struct RawTarget
{
    CoreString signal = {}; // TARGET
    CoreString kind = {};   // FUN: the key of an envelope kind
};

// On a leaf of a raw tree: the values, cut to the length or continued with the last one.
void fillRawInput (VectorNode& leaf, int index, std::span<const double> values, int length);

// The nodes below it are plain VectorNodes. Their context needs only pool and signals.
class RawVectorNode : public VectorNode
{
public:
    // With a target, the tree mixes its first value alone.
    RawVectorNode (const NodeContext&, VectorNodeSettings, Children = {},
                   const std::optional<RawTarget>& = {});

    // In place of resize: nobody plays a raw node, so it has no sets.
    void setValueCount (int count) { resizeTree (count, count, count, Sets::none); }

    void rawTick (int rate);

private:
    SignalTableRef signals;
    Mixing mixing = Mixing::kernels;
    Signal target = Signal::off;
    const EnvelopeKindEntry* kind = nullptr; // null when there is nothing to publish
    ChangeWatch<> lastValue;
};
} // namespace vorlan
