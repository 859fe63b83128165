// What a skin says about the engine's controls: their routing, their sequences and the host's view of them.
#pragma once

#include "engine/panel/skin/spare_table.h"
#include "engine/runtime/text/engine_string.h"

#include <cstdint>
#include <vector>

namespace vorlan
{
inline constexpr int kSkinSliders = 128, kSkinSetupItems = 320, kSkinMeters = 24, kSkinInterfaces = 128;

template <int length>
using ControlMapRow = SpareTable<std::int16_t, length>;

// [row][element] is a processor slot that the element is routed to, or -1. Unless the skin says otherwise,
// every element goes to slot 0 and nowhere else.
template <int rows, int elements>
struct RoutingMatrix : SpareTable<ControlMapRow<elements>, rows>
{
    RoutingMatrix() : SpareTable<ControlMapRow<elements>, rows> (ControlMapRow<elements> (-1))
    {
        (*this)[0] = ControlMapRow<elements> (0);
    }
};

// Numbers count from 0; -1 is none. Read-only once the skin is built.
struct ControlMapTables
{
    ControlMapRow<kSkinSliders> sliderAltRouting { -1 };
    ControlMapRow<kSkinSliders> sliderDisplacement, sliderDisplacementAlt, sliderInputDisplacement;
    ControlMapRow<kSkinSliders> sliderGroup { -1 };
    SpareTable<bool, kSkinSliders> sliderBroadcast;
    SpareTable<ControlMapRow<3>, kSkinSliders> sliderSlaveAlt { ControlMapRow<3> (-1) };
    RoutingMatrix<10, kSkinSliders> sliderRouting;

    ControlMapRow<kSkinSetupItems> itemDisplacement;
    SpareTable<bool, kSkinSetupItems> itemBroadcast;
    RoutingMatrix<15, kSkinSetupItems> itemRouting;

    ControlMapRow<kSkinMeters> meterEvf { -1 };
    RoutingMatrix<10, kSkinMeters> meterRouting;

    // How many rows of each matrix are in use.
    std::int32_t sliderRoutingRows = 1, itemRoutingRows = 1, meterRoutingRows = 1;
};

// How a setup item chooses its program. Both sequences include the item's routing displacement.
struct ControlSlot
{
    std::int16_t sequence = -1, sequenceNot = -1;
    std::int16_t preOffset = 0, postOffset = 0;
    std::int16_t shift = -1, logic = -1; // a shift of 0 or more: the item is that bit of the program number
    std::int16_t seqMapOffset = 0, seqMapGroup = -1;
};

struct ControlSlotMap
{
    bool anyGroup = false;      // some slot has a seqMapGroup
    std::int32_t itemCount = 0; // the number of the last item read
    SpareTable<ControlSlot, kSkinSetupItems> slots;
};

struct SkinMapEntry
{
    CoreString name = ""; // what the entries are sorted by
    bool hasName = false;
    CoreString interfaceName = "";
    std::int32_t index = 0;
    double defaultValue = -2;
};

// The order and the names in which the host sees the engine's parameters.
struct SkinMapTables
{
    SkinMapTables()
    {
        for (int i = 0; i < kSkinInterfaces; ++i)
            bySortedPosition[i].index = byIndex[i].index = i;
    }

    bool present = false;
    std::vector<SkinMapEntry> order;
    SpareTable<SkinMapEntry, kSkinInterfaces> bySortedPosition; // whose index is the interface's own
    SpareTable<SkinMapEntry, kSkinInterfaces> byIndex;          // holds only an index: the sorted position
};
} // namespace vorlan
