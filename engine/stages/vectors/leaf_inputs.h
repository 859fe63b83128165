// The kernels that a leaf of a vector tree mixes, with what normalising and stretching them takes.
#pragma once

#include "engine/stages/vectors/kernel_mixing.h"
#include "engine/stages/vectors/node_settings.h"

namespace vorlan
{
// Nothing here is for the audio thread.
class LeafInputs
{
public:
    LeafInputs (const NodeContext& nodeContext, int count) : context (nodeContext), inputs (count) {}

    const KernelPair& operator[] (int index) const { return inputs[index].playing; }

    // With a length of 0, the kernel becomes as long as the zeros and samples together.
    void set (int index, std::span<const double> left, std::span<const double> right, int leadingZeros,
              int length);
    void fitTo (int length);
    void copyUnstretchedFrom (const LeafInputs&);
    void clearStart (int count);

    // Scales the inputs towards the target level, and returns the gain that the mix has to make up.
    double normalise (const VectorNodeSettings&, double target);

    // Keeps the inputs as they are now, so that every ratio starts from the same samples. Only the first
    // call counts.
    void prepareStretch();

    // Makes the stretched kernels beside those that play; committing exchanges the two, and cannot fail.
    void stretch (double ratio, std::span<const double> fade);
    void commitStretch();

private:
    struct Input
    {
        KernelPair playing;
        double level = 0; // the peak of both sides, before normalising
        KernelPair saved, stretched;
    };

    double levelAt (const VectorNodeSettings&, double position) const;

    const NodeContext& context;
    EngineVector<Input> inputs;
    bool stretchable = false;
};
} // namespace vorlan
