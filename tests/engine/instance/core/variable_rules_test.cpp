// How a core answers for its slots, and which of them it tells.
#include "tests/engine/instance/fake_processor.h"

#include <gtest/gtest.h>

namespace test
{
namespace
{
struct ThreeSlots : testing::Test, FakeCore
{
    ThreeSlots() : FakeCore (3) {}

    template <typename Id, typename Value>
    EngineCore& answering (Id id, Value first, Value second, Value third)
    {
        fakes[0].put (id, first), fakes[1].put (id, second), fakes[2].put (id, third);
        return core;
    }
};

TEST_F (ThreeSlots, aGetGoesToTheSlotNamedOrTheFirstAndASetToThatSlotOrAll)
{
    answering (IntId::bootStep, 10, 11, 12);
    for (const auto& [instance, expected] : { std::pair (-1, 10), { -32768, 10 }, { 1, 11 }, { 7, 12 } })
        EXPECT_EQ (core.getbi (IntId::bootStep, inInstance (short (instance))), expected) << instance;

    core.setbl (LongId::programRate, 5, element (1, 2));
    core.setbl (LongId::programRate, 6, inInstance (7));
    EXPECT_EQ (fakes.take (LongId::programRate), (Lines { "0=5@1,2", "1=5@1,2", "2=5@1,2", "2=6" }));
}

TEST_F (ThreeSlots, answersAreCombinedByTheirRule)
{
    const auto combined = [&] (auto get, auto id, auto first, auto second, auto third)
    { return (answering (id, first, second, third).*get) (id, {}); };

    EXPECT_EQ (combined (&EngineCore::getbh, ShortId::requestSlot, 3, 0, 5), 5);
    EXPECT_EQ (combined (&EngineCore::getbh, ShortId::requestSlot, 3, 0, 0), 3);
    EXPECT_EQ (combined (&EngineCore::getbl, LongId::tailLength, 4, 9, 2), 9);
    EXPECT_EQ (combined (&EngineCore::getbl, LongId::tailLength, -4, -9, -2), 0);
    EXPECT_EQ (combined (&EngineCore::getbi, IntId::refreshLocation, -5, -7, -3), -1);
    EXPECT_EQ (combined (&EngineCore::getbi, IntId::processingLoad, 1, 20, 300), 321);
    EXPECT_EQ (combined (&EngineCore::getbi, IntId::saveLocation, 4, 6, 5), 6);
    EXPECT_EQ (combined (&EngineCore::getbi, IntId::saveLocation, 4, -2, 5), -2);
    EXPECT_EQ (combined (&EngineCore::getbd, DoubleId::gainOut, 1, 2, 3), 3);
    EXPECT_TRUE (combined (&EngineCore::getbb, BoolId::bootPending, false, true, false));
    EXPECT_FALSE (combined (&EngineCore::getbb, BoolId::bootPending, false, false, false));
    EXPECT_TRUE (combined (&EngineCore::getbb, BoolId::loadFinished, true, true, true));
    EXPECT_FALSE (combined (&EngineCore::getbb, BoolId::loadFinished, true, false, true));
    EXPECT_EQ (combined (&EngineCore::getbs, TextId::routingName, "NULL", "B", "C"), "B");
    EXPECT_EQ (core.getbh (ShortId::instanceCount), 3);

    answering (BoolId::noBypass, true, false, false);
    EXPECT_TRUE (combined (&EngineCore::getbb, BoolId::bypass, false, true, false));
}

TEST_F (ThreeSlots, someIdsIgnoreTheSlotNamed)
{
    const auto middle = inInstance (1);
    EXPECT_EQ (answering (TextId::categoryName, "a", "b", "c").getbs (TextId::categoryName, middle), "c");
    EXPECT_EQ (answering (TextId::presetName, "a", "b", "c").getbs (TextId::presetName, middle), "a");
    EXPECT_EQ (answering (ShortId::requestSlot, 1, 2, 3).getbh (ShortId::requestSlot, middle), 3);

    answering (DoubleId::meterLevel, 1, 2, 3);
    EXPECT_EQ (core.getbd (DoubleId::meterLevel, element (3).inInstance (1)), 1);
    EXPECT_EQ (core.getbd (DoubleId::meterLevel, element (4).inInstance (1)), 2);

    core.setMeterTypeAll (2);
    EXPECT_EQ (fakes.take (ShortId::meterType), (Lines { "0=2", "1=2", "2=2" }));

    core.setbv (CommandId::bypassAll, middle);
    EXPECT_EQ (fakes.take (BoolId::bypass).size(), 3u);
    EXPECT_EQ (fakes.take (CommandId::bypassAll), Lines { "1" });
}

TEST_F (ThreeSlots, storedTextsStandInForTheSlotsOnceTheyAreSet)
{
    answering (TextId::group, "a", "b", "c");
    EXPECT_EQ (core.getbs (TextId::group), "a");
    EXPECT_EQ (core.getbs (TextId::meta, element (4)), "");
    EXPECT_EQ (core.getbs (TextId::storedMeta, element (4)), "0");

    core.setbs (TextId::group, "Drums");
    core.setbi (IntId::saveLocation, 0);
    EXPECT_EQ (core.getbs (TextId::group), "Drums");
    EXPECT_EQ (core.getbs (TextId::meta, element (4)), "Drums");
    EXPECT_EQ (answering (IntId::saveLocation, 7, 7, 7).getbi (IntId::saveLocation), 0);

    for (const auto address : { VariableAddress(), element (-1), element (5) })
    {
        core.setbs (TextId::meta, "x", address);
        EXPECT_EQ (core.getbs (TextId::storedMeta, address), "");
    }
}

TEST_F (ThreeSlots, aChangedPopupIsAnnouncedOnce)
{
    for (const auto& [text, isNew] : { std::pair ("A", true), { "A", false }, { "B", true } })
    {
        core.setbs (TextId::popupMenu, text, element (2));
        EXPECT_EQ (core.getbb (BoolId::popupChanged), isNew) << text;
        EXPECT_FALSE (core.getbb (BoolId::popupChanged));
    }
}

TEST_F (ThreeSlots, midiGoesToTheSlotOfItsChannelOrElseToAll)
{
    core.setbi (IntId::midiEvent, 99, element (0, 1));
    core.setbi (IntId::midiEvent, 98, element (0, 9));
    EXPECT_EQ (fakes.take (IntId::midiEvent), (Lines { "1=99@0,1", "0=98@0,9", "1=98@0,9", "2=98@0,9" }));
    EXPECT_EQ (core.getbs (TextId::storedMeta, element (3)), "0");
}

TEST_F (ThreeSlots, theRackHearsItsTwoFlags)
{
    fakes[1].gain = 3;
    core.setbb (BoolId::rackDelayOnly, true, inInstance (0));
    EXPECT_EQ (Block ({ 1, 2 }).through (core), (Pair { 1, 2 }));
    core.setbb (BoolId::rackSilent, true);
    EXPECT_EQ (Block ({ 1, 2 }).through (core), (Pair { 0, 0 }));
}

TEST (Core, passesTheSampleRateOnOnlyWhenTheFirstSlotAsksForIt)
{
    for (const bool asks : { false, true })
    {
        FakeCore made (2, [&] (auto& fake) { fake.put (BoolId::dynamicRateConversion, asks); });
        made.core.setbi (IntId::hostSampleRate, 48000, inInstance (1));
        EXPECT_EQ (made.fakes.take (IntId::hostSampleRate).size(), asks ? 2u : 0u);
    }
}

TEST (Core, whenOneSlotHasEndedItsBatchTheOthersGetTheirLastStep)
{
    for (const int threshold : { 0, 1, 2 })
    {
        FakeCore made (
            3, [&] (auto& fake)
            { fake.put (ShortId::disableParallelVarsBatch, threshold).put (BoolId::runBatchStep, false); });
        const auto stepsTaken = [&]
        {
            auto lines = made.fakes.take (BoolId::runBatchStep);
            std::ranges::sort (lines);
            return lines;
        };

        EXPECT_FALSE (made.core.getbb (BoolId::runBatchStep));
        EXPECT_EQ (stepsTaken(), (Lines { "0", "1", "2" }));

        made.fakes[1].put (BoolId::runBatchStep, true);
        EXPECT_TRUE (made.core.getbb (BoolId::runBatchStep));
        EXPECT_EQ (stepsTaken(), (Lines { "0", "0", "1", "2", "2" })) << threshold;
    }
}

// Slider 3 and setup item 3 are routed; the rest of the map is as it comes.
struct Routing : ThreeSlots
{
    Routing() { core.setControlMap (map); }

