// The one interface to an engine's state and audio: a processor, a core and a remote engine all have it.
#pragma once

#include "engine/runtime/text/engine_string.h"
#include "engine/variables/audio_call.h"
#include "engine/variables/indexed_value_list.h"
#include "engine/variables/variable_address.h"
#include "engine/variables/variable_ids.h"

namespace vorlan
{
// A call's last letter is its family: b bool, d double, l and i two families of int32, h int16, s text, and
// v a command. Any thread may call. A processor ignores the instance, `skipPopups` and the input count.
class EngineVariables
{
public:
    virtual ~EngineVariables() = default;

    virtual bool getbb (BoolId id, VariableAddress address = {}) = 0;
    virtual void setbb (BoolId id, bool value, VariableAddress address = {}) = 0;
    virtual double getbd (DoubleId id, VariableAddress address = {}) = 0;
    virtual void setbd (DoubleId id, double value, VariableAddress address = {}) = 0;
    virtual std::int32_t getbl (LongId id, VariableAddress address = {}) = 0;
    virtual void setbl (LongId id, std::int32_t value, VariableAddress address = {}) = 0;
    virtual std::int32_t getbi (IntId id, VariableAddress address = {}) = 0;
    virtual void setbi (IntId id, std::int32_t value, VariableAddress address = {}) = 0;
    virtual std::int16_t getbh (ShortId id, VariableAddress address = {}) = 0;
    virtual void setbh (ShortId id, std::int16_t value, VariableAddress address = {}) = 0;
    virtual CoreString getbs (TextId id, VariableAddress address = {}) = 0;
    virtual void setbs (TextId id, const CoreString& value, VariableAddress address = {}) = 0;
    virtual void setbv (CommandId id, VariableAddress address = {}) = 0;

    virtual void getab (BoolId id, PropertyArrays& list, std::int16_t instance = kCoreLevel) = 0;

    // Entry i of the list gets element i of the variable, or 0 when `selection` doesn't ask for it. Of the
    // ints only the two locations can be asked for this way: any other id leaves the list as it is.
    virtual void getai (IntId id, IndexedValueList<std::int32_t>& list, std::int16_t instance = kCoreLevel)
    {
        if (id == IntId::currentLocation || id == IntId::refreshLocation)
            readElements (&EngineVariables::getbi, id, list, instance);
    }

    virtual void getad (DoubleId id, IndexedValueList<double>& list, std::int16_t instance = kCoreLevel)
    {
        readElements (&EngineVariables::getbd, id, list, instance);
    }

    virtual void getah (ShortId id, IndexedValueList<std::int16_t>& list, std::int16_t instance = kCoreLevel)
    {
        readElements (&EngineVariables::getbh, id, list, instance);
    }

    // The state chunk; empty for none. A lazy one names the program instead of holding it. Hosts and links
    // get it with its terminator, so one byte longer.
    virtual CoreString getck (bool lazy, bool skipPopups = false) = 0;

    // The bytes may end in a terminator. A delayed chunk is only noted, for the batch "DELAYEDCHUNK".
    virtual void setck (std::string_view bytes, bool delayed = false) = 0;

    virtual void process (const AudioCall& call) = 0;

private:
    template <typename Id, typename Value>
    void readElements (Value (EngineVariables::*get) (Id, VariableAddress), Id id,
                       IndexedValueList<Value>& list, std::int16_t instance)
    {
        for (std::size_t i = 0; i < list.values.size(); ++i)
            list.values[i] = list.selection[i] != 0
                                 ? (this->*get) (id, element (std::int32_t (i)).inInstance (instance))
                                 : Value {};
    }
};
} // namespace vorlan
