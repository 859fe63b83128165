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

// The panel calls its host under the page lock, from the cycle or from a load action. So an implementation
// must not call back into the panel (isBusy aside), nor wait for a thread that does. Only
// CoreDsif::notifyHost reports without the lock. The panel's constructor makes no call.
class PanelHost
{
public:
    virtual ~PanelHost() = default;

    // The only call that depends on the panel's notifyEnabled and bridgeAttached.
    virtual void report (EngineOpcode opcode) = 0;

    virtual PointerState pointerState() = 0;
    virtual void setWantsKeyboard (bool wanted) = 0;
    virtual void imagesChanged() = 0;

    // The host copies record and entries. When there are no entries, the menu is hidden or empty, and the
    // host keeps those that it has.
    virtual void publishMenu (int index, const MenuRecord& record,
                              std::span<const MenuTableEntry> entries) = 0;

    // A load action has made the panel busy, so it needs frequent cycles.
    virtual void loadPosted() = 0;

    // Once, in place of the report `booted`.
    virtual void bootFailed() = 0;
};
} // namespace vorlan
