// An instance's processors, their order in the rack, and calls that reach all of them at once.
#pragma once

#include "engine/instance/rack/processor_rack.h"
#include "engine/processor/processor_arguments.h"
#include "engine/processor/properties/property_worker.h"

#include <functional>

namespace vorlan
{
// All that a core needs of a processor.
struct SlotProcessor
{
    CoreRef<EngineVariables> variables;
    std::function<void (std::int16_t type)> applyMeterType = {};
};

using ProcessorFactory = std::function<SlotProcessor (const ProcessorArguments&)>;

struct ProcessorSlot
{
    static constexpr int kRoutePositions = 24;

    ProcessorSlot (SlotProcessor slotProcessor, int index)
        : processor (std::move (slotProcessor)), worker (*processor.variables, index)
    {
    }

    const SlotProcessor processor;
    CoreTprc worker;
    std::array<RouteLink, kRoutePositions> links;
    bool notifies = false;       // wants to hear of a parameter that is about to change
    bool forceBlockMode = false; // the host of a setup: in stage 0, and without audio
};

// It has no lock for its slots: what changes them or the rack needs the core's exclusive lock, all else a
// permit. Outside a rebuild there is at least one slot.
class SlotSet
{
public:
    using Slots = std::vector<std::unique_ptr<ProcessorSlot>>;

    explicit SlotSet (ProcessorRack& slotRack) : rack (slotRack) {}

    // Any thread may ask at any time.
    int count() const { return slotCount; }

    bool isValid (int index) const { return index >= 0 && index < count(); }

    // An index out of range reaches the nearest slot. The current slot is the one that was added last.
    ProcessorSlot& slotAt (int index) const { return *slots[std::clamp (index, 0, count() - 1)]; }
    EngineVariables& processorAt (int index) const { return *slotAt (index).processor.variables; }
    EngineVariables& current() const { return processorAt (count() - 1); }

    template <typename Action>
    void forEach (Action&& action) const
    {
        for (const auto& slot : slots)
            action (*slot->processor.variables);
    }

    // The slot plays at once, unless it waits for `reorder` or `applyGridOrder`.
    void addSlot (std::unique_ptr<ProcessorSlot> slot);

    // Destroying the old slots takes time, and is left to the caller, for when the audio runs again.
    [[nodiscard]] Slots replaceSlots (Slots newSlots);

    // Puts the slots into the order of the positions that their processors claim. A slot without a claim is
    // left out, but slot 0 comes first when position 0 is free.
    void reorder();

    // Puts the slots into the order of their rows and columns, if slot 0 asks for that.
    void applyGridOrder();

    void refreshRouteLinks();

    // These three run in all processors at once, as far as their settings allow it.
    bool runBatchStep (VariableAddress address);
    void broadcast (BoolId id, bool value, VariableAddress address);
    void restoreChunks (std::span<const CoreString> chunks, bool delayed); // an empty one is left out

private:
    void registerSlot (int index);
    void registerInOrder (const std::vector<int>& order);

    // Posts to every worker, and waits for every answer.
    std::vector<bool> fanOut (const std::function<void (CoreTprc&, int index)>& post);

    ProcessorRack& rack;
    Slots slots;
    std::atomic<int> slotCount { 0 };
    std::int16_t serialThreshold = 0; // the highest "DISABLEPARALLELVARSBATCH"
    CoreLock fanOutLock;
};
} // namespace vorlan
