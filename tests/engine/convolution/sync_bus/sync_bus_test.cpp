// The sync bus: what its entries hold, and a player that listens to them.
#include "tests/engine/convolution/unit_rig.h"
#include "tests/support/allocation_watch.h"

#include <gtest/gtest.h>

#include <thread>

namespace
{
using namespace vorlan;
using namespace test;

struct SyncBus : testing::Test
{
    bool write (int entry, const Stereo& kernels, SyncBlock block = {}) const
    {
        block.kernels = inputAt (kernels);
        block.length = int (kernels[0].size());
        return bank->writeBlock (entry, block);
    }

    Stereo sum (SyncRange range, int length, int position = 0) const
    {
        auto result = both (Samples (length, 99));
        EXPECT_TRUE (
            bank->sumKernels (range, position, outputAt (result), length, SyncBusBank::WhenBusy::giveUp));
        return result;
    }

    // Its node holds kernels that it must not play.
    void listen (UnitRig& rig, SyncRange range) const
    {
        rig.player.selectAlgorithm (
            20, { .dspBlockLength = 128, .block = 128, .syncBegin = range.first, .syncEnd = range.last });
        ASSERT_TRUE (rig.player.reinitAlgorithm());
    }

    CoreRef<CorePool> pool = CoreRef<CorePool>::make();
    CoreRef<SyncBusBank> bank = CoreRef<SyncBusBank>::make (pool);
};

TEST_F (SyncBus, anEntryOfSingleChannelsIsActiveOnceItHasBothUntilItGrowsOrIsReset)
{
    const auto silence = both ({ 0, 0, 0 });
    bank->reserve (0, 2);
    write (0, { Samples { 1, 2, 3 }, { 7, 7, 7 } }, { .channel = 1 });
    EXPECT_EQ (sum ({ 0, 0 }, 3), silence);
    write (0, both ({ 4 }), { .channel = 0 });
    EXPECT_EQ (sum ({ 0, 0 }, 3), (Stereo { Samples { 4, 0, 0 }, { 1, 2, 0 } }));

    bank->reserve (0, 1);
    EXPECT_NE (sum ({ 0, 0 }, 3), silence);
    bank->reserve (0, 3);
    write (0, both ({ 4 }), { .channel = 0 });
    EXPECT_EQ (sum ({ 0, 0 }, 3), silence);

    write (0, { Samples { 1, 2, 3 }, { 4, 5, 6 } }, { .channel = 7 });
    EXPECT_EQ (sum ({ 0, 0 }, 3), (Stereo { Samples { 1, 2, 3 }, { 4, 5, 6 } }));
    bank->resetEntry (0);
    EXPECT_EQ (sum ({ 0, 0 }, 3), silence);
}

TEST_F (SyncBus, alignsThePolarityOfABlock)
{
    struct Case
    {
        SyncBlock block;
        double factor;
    };
    bank->reserve (0, 8);
    for (const auto& c : { Case { { .position = 1 }, 1 },
                           { { .position = 1, .alignPolarity = true }, -1 },
                           { { .position = 0, .alignPolarity = true }, 1 },
                           { { .position = 2, .alignPolarity = true }, 1 } })
    {
        write (0, both ({ -1, -2 }), c.block);
        EXPECT_EQ (sum ({ 0, 0 }, 2, c.block.position), both ({ -c.factor, -2 * c.factor }))
            << c.block.position;
    }
}

TEST_F (SyncBus, readsStayInsideChannelAndDestinationForAnyShift)
{
    const std::pair<std::int64_t, Samples> cases[] = { { 0, { 1, 2, 3, 0 } },     { 2, { 0, 0, 1, 2 } },
                                                       { -2, { 3, 0, 0, 0 } },    { 4, Samples (4) },
                                                       { -3, Samples (4) },       { INT64_MAX, Samples (4) },
                                                       { INT64_MIN, Samples (4) } };
    for (const auto& [shift, expected] : cases)
    {
        Samples destination (4);
        readBlock (Samples { 1, 2, 3 }, shift, destination);
        EXPECT_EQ (destination, expected) << shift;
    }
}

TEST_F (SyncBus, sumsTheKernelsOfARangeThatIsCutToTheBank)
{
    for (const auto entry : { -1, 0, 5, 31, 32 })
    {
        bank->reserve (entry, 2);
        EXPECT_TRUE (write (entry, both ({ 1, 2 }), { .position = entry == 31 }));
    }
    EXPECT_TRUE (write (6, both ({ 1 }))); // has no room
    EXPECT_TRUE (bank->storeValue (5, 0.25));

    EXPECT_EQ (sum ({ INT32_MIN, INT32_MAX }, 3, 1), both ({ 1, 3, 2 }));
    EXPECT_EQ (bank->fetchValue (5), 0.25);
    EXPECT_EQ (bank->fetchValue (-1), 0);

    bank->resetEntries ({ INT32_MIN, INT32_MAX });
    EXPECT_EQ (bank->fetchValue (5), 0);
    EXPECT_EQ (sum ({ 0, 31 }, 1), both ({ 0 }));
}

TEST_F (SyncBus, countsOnlyWhatAReaderWouldNotice)
{
    auto seen = bank->changeCount (0);
    const auto hasChanged = [&]
    { return std::exchange (seen, bank->changeCount (0)) != bank->changeCount (0); };
    const auto changes = [&] (const Samples& kernel, int position)
    { return write (0, both (kernel), { .position = position }) && hasChanged(); };

    bank->reserve (0, 4);
    EXPECT_TRUE (hasChanged());
    EXPECT_TRUE (changes ({ 0, 0 }, 0));
    EXPECT_TRUE (changes ({ 1, NAN }, 0));
    EXPECT_FALSE (changes ({ 1, NAN, 0 }, 0));
    EXPECT_TRUE (changes ({ 1 }, 0));
    EXPECT_TRUE (changes ({ 1 }, 1));

    // The same sample, but as a value it is no kernel.
    bank->storeValue (0, 1);
    EXPECT_TRUE (hasChanged());
    EXPECT_TRUE (changes ({ 1 }, 1));
    bank->resetEntry (0);
    EXPECT_TRUE (hasChanged());
}

// A pool that stops in its allocation keeps `reserve` inside the entry's lock.
TEST_F (SyncBus, theAudioThreadDoesNotWaitForABusyEntry)
{
    static std::atomic<bool> isInside, mayGoOn;
    isInside = mayGoOn = false;
    const auto take = [] (std::uint32_t bytes)
    {
        isInside = true;
        while (! mayGoOn)
            std::this_thread::yield();
        return bridges::allocateAligned (bytes);
    };
    bank = CoreRef<SyncBusBank>::make (
        CoreRef<CorePool>::make (CorePool::BlockSource { take, bridges::freeAligned }));
    BusKernels kernels (pool, bank, { 0, 1 }, 4);

    std::jthread loader ([&] { bank->reserve (1, 4); });
    while (! isInside)
        std::this_thread::yield();

    EXPECT_FALSE (write (1, both ({ 1 })));
    EXPECT_FALSE (bank->storeValue (1, 1));
    EXPECT_EQ (bank->fetchValue (1), std::nullopt);
    EXPECT_FALSE (kernels.update (0, 4, SyncBusBank::WhenBusy::giveUp));

    mayGoOn = true;
    loader.join();
    EXPECT_TRUE (kernels.update (0, 4, SyncBusBank::WhenBusy::giveUp));
    EXPECT_TRUE (write (1, both ({ 1 })));
    EXPECT_TRUE (kernels.update (0, 4, SyncBusBank::WhenBusy::giveUp));

    // The same again gives a player nothing to transform.
    EXPECT_TRUE (write (1, both ({ 1 })));
    EXPECT_FALSE (kernels.update (0, 4, SyncBusBank::WhenBusy::giveUp));
}

TEST_F (SyncBus, aPlayerFollowsItsEntriesInPlaceOfItsNodeWithoutAllocating)
{
    const auto published = both ({ 0, 0, 1, 0.5 });
    bank->reserve (3, 4);
    write (3, published, { .position = 2 });

    UnitRig rig (nodeWith (both ({ 9, 9, 9, 9 })), { .bank = bank });
    listen (rig, { 2, 3 });

    auto impulse = both (Samples (2048)), output = impulse;
    impulse[0][2040] = 1;
    const auto responseAfterAFade = [&]
    {
        EXPECT_EQ (allocationsDuring ([&] { rig.play (impulse, output, 0, 2048, [] { return 128; }); }), 0);
        return Samples (&output[0][2040], &output[0][2044]);
    };

    EXPECT_EQ (rig.play (both ({ 1, 0, 0, 0 }), 4), both ({ 1, 0.5, 0, 0 }));
    bank->resetEntry (3);
    EXPECT_EQ (responseAfterAFade(), Samples (4));

    write (3, published, { .position = 2 });
    EXPECT_EQ (responseAfterAFade(), (Samples { 1, 0.5, 0, 0 }));

    rig.player.programLatency = 3;
    EXPECT_EQ (responseAfterAFade(), (Samples { 0, 0, 0, 1 }));
}

TEST_F (SyncBus, aPlayerWithoutABankIsSilent)
{
    UnitRig rig (nodeWith (both ({ 9, 9, 9, 9 })));
    listen (rig, { 0, 0 });
    EXPECT_EQ (rig.play (both ({ 1, 0, 0, 0 }), 4), both (Samples (4)));
}
} // namespace
