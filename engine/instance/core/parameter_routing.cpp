// Finds the processors behind the one flat list of parameters that host and panel see.
#include "engine/instance/core/parameter_routing.h"

#include "engine/runtime/numbers/levels.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
namespace
{
// In the meter tables the auxiliary meters follow the two of the input and the two of the output.
constexpr int kFirstOutputMeter = 2, kFirstAuxMeter = 4;

// Indexes come from remote clients too, so the sum is made in 64 bits.
std::int32_t displaced (std::int32_t index, int displacement)
{
    return std::int32_t (std::int64_t (index) + displacement);
}
} // namespace

bool ParameterRouting::isMirrored (int row, int parameter) const
{
    const int ownSlot = map->sliderRouting[0][parameter];
    if (row != 0 || map->sliderAltRouting[parameter] < 0 || ! slots.isValid (ownSlot))
        return false;

    const auto address = element (displaced (parameter, map->sliderDisplacement[parameter]));
    return ! slots.processorAt (ownSlot).getbb (BoolId::parameterActive, address);
}

int ParameterRouting::slotFor (int row, int parameter) const
{
    return isMirrored (row, parameter) ? map->sliderAltRouting[parameter]
                                       : map->sliderRouting[row][parameter];
}

VariableAddress ParameterRouting::addressIn (int slot, IndexPair pair) const
{
    const auto usual = displaced (pair.first, map->sliderDisplacement[pair.first]);
    const int alternative = map->sliderDisplacementAlt[pair.first];
    const bool isUsual =
        alternative == 0 || slots.processorAt (slot).getbb (BoolId::parameterActive, element (usual));
    return element (isUsual ? usual : displaced (pair.first, alternative), pair.second);
}

double ParameterRouting::value (DoubleId id, IndexPair pair) const
{
    const int parameter = pair.first, ownSlot = map->sliderRouting[0][parameter];
    const bool mirrored = isMirrored (0, parameter);
    const int slot = mirrored ? map->sliderAltRouting[parameter] : ownSlot;
    if (! slots.isValid (slot))
        return 0;

    const double found = slots.processorAt (slot).getbd (id, addressIn (slot, pair));
    if (mirrored)
        slots.processorAt (ownSlot).setbd (
            DoubleId::parameterMirror, found,
            element (displaced (parameter, map->sliderDisplacement[parameter])));
    return found;
}

void ParameterRouting::setValue (DoubleId id, double value, IndexPair pair) const
{
    if (map->sliderBroadcast[pair.first])
    {
        const auto address = addressIn (0, pair);
        slots.forEach ([&] (EngineVariables& processor) { processor.setbd (id, value, address); });
        return;
    }

    for (int row = 0; row < map->sliderRoutingRows; ++row)
    {
        const int slot = slotFor (row, pair.first);
        if (! slots.isValid (slot))
            continue;

        const auto address = addressIn (slot, pair);
        if (id == DoubleId::parameterBase)
            announceChange (slot, value, address);
        slots.processorAt (slot).setbd (id, value, address);
    }
    setLinkedValues (id, value, pair.first);
}

void ParameterRouting::announceChange (int slot, double value, VariableAddress address) const
{
    if (slots.processorAt (slot).getbd (DoubleId::parameter, address) == value)
        return;

    for (int index = 0; index < slots.count(); ++index)
        if (slots.slotAt (index).notifies)
            slots.processorAt (index).setbv (CommandId::restartMixRate);
}

void ParameterRouting::setLinkedValues (DoubleId id, double value, int parameter) const
{
    for (const int linked : map->sliderSlaveAlt[parameter])
    {
        if (linked < 0 || ! isMirrored (0, linked))
            continue;

        for (int row = 1; row < map->sliderRoutingRows; ++row)
            if (const int slot = map->sliderRouting[row][linked]; slots.isValid (slot))
                slots.processorAt (slot).setbd (id, value, addressIn (slot, { linked }));
    }
}

