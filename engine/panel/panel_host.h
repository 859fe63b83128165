// The effect object, as the panel sees it.
#pragma once

#include "engine/panel/engine_opcode.h"
#include "engine/panel/widgets/menu_records.h"

#include <span>

namespace vorlan
{
// In the host's own units; y grows downwards.
struct PointerState
{
    std::int32_t x = 0, y = 0;
    bool down = false;
};

// Every call may come under the panel's page lock, from the cycle or from a load action. So none may call
// back into the panel (isBusy aside), nor wait for a thread that does. None comes from the panel's
// constructor.
class PanelHost
{
public:
    virtual ~PanelHost() = default;

    // The only call that depends on the panel's notifyEnabled and bridgeAttached.
    virtual void report (EngineOpcode opcode) = 0;

    virtual PointerState pointerState() = 0;
    virtual void setWantsKeyboard (bool wanted) = 0;
    virtual void imagesChanged() = 0;

    // The host copies both. Without entries the menu is hidden or has no content, and its table stays.
    virtual void publishMenu (int index, const MenuRecord& record,
                              std::span<const MenuTableEntry> entries) = 0;

    // A load action has made the panel busy: it wants cycles.
    virtual void loadPosted() = 0;

    // Once, in place of the report `booted`.
    virtual void bootFailed() = 0;
};
} // namespace vorlan
