// The queue of the events that the host's editor sends to the panel.
#include "engine/panel/event_queue.h"

#include <algorithm>
#include <utility>

namespace vorlan
{
void PanelEventQueue::push (const PanelEvent& event)
{
    const CoreLock::Hold hold (lock);
    events.push_back (event);
}

std::optional<PanelEvent> PanelEventQueue::take (PanelEventKind kind, bool all, std::int32_t tag)
{
    const auto matches = [=] (const PanelEvent& event)
    { return event.kind == kind && (tag < 0 || event.tag == tag); };

    const CoreLock::Hold hold (lock);
    const auto oldest = std::ranges::find_if (events, matches);
    if (oldest == events.end())
        return {};

    const auto taken = all ? *std::find_if (events.rbegin(), events.rend(), matches) : *oldest;
    if (all)
        std::erase_if (events, matches);
    else
        events.erase (oldest);
    return taken;
}

std::optional<PanelEvent> PanelEventQueue::takeBefore (PanelEventKind end, PanelEventKind kind)
{
    const CoreLock::Hold hold (lock);
    const auto first = std::ranges::find_if (events, [=] (const PanelEvent& event)
                                             { return event.kind == kind || event.kind == end; });
    if (first == events.end() || first->kind == end)
        return {};

    const auto taken = *first;
    events.erase (first);
    return taken;
}

void PanelEventQueue::keepLastBefore (PanelEventKind end, PanelEventKind kind)
{
    const CoreLock::Hold hold (lock);
    auto event = std::ranges::find (events, end, &PanelEvent::kind);
    bool keepsNext = event != events.end();
    while (event != events.begin())
        if ((--event)->kind == kind && ! std::exchange (keepsNext, false))
            event = events.erase (event);
}
} // namespace vorlan
