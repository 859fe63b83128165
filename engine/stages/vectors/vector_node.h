// A node of a vector tree: it mixes its inputs, kernels or child nodes, into one kernel pair.
#pragma once

#include "engine/stages/vectors/kernel_finisher.h"
#include "engine/stages/vectors/leaf_inputs.h"
#include "engine/stages/vectors/node_mixer.h"

namespace vorlan
{
// A tree is built from its leaves up. Each leaf is given its inputs; all other changes go to the root, and
// work on the whole tree. A load runs: registerInput, resize, normaliseGains, the fades, selectLength,
// settle, finish.
//
// `tick`, `finish`, `publishToSyncBus`, `selectBufferSet` and `mixedLeft` are for the audio thread. The
// others may allocate, wait and throw CoreAnsx, and never run beside those; only `stretch` does, on its
// worker.
class VectorNode : public KernelSource
{
public:
    using Children = EngineVector<std::unique_ptr<VectorNode>>;

    // A leaf has no children; an inner node has one for each input of its settings.
    VectorNode (NodeContext, VectorNodeSettings, Children = {});
    virtual ~VectorNode() = default;

    const VectorNodeSettings& settings() const { return nodeSettings; }
    bool isLeaf() const { return children.empty(); }
    int inputCount() const { return int (nodeSettings.inputs.size()); }
    VectorNode& child (int index) const { return *children[index]; }
    const VectorNode& firstLeaf() const { return isLeaf() ? *this : child (0).firstLeaf(); }

    // What the settings ask for a length set, in samples: the node's own if it has a length there, else the
    // most that it or any child asks for.
    int maxLengthTime (int lengthSet) const;
    int fadeOutTimeOf (int lengthSet) const;

    // On a leaf. Copies the samples, behind that many zeros, and measures their level. After a resize they
    // are cut to the work length at once, which saves a second copy.
    void registerInput (int index, std::span<const double> left, std::span<const double> right,
                        int leadingZeros = 0);
    std::span<const double> inputSamples (int index) const { return leafInputs[index].left.all(); }

    // Every node and input gets room for the greatest of the three, and the first length is selected. While
    // that room stays the same, no kernel moves. It also reserves the nodes' entries of the sync bus.
    void resize (int firstLength, int secondLength = -1, int room = -1);

    // Brings the leaves that have a limiterMix to this peak level.
    void normaliseGains (double target);

    // For the tail of a hybrid program: the inputs of a tree of the same shape, as they were before any
    // stretch; and silence over the start of all inputs.
    void copyInputsFrom (VectorNode& twin);
    void clearInputs (int count);

    // Fades start as none. The first length set fades out along the settings' curve, the second along a
    // straight line.
    void buildFadeIn (int count) { finisher.buildFadeIn (count, nodeSettings.fadeInCurve); }
    void buildFadeOut (int count) { finisher.buildFadeOut (count, nodeSettings.fadeOutCurve); }
    void buildCrossfadeRamp (int count) { finisher.buildCrossfadeRamp (count); }

    // Length set 0 or 1, with its fade-out.
    void selectLength (int lengthSet);

    // SMOOTH's second set. It follows every later resize.
    void allocSwapBuffers() { finisher.addSecondSet(); }

    // Where the attack lies, for the readers of the sync bus.
    void setSyncPosition (int position);

    // Mixes the full target for the Controls' present values, so that the next tick finds nothing to do.
    void settle();

    // Follows the Controls, and with mixVectors mixes a step where something has changed. Force ignores the
    // root's dividers. While a stretch is being committed, the tree skips the tick.
    void tick (bool mixVectors, bool force);

    // Brings the current set up to date with the mix, the length and the fades. At rest it does nothing.
    void finish();

    // After `finish`.
    void publishToSyncBus();

    // Only switches, and only when there is a second set.
    void selectBufferSet (int set);

    // The mix before its fades, over the current length.
    std::span<const double> mixedLeft() const { return mix.left.all().first (std::size_t (currentLength)); }

    // For the time-stretch stage. When `stretch` throws, the old kernels stay.
    void prepareStretch();
    void stretch (double ratio);

protected:
    enum class Mixing
    {
        none,
        kernels,
        firstValue
    };

    enum class Sets
    {
        none,
        wanted
    };

    void resizeTree (int firstLength, int secondLength, int room, Sets);
    void tickTree (Mixing, bool force);

private:
    // Lets the first of every `period` calls pass.
    struct Divider
    {
        bool isDue();

        int period, callsToSkip = 0;
    };

    template <typename Action>
    void forEachNode (Action); // children first

    void dropLengths();
    void makeRoom (int room);
    void useLength (int length);
    void collectInputs();
    void inputsHaveChanged();
    void outputHasChanged();
    void copyLeavesFrom (const VectorNode& twin);

    void followPosition();
    void blend (Mixing);
    bool isHeard (int input) const;
    bool areChildrenAtRest() const;
    void mixStep (Mixing, const MixParameters&);
    void writeToSyncBus (OutputPair kernels);

    const NodeContext context;
    const VectorNodeSettings nodeSettings;
    Children children;
    LeafInputs leafInputs;
    EngineVector<const double*> inputLefts, inputRights; // the leaf's inputs, or the children's mixes

    Divider divider, childDivider;
    VectorAxis axis;
    NodeMixer mixer;
    KernelPair mix;
    std::array<int, 2> lengths {};
    bool hasMixed = false;
    bool hasNewInputs = false; // the stretch worker sets it, under the root's mixLock

    KernelFinisher finisher;

    int syncPosition = 0;
    std::optional<std::uint32_t> busCountAfterWrite; // empty while the bus lacks the present output

    // Of the root. A stretch holds resizeLock, and for its commit also mixLock.
    bool stretchable = false;
    SampleArray stretchFade;
    CoreLock resizeLock, mixLock;
};
} // namespace vorlan
