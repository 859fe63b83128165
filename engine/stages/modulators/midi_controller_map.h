// Turns MIDI controller messages into values for the first eight host parameters. The configuration stores
// the map: configuration.cpp reads it, and setup_writer.cpp writes it.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>

namespace vorlan
{
struct MidiControllerMessage
{
    std::uint8_t source = 0, status = 0, controller = 0, value = 0;

    // Lowest byte first.
    static constexpr MidiControllerMessage unpack (std::uint32_t bytes)
    {
        return { std::uint8_t (bytes), std::uint8_t (bytes >> 8), std::uint8_t (bytes >> 16),
                 std::uint8_t (bytes >> 24) };
    }
};

struct MidiMappingSlot
{
    bool learning = false;                       // the next message sets status and controller
    std::int32_t status = 176, controller = 127; // what it answers to
    std::int32_t source = 16, rawValue = 0;      // of the last message that it answered; the source plus 1
};

struct MidiSlotOutput
{
    bool changed = false;
    float value = 0; // 0 to 1
};

// Nothing here waits or allocates. One thread at a time calls `advance`; any number may call the rest beside
// it.
class MidiControllerMap
{
public:
    static constexpr int slotCount = 8, kQueueLength = 1024;
    using Outputs = std::array<MidiSlotOutput, slotCount>;

    // With a delay the message waits for `advance`, unless the queue is full.
    Outputs receive (std::int32_t delaySamples, MidiControllerMessage message);

    // Applies, in the order of their arrival, the messages that fall due; with a negative count all of them.
    Outputs advance (std::int32_t samples);

    // A negative controller only toggles learning. Any other ends it, and is kept as 127 at most.
    // An index outside the slots changes nothing, and reads as a new slot.
    void editSlot (int index, std::int32_t status, std::int32_t controller);
    MidiMappingSlot slot (int index) const;

    // Whether a message has been applied since the last call.
    bool takeReceived() { return received.exchange (false); }

private:
    // One word, so that nobody sees a new status with an old controller.
    struct Binding
    {
        std::int32_t status = MidiMappingSlot().status;
        std::int16_t controller = std::int16_t (MidiMappingSlot().controller), learning = 0;
    };

    struct Slot
    {
        std::atomic<Binding> binding {};
        std::atomic<std::int32_t> source { MidiMappingSlot().source }, rawValue { 0 };
    };

    struct PendingMidiMessage
    {
        std::int32_t delay = 0; // 0 marks a free place in the inbox
        MidiControllerMessage message;
    };

    static_assert (std::atomic<Binding>::is_always_lock_free);

    void apply (MidiControllerMessage message, Outputs& outputs);
    bool enqueue (PendingMidiMessage pendingMessage);
    void emptyInbox();

    std::array<Slot, slotCount> slots;
    std::atomic<bool> received { false };

    // A sender first takes one of the queue's places, then a ticket for the inbox. `advance` moves messages
    // from there to `pending`, and gives a place back only with its message applied: neither can overflow.
    std::atomic<int> placesTaken { 0 };
    std::atomic<std::uint32_t> nextTicket { 0 };
    std::array<std::atomic<PendingMidiMessage>, kQueueLength> inbox;

    std::uint32_t nextToFetch = 0;
    std::array<PendingMidiMessage, kQueueLength> pending;
    int pendingCount = 0;
};
} // namespace vorlan
