// A node of a vector tree.
#include "engine/stages/vectors/vector_node.h"

#include "engine/runtime/numbers/curves.h"
#include "engine/runtime/numbers/foreign_numbers.h"
#include "engine/runtime/numbers/integers.h"

namespace vorlan
{
namespace
{
// With every default that depends on the inputs, and finite numbers only.
VectorNodeSettings completed (VectorNodeSettings settings)
{
    for (auto& input : settings.inputs)
        input = { finiteOrZero (input.position), finiteOrZero (input.busWeight) };

    std::ranges::min_max_result<VectorNodeSettings::Input> ends {};
    if (! settings.inputs.empty())
        ends = std::ranges::minmax (settings.inputs, {}, &VectorNodeSettings::Input::position);

    settings.minimum = finiteOrZero (settings.minimum.value_or (ends.min.position));
    settings.maximum = finiteOrZero (settings.maximum.value_or (ends.max.position));
    settings.gainHandle = finiteOrZero (settings.gainHandle.value_or (*settings.minimum));
    if (settings.limiterMix)
        settings.limiterMix = finiteOrZero (*settings.limiterMix);

    for (auto* number : { &settings.busMinimum, &settings.busMaximum, &settings.liquidFactor,
                          &settings.gainPadFactor, &settings.panFactor })
        *number = finiteOrZero (*number);
    return settings;
}
} // namespace

VectorNode::VectorNode (NodeContext nodeContext, VectorNodeSettings newSettings, Children newChildren)
    : context (std::move (nodeContext)), nodeSettings (completed (std::move (newSettings))),
      children (std::move (newChildren)), leafInputs (context, isLeaf() ? inputCount() : 0),
      inputLefts (inputCount()), inputRights (inputCount()), divider { nodeSettings.divider },
      childDivider { nodeSettings.childDivider }, axis (context.signals, nodeSettings),
      mixer (context.signals, nodeSettings), finisher (context.pool, *this)
{
    if (! isLeaf() && std::ssize (children) != inputCount())
        throw CoreAnsx ("A vector node needs a child for each of its inputs");
}

template <typename Action>
void VectorNode::forEachNode (Action action)
{
    for (const auto& node : children)
        node->forEachNode (action);
    action (*this);
}

int VectorNode::maxLengthTime (int lengthSet) const
{
    auto length = nodeSettings.lengths[lengthSet];
    if (length < 0)
        for (const auto& node : children)
            length = std::max (length, node->maxLengthTime (lengthSet));
    return length;
}

int VectorNode::fadeOutTimeOf (int lengthSet) const
{
    auto fadeOut = nodeSettings.fadeOuts[lengthSet];
    if (nodeSettings.lengths[lengthSet] < 0)
        for (const auto& node : children)
            fadeOut = std::max (fadeOut, node->fadeOutTimeOf (lengthSet));
    return fadeOut;
}

void VectorNode::registerInput (int index, std::span<const double> left, std::span<const double> right,
                                int leadingZeros)
{
    leafInputs.set (index, left, right, leadingZeros, workLength);
    inputsHaveChanged();
}

void VectorNode::resize (int firstLength, int secondLength, int room)
{
    resizeTree (firstLength, secondLength < 0 ? firstLength : secondLength, room, Sets::wanted);
}

void VectorNode::resizeTree (int firstLength, int secondLength, int room, Sets wantsSets)
{
    const CoreLock::Hold hold (resizeLock);
    room = std::max ({ firstLength, secondLength, room, 1 });

    // Should memory run out half-way, the tree is left without length, and so does nothing.
    if (room != workLength)
        forEachNode ([] (VectorNode& node) { node.dropLengths(); });

    forEachNode ([=] (VectorNode& node) { node.makeRoom (room); });
    if (wantsSets == Sets::wanted)
        finisher.resize (room);

    forEachNode (
        [=] (VectorNode& node)
        {
            node.workLength = room;
            node.lengths = { std::max (firstLength, 0), std::max (secondLength, 0) };
        });
    selectLength (0);
}

void VectorNode::dropLengths()
{
    workLength = currentLength = 0;
    lengths = {};
    hasMixed = false;
}

void VectorNode::makeRoom (int room)
{
    leafInputs.fitTo (room);
    mix.fitTo (context.pool, room);
    collectInputs();

    if (context.bank.isSet())
        context.bank->reserve (nodeSettings.syncBus, room);
}

void VectorNode::collectInputs()
{
    for (int i = 0; i < inputCount(); ++i)
    {
        const auto& input = isLeaf() ? leafInputs[i] : child (i).mix;
        inputLefts[i] = input.left.data();
        inputRights[i] = input.right.data();
    }
}

void VectorNode::inputsHaveChanged()
{
    collectInputs();
    hasNewInputs = true;
}

void VectorNode::selectLength (int lengthSet)
{
    const auto set = lengthSet == 0 ? 0 : 1;
    forEachNode ([=] (VectorNode& node) { node.useLength (node.lengths[set]); });
    finisher.selectFadeOut (set);
}

void VectorNode::useLength (int length)
{
    if (length == currentLength)
        return;

    // Samples beyond the old length are out of date: no mix has written them since.
    if (length > currentLength)
        for (auto* side : mix.pointers())
            std::fill (side + currentLength, side + length, 0.0);

    currentLength = length;
    ++writeCount;
    mixer.restart();
    outputHasChanged();
}

void VectorNode::outputHasChanged()
{
    finisher.outdateSets();
    busCountAfterWrite.reset();
}

void VectorNode::normaliseGains (double target)
{
    const CoreLock::Hold hold (resizeLock);
    forEachNode (
        [=] (VectorNode& node)
        {
            node.mixer.normGain = node.leafInputs.normalise (node.nodeSettings, finiteOrZero (target));
            node.inputsHaveChanged();
        });
}

void VectorNode::copyInputsFrom (VectorNode& twin)
{
    if (&twin == this)
        return;

    const CoreLock::Hold holdTwin (twin.resizeLock), hold (resizeLock);
    copyLeavesFrom (twin);
}

void VectorNode::copyLeavesFrom (const VectorNode& twin)
{
    leafInputs.copyUnstretchedFrom (twin.leafInputs);
    inputsHaveChanged();
    for (std::size_t i = 0; i < std::min (children.size(), twin.children.size()); ++i)
        children[i]->copyLeavesFrom (*twin.children[i]);
}

void VectorNode::clearInputs (int count)
{
    const CoreLock::Hold hold (resizeLock);
    forEachNode (
        [=] (VectorNode& node)
        {
            node.leafInputs.clearStart (count);
            node.inputsHaveChanged();
        });
}

void VectorNode::setSyncPosition (int position)
{
    forEachNode (
        [=] (VectorNode& node)
        {
            node.syncPosition = position;
            node.busCountAfterWrite.reset();
        });
}

void VectorNode::settle()
{
    const CoreLock::Hold hold (mixLock);
    if (workLength == 0)
        return;

    forEachNode (
        [] (VectorNode& node)
        {
            node.followPosition();
            node.mixStep (Mixing::kernels, node.mixer.wholeTarget (node.axis.choice()));
            node.mixer.markConverged (node.mixer.nextStep (node.axis.choice()));
            node.hasNewInputs = false;
        });
}

void VectorNode::tick (bool mixVectors, bool force)
{
    if (! mixLock.tryAcquire())
        return;

    tickTree (mixVectors ? Mixing::kernels : Mixing::none, force);
    mixLock.release();
}

bool VectorNode::Divider::isDue()
{
    const bool due = callsToSkip <= 0;
    callsToSkip = (due ? std::max (period, 1) : callsToSkip) - 1;
    return due;
}

void VectorNode::tickTree (Mixing mixing, bool force)
{
    if (! force && ! divider.isDue())
        return;

    const bool ticksAll = force || childDivider.isDue();
    for (int index = 0; index < std::ssize (children); ++index)
        if (ticksAll || isHeard (index))
            child (index).tickTree (mixing, false);

    blend (mixing);
}

void VectorNode::followPosition()
{
    if (nodeSettings.source)
        axis.update();
}

void VectorNode::blend (Mixing mixing)
{
    followPosition();
    if (mixing == Mixing::none || workLength == 0)
        return;

    const auto step = mixer.nextStep (axis.choice());
    if (mixer.advance (step, ! std::exchange (hasNewInputs, false) && areChildrenAtRest()))
        mixStep (mixing, step);
}

bool VectorNode::isHeard (int input) const
{
    return ! nodeSettings.source || axis.choice().isHeard (input);
}

bool VectorNode::areChildrenAtRest() const
{
    for (int index = 0; index < std::ssize (children); ++index)
        if (isHeard (index) && ! child (index).mixer.isConverged())
            return false;
    return true;
}

void VectorNode::mixStep (Mixing mixing, const MixParameters& parameters)
{
    const MixJob job { .vectorMode = nodeSettings.source.has_value(),
                       .pan = mixer.isPanned(),
                       .parameters = parameters,
                       .length = currentLength,
                       .inputLefts = inputLefts,
                       .inputRights = inputRights,
                       .output = mix.pointers() };
    if (mixing == Mixing::firstValue)
        mixFirstValue (job);
    else
        mixKernels (job);

    hasMixed = true;
    outputHasChanged();
}

void VectorNode::finish()
{
    if (hasMixed && finisher.finish (mix))
        busCountAfterWrite.reset();
}

void VectorNode::selectBufferSet (int set)
{
    if (finisher.hasSecondSet())
        currentSet = set == 0 ? 0 : 1;
}

void VectorNode::publishToSyncBus()
{
    if (! context.bank.isSet())
        return;

    if (const auto& set = sets[currentSet]; set.isMixed)
        writeToSyncBus (set.kernels);
    for (const auto& top : children)
        top->forEachNode ([] (VectorNode& node) { node.writeToSyncBus (node.mix.pointers()); });
}

void VectorNode::writeToSyncBus (OutputPair kernels)
{
    const auto entry = nodeSettings.syncBus;
    if (entry < 0 || ! hasMixed || busCountAfterWrite == context.bank->changeCount (entry))
        return;

    const SyncBlock block { .channel = nodeSettings.syncChannel,
                            .kernels = asInput (kernels),
                            .length = currentLength,
                            .position = syncPosition,
                            .alignPolarity = nodeSettings.forcePositive };
    if (std::uint32_t count = 0; context.bank->writeBlock (entry, block, &count))
        busCountAfterWrite = count;
}

void VectorNode::prepareStretch()
{
    const CoreLock::Hold hold (resizeLock);
    stretchFade = { context.pool, microsecondsToSamples (context.rate, context.stretch.fadeMicroseconds) };
    makeFadeCurve (stretchFade.all(), context.stretch.fadeCurve);
    forEachNode ([] (VectorNode& node) { node.leafInputs.prepareStretch(); });
    stretchable = true;
}

void VectorNode::stretch (double ratio)
{
    const CoreLock::Hold hold (resizeLock);
    if (! stretchable || workLength == 0)
        return;

    forEachNode ([&] (VectorNode& node) { node.leafInputs.stretch (ratio, stretchFade.all()); });

    const CoreLock::Hold holdMix (mixLock);
    forEachNode (
        [] (VectorNode& node)
        {
            node.leafInputs.commitStretch();
            if (node.isLeaf())
                node.inputsHaveChanged();
        });
}
} // namespace vorlan
