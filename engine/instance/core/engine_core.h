// The heart of an engine instance: its own processors, or the engine of a server in their place.
#pragma once

#include "engine/instance/core/local_engine.h"
#include "engine/panel/panel_core.h"

namespace vorlan
{
// Any thread may call anything; `process` and `latency` are for the audio thread.
//
// While the core is connected, all variables and the audio are the server's, and `process` waits for it.
class EngineCore final : public EngineVariables, public PanelCore
{
public:
    explicit EngineCore (ProcessorArguments arguments, ProcessorFactory factory = makeProcessor)
        : local (std::move (arguments), std::move (factory))
    {
    }

    CoreRef<EngineVariables> addProcessor() { return local.addProcessor(); }
    void setControlMap (CoreRef<ControlMapTables> tables) { local.setControlMap (std::move (tables)); }
    std::optional<DebugLine> takeDebugLine() { return local.takeDebugLine(); }

    // After a failure the core works locally. `connect` has no engine made. From `connectToServer` until
    // `allowLongWaits`, all waits for the server together have ten seconds.
    bool connect (std::string_view host, std::int32_t port);
    bool connectToServer (std::string_view host, std::int32_t port, const Registration& registration);
    void disconnect();

    // From `abandonWaits` until `allowLongWaits`, all waits for the server together have one second.
    void abandonWaits();
    void allowLongWaits();

    // `latency` is what the server last answered. `refreshLatency` asks the server, and is not for the audio
    // thread.
    std::int32_t latency();
    void refreshLatency();

    bool getbb (BoolId id, VariableAddress at = {}) override { return target().getbb (id, at); }
    void setbb (BoolId id, bool value, VariableAddress at = {}) override { target().setbb (id, value, at); }
    double getbd (DoubleId id, VariableAddress at = {}) override { return target().getbd (id, at); }
    void setbd (DoubleId id, double value, VariableAddress at = {}) override
    {
        target().setbd (id, value, at);
    }
    std::int32_t getbl (LongId id, VariableAddress at = {}) override { return target().getbl (id, at); }
    void setbl (LongId id, std::int32_t value, VariableAddress at = {}) override
    {
        target().setbl (id, value, at);
    }
    std::int32_t getbi (IntId id, VariableAddress at = {}) override { return target().getbi (id, at); }
    void setbi (IntId id, std::int32_t value, VariableAddress at = {}) override
    {
        target().setbi (id, value, at);
    }
    std::int16_t getbh (ShortId id, VariableAddress at = {}) override { return target().getbh (id, at); }
    void setbh (ShortId id, std::int16_t value, VariableAddress at = {}) override
    {
        target().setbh (id, value, at);
    }
    CoreString getbs (TextId id, VariableAddress at = {}) override { return target().getbs (id, at); }
    void setbs (TextId id, const CoreString& value, VariableAddress at = {}) override
    {
        target().setbs (id, value, at);
    }
    void setbv (CommandId id, VariableAddress at = {}) override { target().setbv (id, at); }
    void getab (BoolId id, PropertyArrays& list, std::int16_t instance = kCoreLevel) override
    {
        target().getab (id, list, instance);
    }
    void getai (IntId id, IndexedValueList<std::int32_t>& list, std::int16_t instance = kCoreLevel) override
    {
        target().getai (id, list, instance);
    }
    void getad (DoubleId id, IndexedValueList<double>& list, std::int16_t instance = kCoreLevel) override
    {
        target().getad (id, list, instance);
    }
    void getah (ShortId id, IndexedValueList<std::int16_t>& list, std::int16_t instance = kCoreLevel) override
    {
        target().getah (id, list, instance);
    }
    CoreString getck (bool lazy, bool skipPopups = false) override
    {
        return target().getck (lazy, skipPopups);
    }
    void setck (std::string_view bytes, bool delayed = false) override { target().setck (bytes, delayed); }
    void process (const AudioCall& call) override { target().process (call); }

    // For the panel.
    EngineVariables& variables() override { return *this; }
    int slotCount() const override { return local.slotCount(); }
    void applyPendingReorder() override { vorlan::applyPendingReorder (target()); }
    void setMeterTypeAll (std::int16_t type) override { local.setMeterTypeAll (type); }
    bool isRemote() const override { return remote != nullptr; }
    CoreString serverName() const override;
    CoreRef<CorePool> sharedSlotObject() const override { return local.pool(); }

private:
    // Who answers all typed calls: the server while there is one.
    EngineVariables& target();

    bool goRemote (const std::function<bool (RemoteEngine&)>& connectEngine);

    LocalEngine local;

    // Made at the first connect and kept, since a call may still be in it after the disconnect.
    CoreLock connectionLock;
    std::unique_ptr<RemoteEngine> remoteEngine;
    std::atomic<RemoteEngine*> remote { nullptr }; // that one, while the core is connected
};
} // namespace vorlan
