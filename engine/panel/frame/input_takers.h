// Takes the host's events out of the queue, and drops those that would only build up a backlog.
#pragma once

#include "engine/panel/event_queue.h"
#include "engine/panel/frame/host_reports.h"

namespace vorlan
{
// A host's button sends an event when it goes down and another when it comes up. Of such paired events only
// every second one acts.
class InputTakers
{
public:
    InputTakers (PanelEventQueue& eventQueue, HostReports& hostReports)
        : events (eventQueue), reports (hostReports)
    {
    }

    // Of several presses the first counts. One that has keys in front of it or right behind it waits for the
    // next cycle: keys belong to the press before them.
    std::optional<PressEvent> takePress();

    // What was typed before the next press, or all when there is none.
    std::string takeKeys();

    bool takeToggle();

    // The sum of all that are queued.
    std::int32_t takeIncrements();

    // A host button goes first: it is reported, and the request waits for the next cycle.
    std::optional<ProgramRequestEvent> takeProgramRequest();

private:
    bool takeHostButton();
    void queueFollowUp (ProgramRequestEvent request, std::int32_t tag);

    PanelEventQueue& events;
    HostReports& reports;
    bool programToggle = true, bypassToggle = true; // false between the two events of a pair
};
} // namespace vorlan
