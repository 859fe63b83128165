// Actions that wait for a report of the engine.
#include "engine/instance/bridge/pending_callbacks.h"

#include <algorithm>
#include <iterator>

namespace vorlan
{
void PendingCallbackList::add (EngineOpcode opcode, std::function<void()> action)
{
    const std::scoped_lock held (lock);
    entries.push_back ({ opcode, std::move (action) });
}

void PendingCallbackList::run (EngineOpcode opcode)
{
    std::vector<PendingCallback> due;
    {
        const std::scoped_lock held (lock);
        const auto firstDue = std::stable_partition (
            entries.begin(), entries.end(), [&] (const auto& entry) { return entry.opcode != opcode; });
        due.assign (std::make_move_iterator (firstDue), std::make_move_iterator (entries.end()));
        entries.erase (firstDue, entries.end());
    }

    std::for_each (due.rbegin(), due.rend(), [] (const auto& entry) { entry.action(); });
}
} // namespace vorlan
