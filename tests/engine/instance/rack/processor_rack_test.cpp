// The rack's graph, heard through processors that only scale.
#include "tests/engine/instance/fake_processor.h"
#include "tests/support/allocation_watch.h"

#include <gtest/gtest.h>

#include <deque>

namespace test
{
namespace
{
struct Rack : testing::Test
{
    FakeProcessor& add (double gain, RackEntry entry = {})
    {
        auto& processor = processors.emplace_back();
        processor.gain = gain;
        entry.processor = &processor;
        rack.addEntry (entry);
        return processor;
    }

    std::span<const RouteLink> link (std::string_view operation, int sourceEntry)
    {
        auto& made = links.emplace_back();
        made.operation = &RoutingTable::find (operation);
        made.sourceEntry = sourceEntry;
        return { &made, 1 };
    }

    Pair play (std::array<double, 4> levels, std::int16_t inputChannels = 2)
    {
        rack.relink();
        Block block (levels);
        block.call.inputChannels = inputChannels;
        return block.through (rack);
    }

    void buildTwoBranchesAndTheirSum()
    {
        add (2, { .stage = 0 });
        add (3, { .stage = 1, .outputIndex = 0 });
        add (5, { .stage = 1, .outputIndex = 1 });
        add (1, { .links = link ("true dummy sum", 1), .stage = 2 });
    }

