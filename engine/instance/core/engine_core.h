// The heart of an engine instance: its processors, the rack that strings them together, and their variables.
#pragma once

#include "engine/instance/core/engine_connector.h"
#include "engine/instance/core/variable_rules.h"
#include "engine/panel/panel_core.h"
#include "engine/storage/chunk_store.h"

namespace vorlan
{
class StateDocument;

// The factory of the engine's own processors.
SlotProcessor makeProcessor (const ProcessorArguments& arguments);

// Any thread may call anything. Each call holds one reader permit of the shared lock; only a rebuild of the
// slots or of their order takes the exclusive side. Whoever holds a permit never asks for more.
//
// `process` and the latency are for the audio thread and only try the permit: during a rebuild a block is
// silent, and the latency is the last one known.
class EngineCore final : public EngineVariables, public ChunkCore, public PanelCore
{
public:
    // It starts with one slot. The arguments' setup number and sync bus are the core's to give.
    explicit EngineCore (ProcessorArguments arguments, ProcessorFactory factory = makeProcessor,
                         EngineConnector::Dial dial = {});

    // One more slot, from the next SETUP section of the same configuration.
    CoreRef<EngineVariables> addProcessor();

    void setControlMap (CoreRef<ControlMapTables> tables);

    // What the routing operation "debug" has to say.
    std::optional<DebugLine> takeDebugLine() { return rack.debugMailbox().take(); }

    bool getbb (BoolId id, VariableAddress address = {}) override;
    void setbb (BoolId id, bool value, VariableAddress address = {}) override;
    double getbd (DoubleId id, VariableAddress address = {}) override;
    void setbd (DoubleId id, double value, VariableAddress address = {}) override;
    std::int32_t getbl (LongId id, VariableAddress address = {}) override;
    void setbl (LongId id, std::int32_t value, VariableAddress address = {}) override;
    std::int32_t getbi (IntId id, VariableAddress address = {}) override;
    void setbi (IntId id, std::int32_t value, VariableAddress address = {}) override;
    std::int16_t getbh (ShortId id, VariableAddress address = {}) override;
    void setbh (ShortId id, std::int16_t value, VariableAddress address = {}) override;
    CoreString getbs (TextId id, VariableAddress address = {}) override;
    void setbs (TextId id, const CoreString& value, VariableAddress address = {}) override;
    void setbv (CommandId id, VariableAddress address = {}) override;
    void getab (BoolId id, PropertyArrays& list, std::int16_t instance = kCoreLevel) override;
    CoreString getck (bool lazy, bool skipPopups = false) override;
    void setck (std::string_view bytes, bool delayed = false) override;
    void process (const AudioCall& call) override;

    // For the chunk store.
    CoreRef<CorePool> memoryPool() override { return arguments.pool; }
    CoreString textVariable (TextId id) override { return getbs (id); }
    std::int16_t shortVariable (ShortId id) override { return getbh (id); }
    void setIntVariable (IntId id, std::int32_t value) override { setbi (id, value); }
    std::string_view stateChunk (bool lazy) override;
    void applyStateChunk (std::string_view chunk) override { setck (chunk); }

    // For the panel.
    EngineVariables& variables() override { return *this; }
    int slotCount() const override { return slots.count(); }
    void applyPendingReorder() override;
    void setMeterTypeAll (std::int16_t type) override;
    bool isRemote() const override { return false; }
    CoreString serverName() const override { return ""; }
    CoreRef<CorePool> sharedSlotObject() const override { return arguments.pool; }

private:
    template <typename Id>
    auto get (Id id, VariableAddress address);

    template <typename Id, typename Value>
    void set (Id id, const Value& value, VariableAddress address);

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

    CoreLock stateBufferLock;
    CoreString stateBuffer;
};
} // namespace vorlan
