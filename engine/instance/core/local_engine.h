// An instance's own processors, the rack that strings them together, and their variables.
#pragma once

#include "engine/instance/core/engine_connector.h"
#include "engine/instance/core/variable_rules.h"

namespace vorlan
{
class StateDocument;

// The factory of the engine's own processors.
SlotProcessor makeProcessor (const ProcessorArguments& arguments);

// Any thread may call anything. Each call holds one reader permit of the shared lock; only a new control map,
// new slots and a new order take the exclusive side. Whoever holds a permit never asks for more.
//
// `process` and the latency are for the audio thread and only try the permit: during a rebuild a block is
// silent, and the latency is the last one known.
class LocalEngine final : public EngineVariables
{
public:
    // It starts with one slot. The arguments' setup number and sync bus are the engine's to give.
    LocalEngine (ProcessorArguments arguments, ProcessorFactory factory);

    // One more slot, from the next SETUP section of the same configuration.
    CoreRef<EngineVariables> addProcessor();

    void setControlMap (CoreRef<ControlMapTables> tables);
    void setMeterTypeAll (std::int16_t type);
    int slotCount() const { return slots.count(); }
    const CoreRef<CorePool>& pool() const { return arguments.pool; }

    // What the routing operation "debug" has to say.
    std::optional<DebugLine> takeDebugLine() { return rack.debugMailbox().take(); }

    bool getbb (BoolId id, VariableAddress at) override;
    void setbb (BoolId id, bool value, VariableAddress at) override { set (id, value, at); }
    double getbd (DoubleId id, VariableAddress at) override { return get<double> (id, at); }
    void setbd (DoubleId id, double value, VariableAddress at) override { set (id, value, at); }
    std::int32_t getbl (LongId id, VariableAddress at) override;
    void setbl (LongId id, std::int32_t value, VariableAddress at) override { set (id, value, at); }
    std::int32_t getbi (IntId id, VariableAddress at) override { return get<std::int32_t> (id, at); }
    void setbi (IntId id, std::int32_t value, VariableAddress at) override { set (id, value, at); }
    std::int16_t getbh (ShortId id, VariableAddress at) override { return get<std::int16_t> (id, at); }
    void setbh (ShortId id, std::int16_t value, VariableAddress at) override { set (id, value, at); }
    CoreString getbs (TextId id, VariableAddress at) override { return get<CoreString> (id, at); }
    void setbs (TextId id, const CoreString& value, VariableAddress at) override { set (id, value, at); }
    void setbv (CommandId id, VariableAddress at) override;
    void getab (BoolId id, PropertyArrays& list, std::int16_t instance) override;
    CoreString getck (bool lazy, bool skipPopups) override;
    void setck (std::string_view bytes, bool delayed) override;
    void process (const AudioCall& call) override;

private:
    using Permit = CoreRwLock::ReadHold;

    template <typename Value, typename Id>
    Value get (Id id, VariableAddress address)
    {
        const Permit held (sharedLock);
        return rules.get (id, address);
    }

    template <typename Id, typename Value>
    void set (Id id, const Value& value, VariableAddress address)
    {
        const Permit held (sharedLock);
        rules.set (id, value, address);
    }

    // These take their own locks.
    void restoreState (const StateDocument& state, bool delayed, bool mayReload);
    void restoreChunks (const StateDocument& state,
                        std::vector<CoreString> (StateDocument::*pick) (int) const, bool delayed);
    void reloadSetup();
    void handOverNestedState();

    const ProcessorArguments arguments;
    const ProcessorFactory factory;

    CoreRwLock sharedLock;
    ProcessorRack rack;
    SlotSet slots { rack };
    AudioAnalysis analysis;
    ParameterRouting routing { slots };
    StoredTexts stored;
    const VariableRules rules;
    EngineConnector connector;
};

// Puts the slots into the order that a processor has asked for since the last call, if one has.
void applyPendingReorder (EngineVariables& engine);
} // namespace vorlan
