// An instance's processors, their order in the rack, and calls that reach all of them at once.
#include "engine/instance/core/slot_set.h"

#include "engine/runtime/text/runtime_texts.h"

#include <map>
#include <ranges>

namespace vorlan
{
namespace
{
// From the first threshold on batch steps run one slot after the other, from the second on all calls do.
constexpr std::int16_t kSerialBatches = 1, kSerialCalls = 2;

// A processor whose row is -1 gets the stage of its own index, so such slots follow one another:
// slot 2 goes into stage 2.
constexpr std::int16_t kOwnStage = -1;

void readChannels (RouteLink& link, EngineVariables& processor, int position)
{
    link.sourceChannel = processor.getbs (TextId::channelOperandB, element (position)).toInt();
    link.destinationChannel = processor.getbs (TextId::channelOperandC, element (position)).toInt();
}

// Fills one link from the four operand texts of a position. A position without a function only has
// its operation cleared; its other fields keep what they held, so test `operation` before using
// them.
void readLink (RouteLink& link, EngineVariables& processor, int position)
{
    const auto name = processor.getbs (TextId::channelFunction, element (position));

    // A processor whose construction has failed answers every text as empty.
    if (name == texts::nullKeyword || name.isEmpty())
    {
        link.operation = nullptr;
        return;
    }

    // The link keeps a pointer to the table's entry, so that entry must outlive the slot.
    link.operation = &RoutingTable::find (name);
    link.sourceEntry = processor.getbs (TextId::channelOperandA, element (position)).toInt();
    link.gain = processor.getbs (TextId::channelOperandD, element (position)).toDouble();
    readChannels (link, processor, position);
}

// A map iterates in ascending key order, so the slot indexes come out sorted by key: { 5: slot 0,
// 2: slot 1 } gives 1, 0.
template <typename Key>
std::vector<int> inKeyOrder (const std::map<Key, int>& slotsByKey)
{
    const auto indexes = std::views::values (slotsByKey);
    return { indexes.begin(), indexes.end() };
}
} // namespace

void SlotSet::addSlot (std::unique_ptr<ProcessorSlot> slot)
{
    auto& processor = *slot->processor.variables;
    const int index = int (slots.size());

    // Processors count their instances from 1, the slots from 0.
    processor.setbh (ShortId::instanceNumber, std::int16_t (index + 1));
    slot->notifies = processor.getbb (BoolId::hasMixRate);
    // The strictest processor decides for all: settings of 0, 2 and 1 give 2.
    serialThreshold = std::max (serialThreshold, processor.getbh (ShortId::disableParallelVarsBatch));
    slots.push_back (std::move (slot));
    // Set after the push, so that a thread that asks for the count meanwhile isn't told of a slot
    // that isn't there yet. It comes from the index, so the first slot added after a swap sets it
    // back to 1.
    slotCount = index + 1;

    // A processor with a routing or a grid stays out of the rack here, as its place depends on
    // slots that may still be missing.
    if (! processor.getbb (BoolId::routingFound) && ! processor.getbb (BoolId::columnMode))
    {
        registerSlot (index);
        rack.relink();
    }
}

SlotSet::Slots SlotSet::replaceSlots (Slots newSlots)
{
    // The rack's entries point at the old processors, so they must go before the old slots are
    // handed to the caller.
    rack.clear();
    // This leaves the vector empty, so that `addSlot` numbers the new slots from 0 again.
    auto old = std::exchange (slots, {});
    slots.reserve (newSlots.size());
    for (auto& slot : newSlots)
        addSlot (std::move (slot));
    return old;
}

void SlotSet::registerSlot (int index)
{
    auto& slot = *slots[index];
    auto& processor = *slot.processor.variables;
    for (int position = 0; position < ProcessorSlot::kRoutePositions; ++position)
        readLink (slot.links[position], processor, position);

    // A forced slot goes into stage 0 whatever its row says. For index 3, a row of 2 gives stage
    // 2, and a row of -1 gives stage 3.
    const int row = slot.forceBlockMode ? 0 : processor.getbh (ShortId::row);
    rack.addEntry ({ .processor = &processor,
                     .links = slot.links,
                     .stage = row == kOwnStage ? index : row,
                     .inputIndex = processor.getbh (ShortId::routingInput),
                     .outputIndex = processor.getbh (ShortId::routingOutput),
                     .channels = processor.getbh (ShortId::routingChannels),
                     .inPlaceBarrier = processor.getbb (BoolId::forceInternal),
                     .blockLengthOnly = slot.forceBlockMode || processor.getbb (BoolId::ghost),
                     .mixing = processor.getbb (BoolId::trueDummy),
                     .privateCopy = processor.getbb (BoolId::carbonCopy),
                     .privateCopyChannels = processor.getbh (ShortId::carbonChannels) });
}

// Builds the rack anew from the listed slots. One that isn't listed stays in `slots` and still
// gets calls, but has no entry in the rack. The rack is relinked once, when all entries are in.
void SlotSet::registerInOrder (const std::vector<int>& order)
{
    rack.clear();
    for (const int index : order)
        registerSlot (index);
    rack.relink();
}

void SlotSet::reorder()
{
    std::map<int, int> claims;
    // When two processors claim the same position, the later slot replaces the earlier one, which
    // then has no place. Negative positions are no claim.
    for (int index = 0; index < count(); ++index)
        if (const auto position = processorAt (index).getbh (ShortId::routingCell); position >= 0)
            claims[position] = index;

    auto order = inKeyOrder (claims);
    // Slot 0 is put in front only if nobody claims position 0 and it has no place elsewhere. If
    // slot 1 claims 2, slot 2 claims 1 and slot 0 nothing, the order is 0, 2, 1. If slot 0 claims
    // 3 instead, it stays last: 2, 1, 0.
    if (! claims.contains (0) && std::ranges::count (order, 0) == 0)
        order.insert (order.begin(), 0);
    registerInOrder (order);
}

void SlotSet::applyGridOrder()
{
    if (! processorAt (0).getbb (BoolId::columnMode))
        return;

    // The pair sorts by row first and then by column: (0, 1) comes before (1, 0). Of two slots in
    // one cell the later stays, and a slot with a negative row or column is left out.
    std::map<std::pair<int, int>, int> cells;
    for (int index = 0; index < count(); ++index)
    {
        const auto row = processorAt (index).getbh (ShortId::row);
        const auto column = processorAt (index).getbh (ShortId::column);
        if (row >= 0 && column >= 0)
            cells[{ row, column }] = index;
    }
    registerInOrder (inKeyOrder (cells));
}

void SlotSet::refreshRouteLinks()
{
    for (const auto& slot : slots)
    {
        auto& processor = *slot->processor.variables;
        if (! processor.getbb (BoolId::takeChannelFunctionsChanged))
            continue;

        // Only the channels are read again. Operation, source entry and gain stay as
        // `registerSlot` read them, and the rack isn't relinked.
        for (int position = 0; position < ProcessorSlot::kRoutePositions; ++position)
            if (processor.getbs (TextId::channelFunction, element (position)) != texts::nullKeyword)
                readChannels (slot->links[position], processor, position);
    }
}

std::vector<bool> SlotSet::fanOut (const std::function<void (CoreTprc&, int)>& post)
{
    std::vector<bool> answers (slots.size());

    // Held from the first post to the last answer. Several permit holders may call at once, and
    // without it one could collect the answer to another's post.
    const CoreLock::Hold held (fanOutLock);
    // All posts go out before the first wait; waiting inside this loop would make the processors
    // run one after the other.
    for (int index = 0; index < count(); ++index)
        post (slots[index]->worker, index);
    for (int index = 0; index < count(); ++index)
        answers[index] = slots[index]->worker.wait();
    return answers;
}

bool SlotSet::runBatchStep (VariableAddress address)
{
    const auto step = [&] (const std::vector<bool>& skipped)
    {
        if (serialThreshold < kSerialBatches)
            return fanOut (
                [&] (CoreTprc& worker, int index)
                {
                    if (! skipped[index])
                        worker.postGetbb (BoolId::runBatchStep, address);
                });

        // The serial counterpart of `fanOut`: `&&` keeps a skipped slot from being called, and its
        // answer is false.
        std::vector<bool> answers (slots.size());
        for (int index = 0; index < count(); ++index)
            answers[index] = ! skipped[index] && processorAt (index).getbb (BoolId::runBatchStep, address);
        return answers;
    };

    // Nobody is skipped in the first step. With answers of true, false, false, the second step
    // runs slots 1 and 2 only, its answers are dropped, and the result is true. If all three end
    // together, there is no second step.
    const auto ended = step (std::vector<bool> (slots.size()));
    const auto endedCount = std::ranges::count (ended, true);

    // The caller stops at the first slot that has ended its batch, and a slot that skips a load ends one step
    // early. So the others take their last step here, or they would stay in standby.
    if (endedCount > 0 && endedCount < count())
        step (ended);
    return endedCount > 0;
}

void SlotSet::broadcast (BoolId id, bool value, VariableAddress address)
{
    // A threshold of 1 makes only the batch steps serial, so this still fans out then.
    if (serialThreshold >= kSerialCalls)
        forEach ([&] (EngineVariables& processor) { processor.setbb (id, value, address); });
    else
        fanOut ([&] (CoreTprc& worker, int) { worker.postSetbb (id, value, address); });
}

// Chunks are matched to slots by index, so there must be at least as many as slots.
void SlotSet::restoreChunks (std::span<const CoreString> chunks, bool delayed)
{
    if (serialThreshold < kSerialCalls)
    {
        fanOut ([&] (CoreTprc& worker, int index) { worker.postSetck (chunks[index], delayed); });
        return;
    }

    for (int index = 0; index < count(); ++index)
        if (! chunks[index].isEmpty())
            processorAt (index).setck (chunks[index], delayed);
}
} // namespace vorlan
