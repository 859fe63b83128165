// Decides whether the host hears the panel's opcodes.
#pragma once

#include "engine/panel/panel_host.h"

#include <atomic>

namespace vorlan
{
// Any thread may call it.
class HostReports
{
public:
    HostReports (PanelHost& panelHost, bool alwaysNotify) : notifyEnabled (alwaysNotify), host (panelHost) {}

    bool notifyHost (EngineOpcode opcode)
    {
        const auto isHeard = notifyEnabled || bridgeAttached;
        if (isHeard)
            host.report (opcode);
        return isHeard;
    }

    const bool notifyEnabled;
    std::atomic<bool> bridgeAttached { false };

private:
    PanelHost& host;
};
} // namespace vorlan
