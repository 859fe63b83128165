// Finds the processors behind the one flat list of parameters that host and panel see.
#pragma once

#include "engine/instance/core/slot_set.h"
#include "engine/panel/skin/control_maps.h"

namespace vorlan
{
// The skin routes each slider (a parameter), setup item and meter to one slot in each row of its matrix, and
// adds a displacement to a slider's or an item's index there. A slider may name an alternative slot, which
// holds its value while the slot of row 0 has no such parameter. The slot of row 0 then gets a copy whenever
// the value is read.
//
// The caller holds a permit, and for `setTables` the exclusive lock. A pair's first index is the global one.
class ParameterRouting
{
public:
    explicit ParameterRouting (const SlotSet& slotSet) : slots (slotSet) {}

    void setTables (CoreRef<ControlMapTables> tables) { map = std::move (tables); }

    // Sliders.
    double value (DoubleId id, IndexPair pair) const;
    void setValue (DoubleId id, double value, IndexPair pair) const;
    CoreString text (TextId id, IndexPair pair) const;
    std::int16_t programGroup (IndexPair pair) const;
    void findChanged (PropertyArrays& list) const;

    // Meters, in dB.
    double meterLevel (IndexPair pair) const;
    double highestAuxLevel (IndexPair pair) const;

    // Setup items.
    bool itemFlag (BoolId id, IndexPair pair) const;
    std::int32_t itemLocation (IndexPair pair) const;
    void addCombinationEntry (std::int32_t item, VariableAddress address) const;
    void storeAction (TextId id, const CoreString& text, IndexPair pair) const;

private:
    bool isMirrored (int row, int parameter) const;
    int slotFor (int row, int parameter) const;
    VariableAddress addressIn (int slot, IndexPair pair) const;
    void announceChange (int slot, double value, VariableAddress address) const;
    void setLinkedValues (DoubleId id, double value, int parameter) const;

    template <typename Action>
    void forSlotsOfItem (int item, Action&& action) const;

    const SlotSet& slots;
    CoreRef<ControlMapTables> map = CoreRef<ControlMapTables>::make();
};
} // namespace vorlan
