// Turns MIDI controller messages into values for the first eight host parameters.
#include "engine/stages/modulators/midi_controller_map.h"

#include <algorithm>

namespace vorlan
{
namespace
{
constexpr int kLargestDataByte = 127;
} // namespace

MidiControllerMap::Outputs MidiControllerMap::receive (std::int32_t delaySamples,
                                                       MidiControllerMessage message)
{
    Outputs outputs;
    if (delaySamples <= 0 || ! enqueue ({ delaySamples, message }))
        apply (message, outputs);
    return outputs;
}

MidiControllerMap::Outputs MidiControllerMap::advance (std::int32_t samples)
{
    emptyInbox();

    Outputs outputs;
    int kept = 0;
    for (int i = 0; i < pendingCount; ++i)
    {
        const auto [delay, message] = pending[i];
        if (samples >= 0 && delay > samples)
            pending[kept++] = { delay - samples, message };
        else
            apply (message, outputs);
    }

    if (kept < pendingCount)
        placesTaken -= pendingCount - kept;
    pendingCount = kept;
    return outputs;
}

bool MidiControllerMap::enqueue (PendingMidiMessage pendingMessage)
{
    auto taken = placesTaken.load();
    do
    {
        if (taken == kQueueLength)
            return false;
    } while (! placesTaken.compare_exchange_weak (taken, taken + 1));

    inbox[nextTicket++ % kQueueLength] = pendingMessage;
    return true;
}

// Stops at a message that its sender is still writing: that one and those behind it come with the next block.
void MidiControllerMap::emptyInbox()
{
    for (;; ++nextToFetch)
    {
        auto& place = inbox[nextToFetch % kQueueLength];
        if (place.load().delay == 0)
            return;
        pending[pendingCount++] = place.exchange ({});
    }
}

void MidiControllerMap::apply (MidiControllerMessage message, Outputs& outputs)
{
    received = true;
    for (int i = 0; i < slotCount; ++i)
    {
        auto& target = slots[i];
        auto binding = target.binding.load();
        const Binding learnt { message.status, message.controller };
        if (binding.learning && target.binding.compare_exchange_strong (binding, learnt))
            binding = learnt;

        if (binding.status != message.status || binding.controller != message.controller)
            continue;

        target.source = message.source + 1;
        target.rawValue = message.value;
        outputs[i] = { true, float (double (message.value) / kLargestDataByte) };
    }
}

void MidiControllerMap::editSlot (int index, std::int32_t status, std::int32_t controller)
{
    if (index < 0 || index >= slotCount)
        return;

    auto& binding = slots[index].binding;
    if (controller >= 0)
    {
        binding = { status, std::int16_t (std::min (controller, kLargestDataByte)) };
        return;
    }

    auto old = binding.load();
    while (! binding.compare_exchange_weak (old, { old.status, old.controller, ! old.learning }))
        continue;
}

MidiMappingSlot MidiControllerMap::slot (int index) const
{
    if (index < 0 || index >= slotCount)
        return {};

    const auto binding = slots[index].binding.load();
    return { binding.learning != 0, binding.status, binding.controller, slots[index].source,
             slots[index].rawValue };
}
} // namespace vorlan