CoreString ParameterRouting::text (TextId id, IndexPair pair) const
{
    int slot = -1;
    for (int row = map->sliderRoutingRows - 1; row >= 0 && slot < 0; --row)
        slot = map->sliderRouting[row][pair.first];
    return slots.processorAt (slot).getbs (id, addressIn (slot, pair));
}

std::int16_t ParameterRouting::programGroup (IndexPair pair) const
{
    const int fixedSlot = map->sliderGroup[pair.first];
    const int slot = fixedSlot >= 0 ? fixedSlot : slotFor (0, pair.first);
    if (! slots.isValid (slot))
        return 0;
    return slots.processorAt (slot).getbh (ShortId::programGroup, addressIn (slot, pair));
}

void ParameterRouting::findChanged (PropertyArrays& list) const
{
    for (std::size_t i = 0; i < list.values.size(); ++i)
    {
        list.values[i] = false;
        const int slot = list.selection[i] != 0 ? slotFor (0, list.firstKeys[i]) : -1;
        if (! slots.isValid (slot))
            continue;

        auto& processor = slots.processorAt (slot);
        const auto address = addressIn (slot, { list.firstKeys[i] });
        list.values[i] = processor.getbd (DoubleId::parameter, address)
                         != processor.getbd (DoubleId::parameterAuxiliary, address);
    }
}

double ParameterRouting::meterLevel (IndexPair pair) const
{
    int slot = map->meterRouting[0][pair.first];
    if (slot < 0)
        slot = pair.first >= kFirstOutputMeter && pair.first < kFirstAuxMeter ? slots.count() - 1 : 0;
    return slots.isValid (slot) ? slots.processorAt (slot).getbd (DoubleId::routedMeterLevel, { pair }) : 0;
}

double ParameterRouting::highestAuxLevel (IndexPair pair) const
{
    const auto meter = displaced (pair.first, kFirstAuxMeter);
    const auto address = element (pair.first, map->meterEvf[meter]);

    double highest = kSilenceDb;
    for (int row = 0; row < map->meterRoutingRows; ++row)
        if (const int slot = map->meterRouting[row][meter]; slots.isValid (slot))
            highest = std::max (highest, slots.processorAt (slot).getbd (DoubleId::auxLevel, address));
    return highest;
}

template <typename Action>
void ParameterRouting::forSlotsOfItem (int item, Action&& action) const
{
    for (int row = 0; row < map->itemRoutingRows; ++row)
        if (const int slot = map->itemRouting[row][item]; slots.isValid (slot))
            action (slots.processorAt (slot));
}

bool ParameterRouting::itemFlag (BoolId id, IndexPair pair) const
{
    const auto address = element (displaced (pair.first, map->itemDisplacement[pair.first]), pair.second);
    return slots.processorAt (map->itemRouting[0][pair.first]).getbb (id, address);
}

std::int32_t ParameterRouting::itemLocation (IndexPair pair) const
{
    return slots.processorAt (map->itemRouting[0][pair.first]).getbi (IntId::currentLocation, { pair });
}

void ParameterRouting::addCombinationEntry (std::int32_t item, VariableAddress address) const
{
    const auto entry = displaced (item, map->itemDisplacement[item]);
    forSlotsOfItem (item, [&] (EngineVariables& processor)
                    { processor.setbi (IntId::combinationEntry, entry, address); });
}

void ParameterRouting::storeAction (TextId id, const CoreString& text, IndexPair pair) const
{
    const int item = pair.first;
    const auto sent =
        id == TextId::storeValue ? intToText (displaced (text.toInt(), map->itemDisplacement[item])) : text;
    const auto store = [&] (EngineVariables& processor) { processor.setbs (id, sent); };

    if (map->itemBroadcast[item])
        slots.forEach (store);
    else
        forSlotsOfItem (item, store);
}
} // namespace vorlan