    const CoreRef<CorePool> pool = CoreRef<CorePool>::make();
    std::deque<FakeProcessor> processors;
    std::deque<RouteLink> links;
    ProcessorRack rack { pool };
};

TEST_F (Rack, sumsTheLatencyOfEachStagesFirstEntryAndTellsEveryProcessorWhereItStands)
{
    auto& last = add (1, { .stage = 1 });
    auto& first = add (1, { .stage = 0 });
    auto& beside = add (1, { .stage = 0 });
    first.latency = 64, last.latency = 128, beside.latency = 1000;

    EXPECT_EQ (rack.latencySum(), 192);
    for (auto [processor, fromInput, fromOutput] :
         { std::tuple (&first, 192, 128), { &beside, 192, 128 }, { &last, 128, 0 } })
    {
        EXPECT_EQ (processor->rackLatency, fromInput);
        EXPECT_EQ (processor->rackOffset, fromOutput);
    }
}

TEST_F (Rack, delayOnlyGivesTheInputAsLateAsTheChainWould)
{
    add (7, { .stage = 0 }).latency = 64;
    add (7, { .stage = 1 }).latency = 128;
    rack.relink();
    rack.setDelayOnly (true);

    Block<float> block ({}, 200);
    block.channels[0][0] = 1, block.channels[1][1] = -1;
    rack.process (block.call);

    std::vector<float> left (200), right (200);
    left[192] = 1, right[193] = -1;
    EXPECT_EQ (block.channels[0], left);
    EXPECT_EQ (block.channels[1], right);
}

TEST_F (Rack, aSilentOrEmptyOneClearsTwoChannelsUnlessItIsToAdd)
{
    for (const bool isEmpty : { true, false })
    {
        if (! isEmpty)
        {
            add (2);
            rack.relink();
            rack.setSilent (true);
        }

        Block block ({ 1, 2, 3, 4 });
        block.call.replace = false;
        EXPECT_EQ (block.through (rack), (Pair { 1, 2 }));
        block.call.replace = true;
        EXPECT_EQ (block.through (rack), (Pair { 0, 0 }));
        EXPECT_EQ (block.channels[2][0], 3);
    }
}

TEST_F (Rack, aMiddleStageDoesNotOverwriteWhatItsLaterEntriesRead)
{
    buildTwoBranchesAndTheirSum();
    EXPECT_EQ (play ({ 1, -2 }), (Pair { 16, -32 }));
}

TEST_F (Rack, entriesOfTheLastStageAddUpAlsoInPlace)
{
    add (2), add (3);
    EXPECT_EQ (play ({ 1, 10 }), (Pair { 5, 50 }));

    // In the last stage every output index means the caller's output, and the first write to each replaces.
    add (7, { .outputIndex = 1 });
    EXPECT_EQ (play ({ 1, 10 }), (Pair { 7, 70 }));
}

TEST_F (Rack, addsToTheCallersOutputsWhenAskedTo)
{
    add (2, { .stage = 0, .inPlaceBarrier = true });
    add (3, { .stage = 1 });
    rack.relink();

    Block input ({ 1, 1 }), output ({ 100, 200 });
    output.call.inputs = input.call.inputs;
    output.call.replace = false;
    EXPECT_EQ (output.through (rack), (Pair { 106, 206 }));
    EXPECT_EQ (input.channels[0][0], 1) << "the barrier keeps the inputs as they are";
}

TEST_F (Rack, aPlainChainNeedsNoBufferAndCarriesTheSideChainAlong)
{
    auto& first = add (2, { .stage = 0 });
    add (3, { .stage = 1 }).firstInput = 2;

    EXPECT_EQ (play ({ 1, 1, 5, 7 }, 4), (Pair { 15, 21 }));
    EXPECT_EQ (first.lastCall.channels, 4) << "stage 0 is given the input count";
    EXPECT_EQ (pool->allocated(), 0);
}

TEST_F (Rack, longBlocksAreSlicedInBothPrecisionsWithoutAllocating)
{
    buildTwoBranchesAndTheirSum();
    rack.relink();

    const auto check = [&]<typename Sample> (Sample)
    {
        Block<Sample> block ({}, 2500);
        for (int i = 0; i < 2500; ++i)
            block.channels[1][i] = Sample (i);

        EXPECT_EQ (allocationsDuring ([&] { rack.process (block.call); }), 0);
        for (int i = 0; i < 2500; ++i)
            ASSERT_EQ (block.channels[1][i], 16 * i);
    };
    check (0.0f);
    check (0.0);
}

TEST_F (Rack, aWideFirstEntryHasASidePairThatTheCallerLacks)
{
    add (1, { .links = link ("to side", 0), .channels = 4 }).firstInput = 2;
    EXPECT_EQ (play ({ 1, 2, 30, 40 }), (Pair { 1, 2 }));
}

TEST_F (Rack, aLinkNeverTouchesChannelsThatTheCallerDidNotGive)
{
    add (1, { .links = link ("to side", 0) });
    rack.relink();

    Block block ({ 1, 2, 30, 40 });
    rack.process (block.call);
    EXPECT_EQ (block.channels[2][0], 30);
}

TEST_F (Rack, linksOfAPrivateCopyAllReadTheUntouchedInput)
{
    add (2, { .links = link ("swap", 99), .inputIndex = 0, .privateCopy = true });
    add (3, { .links = link ("true dummy replacing", 99), .inputIndex = 1, .privateCopy = true });
    EXPECT_EQ (play ({ 1, 10 }), (Pair { 2 * 10 + 3 * 1, 2 * 1 + 3 * 10 }));
}

TEST_F (Rack, mixingAndBlockLengthEntriesDoNotRunTheirProcessors)
{
    auto& ghost = add (100, { .blockLengthOnly = true });
    add (100, { .mixing = true });
    add (2);
    add (1, { .stage = 1 });

    for (int block = 0; block < 2; ++block)
        EXPECT_EQ (play ({ 1, 10 }), (Pair { 3, 30 })) << "nothing piles up from block to block";
    EXPECT_EQ (ghost.framesAdvanced, 8);
}

TEST_F (Rack, wildIndexesDoNoHarm)
{
    add (2, { .links = link ("swap", -1), .stage = -7, .inputIndex = -5, .outputIndex = -9 });
    add (3, { .links = link ("swap", 1), .stage = 1, .channels = 32767 });
    EXPECT_EQ (play ({ 1, 10 }), (Pair { 6, 60 }));
}

TEST_F (Rack, anUnsharedInputHoldsOnlyWhatItsLinksBring)
{
    add (2, { .stage = 0 });
    add (3, { .links = link ("swap", 0), .stage = 1, .inputIndex = RackEntry::kUnsharedBuffer });
    add (5, { .stage = 1, .inputIndex = RackEntry::kUnsharedBuffer });
    EXPECT_EQ (play ({ 1, 10 }), (Pair { 60, 6 }));

    add (7, { .links = link ("true dummy sum", 0), .stage = 1, .inputIndex = RackEntry::kUnsharedBuffer });
    rack.relink();
    for (int round = 0; round < 2; ++round)
        EXPECT_EQ (Block ({ 1, 10 }).through (rack), (Pair { 60 + 14, 6 + 140 })) << "nothing piles up";
}

TEST_F (Rack, aSideChainThatALinkAddsDoesNotPileUpBesideAFreshMainPair)
{
    add (1);
    add (1, { .stage = 1 });
    add (1, { .stage = 1, .outputIndex = 1 });
    add (1, { .links = link ("true dummy sum", 0), .stage = 2, .inputIndex = 1 }).firstInput = 2;
    rack.relink();

    for (int round = 0; round < 2; ++round)
    {
        Block block ({ 1, 10, 5, 7 });
        block.call.channels = 4;
        EXPECT_EQ (block.through (rack), (Pair { 5, 7 }));
    }
}

TEST_F (Rack, theDebugOperationLeavesItsLineInTheMailbox)
{
    add (1, { .links = link ("debug", 0), .channels = 4 });
    play ({ 0.1, 1 });

    const auto line = rack.debugMailbox().take();
    ASSERT_TRUE (line);
    EXPECT_NEAR (line->inputsDb[0], -20, 1e-9);
}
} // namespace
} // namespace test
