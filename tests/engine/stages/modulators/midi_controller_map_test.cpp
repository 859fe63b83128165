// The MIDI map: its slots, learning, and delayed messages.
#include "engine/stages/modulators/midi_controller_map.h"

#include <gtest/gtest.h>

#include <thread>

namespace vorlan
{
namespace
{
constexpr std::uint8_t kControlChange = 176;

// Slot n answers controller n.
struct MidiMap : testing::Test
{
    MidiMap()
    {
        for (int i = 0; i < map.slotCount; ++i)
            map.editSlot (i, kControlChange, i);
    }

    MidiControllerMap::Outputs send (int delay, int controller, int value)
    {
        return map.receive (delay, { 0, kControlChange, std::uint8_t (controller), std::uint8_t (value) });
    }

    MidiControllerMap map;
};

TEST (NewMidiMap, answersTheLastControllerInAllSlots)
{
    MidiControllerMap map;
    EXPECT_FALSE (map.takeReceived());
    for (const auto& output : map.receive (0, MidiControllerMessage::unpack (0x407fb002)))
    {
        EXPECT_TRUE (output.changed);
        EXPECT_FLOAT_EQ (output.value, 0.503937f);
    }
    EXPECT_EQ (map.slot (7).source, 3);
    EXPECT_EQ (map.slot (7).rawValue, 64);
    EXPECT_TRUE (map.takeReceived());
    EXPECT_FALSE (map.takeReceived());
}

TEST_F (MidiMap, learnsFromTheNextMessageAndAnswersIt)
{
    const MidiControllerMessage message { 0, 177, 2, 127 };
    EXPECT_FALSE (map.receive (0, message)[2].changed);

    for (const int index : { 5, 6, 6, -1, 8 })
        map.editSlot (index, 0, -1);
    const auto outputs = map.receive (0, message);
    EXPECT_EQ (outputs[5].value, 1);
    EXPECT_FALSE (outputs[6].changed);
    EXPECT_FALSE (send (0, 5, 1)[5].changed);

    map.editSlot (5, 0, -1);
    map.editSlot (5, kControlChange, 200);
    EXPECT_FALSE (map.slot (5).learning);
    EXPECT_EQ (map.slot (5).controller, 127);
}

TEST_F (MidiMap, appliesDelayedMessagesWhenTheyFallDueInTheirOrder)
{
    EXPECT_FALSE (send (1024, 0, 10)[0].changed);
    send (INT32_MAX, 2, 127);
    send (256, 1, 127);
    send (800, 0, 127);

    for (int block = 1; block <= 5; ++block)
    {
        const auto outputs = map.advance (256);
        EXPECT_EQ (outputs[0].value, block == 4 ? 1 : 0) << block;
        EXPECT_EQ (outputs[1].changed, block == 1) << block;
        EXPECT_FALSE (outputs[2].changed);
    }
    EXPECT_TRUE (map.advance (-1)[2].changed);
}

TEST_F (MidiMap, appliesAMessageAtOnceWhenTheQueueIsFull)
{
    for (int round = 0; round < 3; ++round)
    {
        for (int i = 0; i < map.kQueueLength; ++i)
        {
            ASSERT_FALSE (send (10000, 0, i % 128)[0].changed);
            map.advance (i % 2);
        }
        EXPECT_TRUE (send (10000, 1, 1)[1].changed);
        EXPECT_EQ (map.advance (-1)[0].value, 1);
    }
}

// Each sender has a slot of its own, and waits for one message to come out before it sends the next.
TEST_F (MidiMap, losesNoMessageBetweenThreads)
{
    constexpr int senderCount = 3, messageCount = 700;
    std::array<std::atomic<int>, senderCount> delivered {};
    std::atomic<bool> givenUp { false };

    std::vector<std::thread> senders;
    for (int sender = 0; sender < senderCount; ++sender)
        senders.emplace_back (
            [&, sender]
            {
                for (int i = 0; i < messageCount && ! givenUp; ++i)
                {
                    send (0, 7, i % 128);
                    map.editSlot (6, kControlChange, i % 2 == 0 ? 6 : -1);
                    send (1 + i % 3, sender, i % 128);
                    while (delivered[sender] == i && ! givenUp)
                        std::this_thread::yield();
                }
            });

    const auto deadline = std::chrono::steady_clock::now() + std::chrono::minutes (2);
    for (int total = 0; total < senderCount * messageCount && ! givenUp; std::this_thread::yield())
    {
        map.editSlot (6, kControlChange, 6);
        const auto outputs = map.advance (2);
        for (int sender = 0; sender < senderCount; ++sender)
            if (outputs[sender].changed)
            {
                EXPECT_FLOAT_EQ (outputs[sender].value, float (delivered[sender]++ % 128) / 127);
                ++total;
            }
        givenUp = std::chrono::steady_clock::now() > deadline;
    }

    for (auto& sender : senders)
        sender.join();
    EXPECT_FALSE (givenUp);
}
} // namespace
} // namespace vorlan
