// All that an effect object has only while it is open, in the order in which it is built.
#pragma once

#include "engine/instance/effect/chunk_store.h"
#include "engine/instance/effect/controller.h"
#include "engine/instance/effect/port_records.h"
#include "engine/instance/recorder/capture_recorder.h"

namespace vorlan
{
struct OpenInstance
{
    // Throws when a part cannot be built. The controller is not started.
    OpenInstance (AudioEffectX& effect, CorePpwr& port, const ContextArguments& arguments,
                  ControllerMode mode);
    ~OpenInstance();

    EngineCore& core() const { return *context.core(); }
    CoreDsif& panel() const { return context.panel(); }

    // Ends the waits for the panel at once, and those for a server within a second.
    void abandonWaits() const;

    SharedEvent wakeController;
    PortRecords records;
    EngineContext context;
    EffectParameters parameters;
    ChunkStore chunkStore;
    std::unique_ptr<CaptureRecorder> recorder; // only with a capture folder
    CoreCtrl controller;
};
} // namespace vorlan
