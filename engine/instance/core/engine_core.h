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
//
// While it is connected, all variables and the audio are the server's: then `process` waits for the server,
// and of the ways to ask for the latency only `latency` is for the audio thread.
class EngineCore final : public EngineVariables, public ChunkCore, public PanelCore
{
public:
    // It starts with one slot. The arguments' setup number and sync bus are the core's to give.
    explicit EngineCore (ProcessorArguments arguments, ProcessorFactory factory = makeProcessor);

    // One more slot, from the next SETUP section of the same configuration.
    CoreRef<EngineVariables> addProcessor();

    void setControlMap (CoreRef<ControlMapTables> tables);

    // What the routing operation "debug" has to say.
    std::optional<DebugLine> takeDebugLine() { return rack.debugMailbox().take(); }

    // When these two fail the core works locally. The first has no engine made. From the second on, all waits
    // for the server together have ten seconds, until `allowLongWaits`.
    bool connect (std::string_view host, std::int32_t port);
    bool connectToServer (std::string_view host, std::int32_t port, const Registration& registration);
    void disconnect();

    // Between the two, all waits for the server together have one second.
    void abandonWaits();
    void allowLongWaits();

    // A server's latency is what it last answered. The second asks it again, and is not for the audio thread.
    std::int32_t latency();
    void refreshLatency();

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
    void getai (IntId id, IndexedValueList<std::int32_t>& list, std::int16_t instance = kCoreLevel) override;
    void getad (DoubleId id, IndexedValueList<double>& list, std::int16_t instance = kCoreLevel) override;
    void getah (ShortId id, IndexedValueList<std::int16_t>& list,
                std::int16_t instance = kCoreLevel) override;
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
    bool isRemote() const override { return remote != nullptr; }
    CoreString serverName() const override;
    CoreRef<CorePool> sharedSlotObject() const override { return arguments.pool; }

private:
    template <typename Id>
    auto get (Id id, VariableAddress address);

    template <typename Id, typename Value>
    void set (Id id, const Value& value, VariableAddress address);

    std::int32_t localLatency (VariableAddress address);
    bool goRemote (const std::function<bool (RemoteEngine&)>& connectEngine);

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

    // Made at the first connect and kept, since a call may still be in it after the disconnect.
    CoreLock connectionLock;
    std::unique_ptr<RemoteEngine> remoteEngine;
    std::atomic<RemoteEngine*> remote { nullptr }; // that one, while the core is connected
};
} // namespace vorlan
