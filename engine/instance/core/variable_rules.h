// How a core answers each variable from its slots: the tables of all typed calls.
#pragma once

#include "engine/instance/analysis/audio_analysis.h"
#include "engine/instance/core/parameter_routing.h"
#include "engine/instance/core/stored_texts.h"

namespace vorlan
{
// A call that names a slot goes to that slot. At core level a get goes to slot 0 and a set to every slot.
// The tables list the ids for which something else holds.
//
// The caller holds a permit.
struct VariableRules
{
    bool get (BoolId id, VariableAddress address) const;
    double get (DoubleId id, VariableAddress address) const;
    std::int32_t get (LongId id, VariableAddress address) const;
    std::int32_t get (IntId id, VariableAddress address) const;
    std::int16_t get (ShortId id, VariableAddress address) const;
    CoreString get (TextId id, VariableAddress address) const;
    void get (BoolId id, PropertyArrays& list, std::int16_t instance) const;

    void set (BoolId id, bool value, VariableAddress address) const;
    void set (DoubleId id, double value, VariableAddress address) const;
    void set (LongId id, std::int32_t value, VariableAddress address) const;
    void set (IntId id, std::int32_t value, VariableAddress address) const;
    void set (ShortId id, std::int16_t value, VariableAddress address) const;
    void set (TextId id, const CoreString& value, VariableAddress address) const;
    void run (CommandId id, VariableAddress address) const;

    SlotSet& slots;
    ProcessorRack& rack;
    const ParameterRouting& routing;
    StoredTexts& stored;
    AudioAnalysis& analysis;
    bool forwardsSampleRate = false;
};
} // namespace vorlan