    const CoreRef<ControlMapTables> map = CoreRef<ControlMapTables>::make();
};

TEST_F (Routing, aValueGoesToTheSlotOfEachRowAndComesFromTheFirst)
{
    map->sliderRoutingRows = 3;
    map->sliderRouting[0][3] = 1, map->sliderRouting[1][3] = 2, map->sliderRouting[2][3] = 9;
    map->sliderDisplacement[3] = 2;

    core.setbd (DoubleId::parameter, 0.25, element (3));
    EXPECT_EQ (fakes.take (DoubleId::parameter), (Lines { "1=0.25@5,-1", "2=0.25@5,-1" }));
    EXPECT_EQ (core.getbd (DoubleId::parameter, element (3)), 0.25);

    map->sliderRoutingRows = 2;
    fakes[2].put (TextId::parameterLabel, "Drive", element (5));
    EXPECT_EQ (core.getbs (TextId::parameterLabel, element (3)), "Drive") << "texts come from the last row";

    map->sliderBroadcast[3] = true;
    core.setbd (DoubleId::parameter, 1, element (3));
    core.setbd (DoubleId::parameterPlain, 1);
    EXPECT_EQ (fakes.take (DoubleId::parameter), (Lines { "0=1@5,-1", "1=1@5,-1", "2=1@5,-1" }));
    EXPECT_EQ (fakes.take (DoubleId::parameterPlain), (Lines { "0=1", "1=1", "2=1" }));
}

TEST_F (Routing, aParameterThatItsSlotLacksLivesInTheAlternativeAndIsMirrored)
{
    map->sliderAltRouting[3] = 2;
    map->sliderDisplacement[3] = 1, map->sliderDisplacementAlt[3] = 4;
    fakes[0].put (DoubleId::parameterBase, 0.1);
    fakes[2].put (DoubleId::parameterBase, 0.75, element (7)).put (ShortId::programGroup, 6, element (7));

    EXPECT_EQ (core.getbd (DoubleId::parameterBase, element (3)), 0.75);
    EXPECT_EQ (fakes.take (DoubleId::parameterMirror), Lines { "0=0.75@4,-1" });
    EXPECT_EQ (core.getbh (ShortId::programGroup, element (3)), 6);

    // A slider that is linked to it writes to its further rows.
    map->sliderRoutingRows = 2;
    map->sliderRouting[1][3] = 1;
    map->sliderSlaveAlt[0][1] = 3;
    core.setbd (DoubleId::parameter, 0.5, element (0));
    EXPECT_EQ (fakes.take (DoubleId::parameter), (Lines { "0=0.5@0,-1", "1=0.5@7,-1" }));

    fakes[0].put (BoolId::parameterActive, true);
    EXPECT_EQ (core.getbd (DoubleId::parameterBase, element (3)), 0.1);
    EXPECT_EQ (fakes.take (DoubleId::parameterMirror), Lines {});
}

TEST (Core, slotsWithAMixRateHearOfAValueThatReallyChanges)
{
    FakeCore made (3, [] (auto& fake)
                   { fake.put (BoolId::hasMixRate, fake.slot > 0).put (DoubleId::parameter, 0.5); });
    made.core.setbd (DoubleId::parameterBase, 0.5, element (0));
    EXPECT_EQ (made.fakes.take (CommandId::restartMixRate), Lines {});
    made.core.setbd (DoubleId::parameterBase, 0.6, element (0));
    EXPECT_EQ (made.fakes.take (CommandId::restartMixRate), (Lines { "1", "2" }));
}

TEST_F (Routing, changedParametersAreFoundAlsoBehindOneThatIsRoutedNowhere)
{
    map->sliderRouting[0][0] = -1;
    fakes[0].put (DoubleId::parameter, 0.5).put (DoubleId::parameterAuxiliary, 0.5, element (2));

    PropertyArrays list (4);
    list.selection = { 1, 1, 1, 0 }, list.firstKeys = { 0, 1, 2, 3 }, list.values = { 1, 0, 1, 1 };
    core.getab (BoolId::parameterChanged, list);
    EXPECT_EQ (list.values, (std::vector<std::uint8_t> { 0, 1, 0, 0 }));
}

TEST_F (Routing, setupItemsAreDisplacedOnceForEachSlot)
{
    map->itemRouting[0][3] = 1;
    map->itemDisplacement[3] = 2;

    core.setbs (TextId::storeKey, "NEWPROGRAM", element (3));
    core.setbi (IntId::combinationEntry, 3, element (8, 9));
    EXPECT_EQ (fakes.take (TextId::storeKey), Lines { "1=NEWPROGRAM" });
    EXPECT_EQ (fakes.take (IntId::combinationEntry), Lines { "1=5@8,9" });
    EXPECT_EQ (answering (IntId::currentLocation, 10, 11, 12).getbi (IntId::currentLocation, element (3)),
               11);

    map->itemBroadcast[3] = true;
    core.setbs (TextId::storeValue, "5", element (3));
    EXPECT_EQ (fakes.take (TextId::storeValue), (Lines { "0=7", "1=7", "2=7" }));

    fakes[1].put (BoolId::combinationHasItem, true, element (5));
    PropertyArrays list (4);
    list.selection = { 1, 1, 1, 1 };
    core.getab (BoolId::combinationHasItem, list);
    EXPECT_EQ (list.values, (std::vector<std::uint8_t> { 0, 0, 0, 1 }));
}

TEST_F (Routing, metersComeFromTheirSlotsOrFromTheEndsOfTheChain)
{
    answering (DoubleId::routedMeterLevel, -10, -11, -12);
    for (const auto& [meter, slot, expected] :
         { std::tuple (0, -1, -10), { 2, -1, -12 }, { 2, 1, -11 }, { 2, 3, 0 } })
    {
        map->meterRouting[0][meter] = short (slot);
        EXPECT_EQ (core.getbd (DoubleId::routedMeterLevel, element (meter)), expected)
            << meter << " " << slot;
    }

    answering (DoubleId::auxLevel, -30, -5, -20);
    map->meterRoutingRows = 2;
    map->meterRouting[1][5] = 2;
    EXPECT_EQ (core.getbd (DoubleId::auxLevel, element (1)), -20);
    map->meterRoutingRows = 0;
    EXPECT_EQ (core.getbd (DoubleId::auxLevel, element (1)), -192.64);
}
} // namespace
} // namespace test
