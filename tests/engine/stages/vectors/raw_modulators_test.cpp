// Raw nodes, RAWFUNs and CONs.
#include "engine/stages/vectors/con_modulator.h"
#include "engine/stages/vectors/raw_fun_modulator.h"
#include "tests/engine/stages/vectors/node_rig.h"
#include "tests/support/allocation_watch.h"

#include <gtest/gtest.h>

namespace
{
using namespace vorlan;
using namespace test;

struct RawValues : testing::Test, NodeRig
{
    RawFunModulator rawFun { signals, Signal::rawFun2 };

    double published() const { return signals->value (Signal::rawFun2); }
};

TEST_F (RawValues, areCutOrContinuedWithTheLast)
{
    using Case = std::pair<Samples, Samples>;
    for (const auto& [given, expected] :
         { Case { { 0.1, 0.2 }, { 0.1, 0.2, 0.2 } }, { {}, { 0, 0, 0 } }, { { 1, 2, 3, 4 }, { 1, 2, 3 } } })
    {
        const auto node = raw ({ given }, 3);
        node->rawTick (44100);
        EXPECT_EQ (largestDifference (node->mixedLeft(), expected), 0);
    }
}

TEST_F (RawValues, reachTheTargetOnlyWhenTheyChange)
{
    const auto node = raw ({ { 0.25 }, { 0.75 } }, 1, { .source = "MIX1" }, RawTarget { "BUS3", "first(c)" });
    move (-1);
    node->rawTick (44100);
    EXPECT_EQ (signals->value (Signal::bus3), -0.5);

    signals->publish (Signal::bus3, 0.125);
    node->rawTick (44100);
    EXPECT_EQ (signals->value (Signal::bus3), 0.125);

    move (1);
    EXPECT_EQ (allocationsDuring ([&] { node->rawTick (44100); }), 0);
    EXPECT_EQ (signals->value (Signal::bus3), 0.5);
}

TEST_F (RawValues, areNotEvaluatedByAKindThatNeedsMore)
{
    for (const auto* kind : { "RMULTI", "RSINGLEADD(ks)" })
    {
        const auto node = raw ({ { 0.25 } }, 1, {}, RawTarget { "RAWFUN2", kind });
        node->rawTick (44100);

        rawFun.configure ({ .kind = kind }, 44100);
        rawFun.tick();
        rawFun.link (0, node);
        rawFun.tick();
        EXPECT_EQ (published(), 0) << kind;
    }
}

TEST_F (RawValues, areReadByARawFunAtThePositionOfItsControls)
{
    const auto node = raw ({ { 9, 0.1, 0.2, 0.3, 0.4 } }, 5);
    node->rawTick (44100);
    rawFun.configure ({ .a = "MIX1", .b = "ON", .kind = "RMULTI" }, 44100);
    rawFun.link (0, node);

    for (const auto& [position, value] : { std::pair { 1.5, 0.25 }, { 0.25, 0.125 } })
    {
        move (unitToBipolar (position * 1e-8));
        EXPECT_EQ (allocationsDuring ([&] { rawFun.tick(); }), 0);
        EXPECT_NEAR (published(), unitToBipolar (value), 1e-8);
    }
}

TEST_F (RawValues, ofTheSecondInputMoveARawFunToo)
{
    const auto first = raw ({ { 0.001 } }, 1),
               second = raw ({ { 0.0005 }, { 0.00025 } }, 1, { .source = "MIX1" });
    rawFun.configure ({ .kind = "RSINGLEADD(ks)" }, 1);
    rawFun.link (0, first);
    rawFun.link (1, second);

    for (const auto source : { -1, 1 })
    {
        move (source);
        first->rawTick (1);
        second->rawTick (1);
        rawFun.tick();
        EXPECT_NEAR (published(), unitToBipolar (std::exp (-1) + std::exp (-3 - source) - 0.5), 1e-12);
    }
}

TEST_F (RawValues, areHeldByARawFunUntilItIsConfiguredOrReset)
{
    for (const bool resets : { false, true })
    {
        rawFun.configure ({}, 44100);
        rawFun.link (0, raw ({ { 0.25 } }, 1));
        EXPECT_GT (pool->allocated(), 0);

        resets ? rawFun.reset() : rawFun.configure ({}, 44100);
        EXPECT_EQ (pool->allocated(), 0);
        EXPECT_EQ (rawFun.isActive(), ! resets);
    }
}

TEST (Con, carriesAValueToAnotherProgramUntilItsWriterGoes)
{
    const NodeRig here, there;
    const auto bank = CoreRef<SyncBusBank>::make (here.pool);
    std::optional<ConModulator> writer (std::in_place, here.signals, bank);
    ConModulator reader (there.signals, bank);

    const auto carried = [&] (double value)
    {
        here.move (value);
        EXPECT_EQ (allocationsDuring ([&] { writer ? writer->tick() : void(), reader.tick(); }), 0);
        return there.signals->value (Signal::bus1);
    };

    for (const auto& [entry, expected] : { std::pair { 32, 0.0 }, { -1, 0.0 }, { 3, 0.25 } })
    {
        writer->configure ({ .busIndex = entry, .a = "MIX1" });
        reader.configure ({ .busIndex = entry, .target = "BUS1" });
        there.signals->publish (Signal::bus1, 1);
        EXPECT_EQ (carried (0.25), expected) << entry;
    }

    reader.reset();
    EXPECT_EQ (bank->fetchValue (3), 0.25);

    reader.configure ({ .busIndex = 3, .target = "BUS1" });
    writer.reset();
    EXPECT_EQ (carried (0.25), 0);

    ConModulator withoutBank (here.signals, {});
    withoutBank.configure ({ .a = "ON" });
    withoutBank.tick();
    EXPECT_FALSE (withoutBank.isActive());
}
} // namespace
