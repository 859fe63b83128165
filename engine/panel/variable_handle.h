// The panel's way to the engine's variables: the core, and the processor slot that the panel is looking at.
#pragma once

#include "engine/panel/panel_core.h"
#include "engine/variables/engine_variables.h"

#include <atomic>

namespace vorlan
{
// The calls are those of EngineVariables, but go to the handle's instance whatever their address says. Any
// thread may call it. A few ids are the handle's own business:
//
//     instanceSelectable          on shows slot 0, off the core level; the engine hears nothing
//     shownInstance               the slot shown; a set needs instanceSelectable, and is kept in range
//     showLastSlot, reloadSetup   are sent, and then the last slot is shown
//     runBatchStep                is followed by what a loaded setup asks for
class CoreHandle
{
public:
    explicit CoreHandle (PanelCore& engineCore) : core (engineCore) {}

    bool getbb (BoolId id, VariableAddress address = {});
    void setbb (BoolId id, bool value, VariableAddress address = {});
    double getbd (DoubleId id, VariableAddress address = {});
    void setbd (DoubleId id, double value, VariableAddress address = {});
    std::int32_t getbl (LongId id, VariableAddress address = {});
    void setbl (LongId id, std::int32_t value, VariableAddress address = {});
    std::int32_t getbi (IntId id, VariableAddress address = {});
    void setbi (IntId id, std::int32_t value, VariableAddress address = {});
    std::int16_t getbh (ShortId id, VariableAddress address = {});
    void setbh (ShortId id, std::int16_t value, VariableAddress address = {});
    CoreString getbs (TextId id, VariableAddress address = {});
    void setbs (TextId id, const CoreString& value, VariableAddress address = {});
    void setbv (CommandId id, VariableAddress address = {});

    std::int16_t instance() const { return shownInstance; }

    // For the calls that go past the handle: to the core level, or to a slot of their own choice.
    EngineVariables& coreVariables() { return core.variables(); }

    bool isRemote() const { return core.isRemote(); }
    CoreString serverName() const; // "0" for a local core
    void setMeterTypeAll (std::int16_t type) { core.setMeterTypeAll (type); }

private:
    VariableAddress here (VariableAddress address) const { return address.inInstance (shownInstance); }
    std::int16_t lastSlot() const { return std::int16_t (core.slotCount() - 1); }
    void followUpBatchStep();

    PanelCore& core;
    std::atomic<std::int16_t> shownInstance { kCoreLevel };
    std::atomic<bool> instanceSelectable { false };
};
} // namespace vorlan
