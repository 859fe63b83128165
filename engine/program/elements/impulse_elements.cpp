// The impulse elements of a program: their tick, and the edits of their lengths.
#include "engine/program/elements/impulse_elements.h"

#include "engine/program/section_keys.h"
#include "engine/runtime/log/engine_log.h"
#include "engine/stages/vectors/vector_node.h"

namespace vorlan
{
namespace
{
bool isVariant (int variant)
{
    return variant == 0 || variant == 1;
}

void offerKernels (VectorNode& root)
{
    root.finish();
    root.publishToSyncBus();
    root.sets[std::size_t (root.currentSet)].dirty = true;
}

void logLengths (int index, const ElementLengths& lengths)
{
    const auto text = CoreString::constructFromInt;
    engineLog ({ numberedKey (keyword::h, index), " lengths: ", text (lengths.length[0]), " and ",
                 text (lengths.length[1]), " of ", text (lengths.greatest) },
               1, 5);
}
} // namespace

template <typename Action>
void ImpulseElements::forEachLoaded (Action action)
{
    for (auto& element : std::span (records).first (std::size_t (loadedCount)))
        if (element.active)
            action (element);
    if (records.back().active)
        action (records.back());
}

Element* ImpulseElements::findLoaded (int index)
{
    auto* element = find (index);
    return element != nullptr && element->active ? element : nullptr;
}

void ImpulseElements::clear()
{
    std::ranges::fill (records, Element());
    loadedCount = latency = 0;
}

void ImpulseElements::put (int index, Element element)
{
    records[std::size_t (index)] = std::move (element);
    if (index < lastElement())
        loadedCount = std::max (loadedCount, index + 1);
}

void ImpulseElements::start()
{
    if (tail().active)
        records.back().node->clearInputs (records.front().lengths.length[0]);
    forEachLoaded ([this] (Element& element) { applyLengths (element); });
}

void ImpulseElements::tick (bool mixVectors, bool forceNodes)
{
    forEachLoaded (
        [=, this] (Element& element)
        {
            if (mixVectors || ! isTail (element))
                element.node->tick (mixVectors, forceNodes);
            if (mixVectors)
                offerKernels (*element.node);
        });
}

void ImpulseElements::clearMarks()
{
    forEachLoaded (
        [] (Element& element)
        {
            for (auto& set : element.node->sets)
                set.dirty = false;
        });
}

bool ImpulseElements::hasTwoBufferSets() const
{
    return records.front().kernels (1)[0] != nullptr;
}

void ImpulseElements::selectVariant (int index, int variant)
{
    if (auto* element = findLoaded (index); element != nullptr && isVariant (variant))
        play (*element, variant);
}

void ImpulseElements::play (Element& element, int variant)
{
    element.variant = isTail (element) ? 1 : isHead (element) ? 0 : variant;
    element.node->selectLength (element.variant);
    element.node->settle();
    offerKernels (*element.node);
}

void ImpulseElements::applyLengths (Element& element)
{
    const auto& lengths = element.lengths;
    auto& root = *element.node;
    root.resize (lengths.length[0], lengths.length[1], lengths.greatest);

    // A hybrid has no fade where its head meets its tail.
    root.buildFadeIn (isTail (element) ? 0 : lengths.fadeInLength);
    root.buildFadeOut (isHead (element) ? 0 : lengths.fadeOutLength[0].samples);
    root.buildCrossfadeRamp (lengths.fadeOutLength[1]);
    play (element, element.variant);
}

// The tail is saved as part of H1.
void ImpulseElements::markEdited (Element& element)
{
    element.lengthsEdited = true;
    if (isTail (element))
        records.front().lengthsEdited = true;
}

bool ImpulseElements::reload (int index, int variant, SampledTime length)
{
    auto* element = findLoaded (index);
    if (element == nullptr || ! isVariant (variant))
        return false;

    auto requested = element->lengths.requested;
    if (std::exchange (requested[std::size_t (variant)], length) == length)
        return false;

    element->lengths.request (requested);
    logLengths (index, element->lengths);
    markEdited (*element);
    applyLengths (*element);
    if (isHead (*element))
        cutTail();
    return true;
}

void ImpulseElements::cutTail()
{
    const auto& head = records.front();
    auto& tailRecord = records.back();
    tailRecord.node->copyInputsFrom (*head.node);
    tailRecord.node->clearInputs (head.lengths.length[0]);
    play (tailRecord, 1);
}

bool ImpulseElements::setSecondFadeOut (int index, SampledTime time)
{
    auto* element = findLoaded (index);
    if (element == nullptr)
        return false;

    time.samples = std::max (std::min (time.samples, element->lengths.longestFadeOut (1)), 1);
    if (std::exchange (element->lengths.fadeOutLength[1], time) == time)
        return false;

    markEdited (*element);
    applyLengths (*element);
    return true;
}

void ImpulseElements::resetForHybridSwitch (ProgramHeader& header)
{
    auto& first = records.front();
    first.lengthsEdited = true;
    if (header.forceHybrid && ! tail().active)
        return;

    header.forceOt2 = first.forceOt2 = false;
    auto secondLength = first.lengths.greatest;
    if (header.forceHybrid)
    {
        records.back().forceOt2 = false;
        secondLength = tail().lengths.length[1];
        first.lengths.fadeOutLength[1] = tail().lengths.fadeOutLength[1];
    }
    else
        header.smooth = -1;

    if (first.active)
    {
        first.lengths.request ({ first.lengths.requested[0], secondLength });
        applyLengths (first);
    }
}
} // namespace vorlan
