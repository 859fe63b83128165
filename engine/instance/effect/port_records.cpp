// The records that lie between the panel and the port's clients, and the panel's way out to the bridge.
#include "engine/instance/effect/port_records.h"

#include "engine/instance/bridge/start_record.h"
#include "engine/instance/core/engine_core.h"

namespace vorlan
{
PortRecords::PortRecords (CorePpwr& ownPort, const EngineStartRecord* record, SharedEvent& wake)
    : port (ownPort), startRecord (record), wakeController (wake)
{
}

void PortRecords::report (EngineOpcode opcode)
{
    // The listeners to these two reports ask for the latency next.
    if (core != nullptr && (opcode == EngineOpcode::booted || opcode == EngineOpcode::batchExecuted))
        core->refreshLatency();

    if (startRecord != nullptr)
        startRecord->report (opcode);
}

void PortRecords::bootFailed()
{
    if (startRecord != nullptr)
        startRecord->reportFailure();
}

PointerState PortRecords::pointerState()
{
    const auto pointer = access ([] (const Content& all) { return all.pointer; });
    return { pointer.x, pointer.y, pointer.down != 0 };
}

void PortRecords::setWantsKeyboard (bool wanted)
{
    access ([&] (Content& all) { all.wantsKeyboard = wanted; });
    port.takeQueuedItem (PortCode::wantsKeyboard);
}

void PortRecords::publishMenu (int index, const MenuRecord& record, std::span<const MenuTableEntry> entries)
{
    access (
        [&] (Content& all)
        {
            auto& menu = all.menus.at (index);
            menu.record = record;
            if (! entries.empty())
                menu.entries.assign (entries.begin(), entries.end());
        });
    port.takeQueuedItem (PortCode::firstMenuRecord + index);
}
} // namespace vorlan
