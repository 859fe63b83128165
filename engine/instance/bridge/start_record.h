// What the plug-in's bridge and the engine share: where to start from, how to report, and the effect object.
#pragma once

#include "engine/instance/bridge/engine_effect.h"
#include "engine/runtime/containers/counted_handle.h"
#include "engine/runtime/text/engine_string.h"

namespace vorlan
{
class CoreCtrl;
class EngineCore;
class ServerListenerPair;

// Commands come from one thread at a time. The engine's threads read the callbacks and their context, so
// those must not change while there is an effect object.
class EngineStartRecord
{
public:
    using Callback = bool (*) (void* context, std::int16_t opcode);
    using FailureCallback = void (*) (void* context);

    static constexpr int kCreateEffect = 511, kDestroyEffect = 512;

    explicit EngineStartRecord (EngineFactory engineFactory) : factory (std::move (engineFactory)) {}

    // The two commands above answer false when there is nothing to do. Any other code reads the engine's
    // boolean variable of that number.
    bool command (int code);

    EngineEffect* effect() const { return slave.get(); }

    // For the engine: each calls its callback, unless that or the context is null.
    void report (EngineOpcode opcode) const;
    void reportFailure() const; // the open or the boot has failed

    // "0" and 0 stand for "not set".
    CoreString engineFolder { "0" }, configurationName { "0" }, skinFileName { "0" };
    int sampleRate = 0, blockSize = 0;

    void* context = nullptr;
    Callback callback = nullptr;
    FailureCallback failureCallback = nullptr;

    // Written by the first effect object that opens on this record. Later ones share its core, which so
    // outlives them all. The controller is null again once that effect object has closed.
    CoreRef<EngineCore> engineCore;
    CoreCtrl* controller = nullptr;

    // Empty unless an effect object was told to start a server, which then ends with this record.
    CoreRef<ServerListenerPair> serverListeners;

private:
    bool createEffect();
    bool destroyEffect();

    EngineFactory factory;
    std::unique_ptr<EngineEffect> slave; // last: its threads read the other fields until it is gone
};
} // namespace vorlan
