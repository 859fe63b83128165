// How a core builds its slots and strings them into the rack.
#include "platform/network/stream.h"
#include "tests/engine/instance/fake_processor.h"
#include "tests/support/allocation_watch.h"

#include <gtest/gtest.h>

#include <thread>

namespace test
{
namespace
{
// In one stage, and each on an output of its own, only the last slot registered is heard. But links name
// entries by their position, so a further slot can listen to any of them.
double heardAtPosition (int position, const std::vector<int>& claims, bool inGrid = false)
{
    const int listener = int (claims.size());
    FakeCore made (listener + 1,
                   [&] (FakeProcessor& fake)
                   {
                       const bool listens = fake.slot == listener;
                       fake.put (inGrid ? BoolId::columnMode : BoolId::routingFound, true);
                       fake.put (inGrid ? ShortId::column : ShortId::routingCell,
                                 listens ? 99 : claims[fake.slot]);
                       fake.put (ShortId::row, listens).put (ShortId::routingOutput, fake.slot + 1);
                       fake.gain = listens ? 1 : 10 + fake.slot;
                       if (listens)
                           fake.put (ShortId::routingInput, -1)
                               .put (TextId::channelFunction, "true dummy replacing", element (0))
                               .put (TextId::channelOperandA, std::to_string (position));
                   });

    made.core.getbb (inGrid ? BoolId::applyGridOrder : BoolId::reorderSlots);
    return Block ({ 1, 1 }).through (made.core)[0];
}

std::vector<int> orderFor (const std::vector<int>& claims, bool inGrid = false)
{
    std::vector<int> order;
    while (const double gain = heardAtPosition (int (order.size()), claims, inGrid))
        order.push_back (int (gain) - 10);
    return order;
}

TEST (SlotOrder, followsTheClaimsAndHoldsEachSlotOnce)
{
    using Slots = std::vector<int>;
    EXPECT_EQ (orderFor ({ 1, 0 }), (Slots { 1, 0 }));
    EXPECT_EQ (orderFor ({ -1, 1, 4 }), (Slots { 0, 1, 2 }));
    EXPECT_EQ (orderFor ({ 2, 1 }), (Slots { 1, 0 }));
    EXPECT_EQ (orderFor ({ 0, 1, 1 }), (Slots { 0, 2 }));
    EXPECT_EQ (orderFor ({ 2, 1, -1, 0 }, true), (Slots { 3, 1, 0 }));
}

TEST (SlotOrder, aSlotWithoutARowHasAStageOfItsOwnAlsoAfterAReorder)
{
    FakeCore made (2, [] (auto& fake) { fake.put (ShortId::routingCell, 1 - fake.slot).latency = 64; });
    made.fakes[0].gain = 2, made.fakes[1].offset = 1;

    for (int round = 0; round < 2; ++round, made.core.getbb (BoolId::reorderSlots))
    {
        EXPECT_EQ (Block ({ 1, 5 }).through (made.core), (Pair { 3, 11 }));
        EXPECT_EQ (made.core.getbl (LongId::latency), 128);
    }
    EXPECT_EQ (made.fakes.take (ShortId::instanceNumber), (Lines { "0=1", "1=2" }));
    EXPECT_EQ (made.fakes.arguments[1].setupNumber, 2);
    EXPECT_EQ (made.fakes.arguments[1].syncBusBank, made.fakes.arguments[0].syncBusBank);
}

TEST (SlotOrder, linksAreBuiltAnewAtEveryReorder)
{
    FakeCore made (1, [] (auto& fake) { fake.put (TextId::channelFunction, "true dummy sum", element (0)); });
    for (int round = 0; round < 3; ++round, made.core.getbb (BoolId::reorderSlots))
        EXPECT_EQ (Block ({ 1, 5 }).through (made.core), (Pair { 2, 10 }));
}

TEST (SlotOrder, aRefreshReachesTheLinkOfItsOwnPosition)
{
    FakeCore made (1, [] (auto& fake)
                   { fake.put (TextId::channelFunction, "from a copy b into c", element (2)); });
    made.fakes[0].put (TextId::channelOperandB, "1", element (2));

    made.core.setbv (CommandId::refreshRouteLinks);
    EXPECT_EQ (Block ({ 1, 5 }).through (made.core), (Pair { 1, 5 })) << "the processor announced no change";

    made.fakes[0].put (BoolId::takeChannelFunctionsChanged, true);
    made.core.setbv (CommandId::refreshRouteLinks);
    EXPECT_EQ (Block ({ 1, 5 }).through (made.core), (Pair { 5, 5 }));
}

TEST (SlotOrder, aPendingOrderIsAppliedOnlyWithItsName)
{
    FakeCore made (1, [] (auto& fake) { fake.put (BoolId::routingFound, true); });
    made.core.applyPendingReorder();
    EXPECT_FALSE (made.core.getbb (BoolId::routingFound));
    EXPECT_EQ (Block ({ 1, 5 }).through (made.core), (Pair { 0, 0 }));

    made.fakes[0].put (BoolId::routingFound, true).put (TextId::routingName, "Serial");
    made.core.applyPendingReorder();
    EXPECT_EQ (made.fakes.take (TextId::routingName), Lines { "0=Serial" });
    EXPECT_EQ (Block ({ 1, 5 }).through (made.core), (Pair { 1, 5 }));
}

TEST (Core, duringARebuildTheAudioThreadGetsSilenceAndTheLastLatencyAtOnce)
{
    struct Slow : FakeProcessor
    {
        std::int16_t getbh (ShortId id, VariableAddress at) override
        {
            if (id == ShortId::routingCell)
                entered.signal(), released.wait();
            return FakeProcessor::getbh (id, at);
        }

        SharedEvent entered, released;
    };

    const auto slow = CoreRef<Slow>::make();
    slow->latency = 64;
    EngineCore core ({ .pool = CoreRef<CorePool>::make() }, [&] (auto&) { return SlotProcessor { slow }; });

    std::thread rebuild ([&] { core.getbb (BoolId::reorderSlots); });
    slow->entered.wait();
    EXPECT_EQ (Block ({ 1, 5 }).through (core), (Pair { 0, 0 }));
    EXPECT_EQ (core.getbl (LongId::latency), 64);
    slow->released.signal();
    rebuild.join();

    Block block ({ 1, 5 });
    EXPECT_EQ (allocationsDuring ([&] { block.through (core), core.getbl (LongId::latency); }), 0);
    EXPECT_EQ (block.channels[1][0], 5);
}

TEST (Core, dialsAFurtherEngineOnlyWhenItsFirstProcessorAsksForIt)
{
    const auto listener = platform::StreamListener::open (platform::StreamKind::tcp);
    ASSERT_TRUE (listener->bind ({ .ip = { .host = 0x7f000001 } }) && listener->listen (4));
    const auto port = std::to_string (listener->port());

    // The peer counts a call before it hangs up, and the core waits for that.
    std::atomic<int> calls { 0 };
    std::thread peer (
        [&]
        {
            while (const auto caller = listener->accept (platform::Deadline (60'000)))
                ++calls;
        });

    struct Case
    {
        bool asks;
        const char *configuration, *address;
        bool dials;
    };
    for (const auto& c : { Case { false, "A.XML", "127.0.0.1", false },
                           { true, "0", "127.0.0.1", false },
                           { true, "A.XML", "0", false },
                           { true, "A.XML", "127.0.0.1", true } })
    {
        FakeFactory fakes (
            [&] (auto& fake)
            {
                fake.put (BoolId::connectRemoteEngine, c.asks)
                    .put (TextId::remoteEngineAddress, c.address)
                    .put (TextId::remoteEnginePort, port);
            });
        EngineCore core ({ .pool = CoreRef<CorePool>::make(), .configFileName = c.configuration },
                         fakes.factory());
        EXPECT_EQ (calls > 0, c.dials) << c.configuration << " " << c.address;
    }
    listener->close();
    peer.join();
}
} // namespace
} // namespace test
