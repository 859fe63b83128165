// Takes the host's events out of the queue.
#include "engine/panel/frame/input_takers.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace vorlan
{
namespace
{
bool completesPair (bool& toggle)
{
    toggle = ! toggle;
    return toggle;
}
} // namespace

std::optional<PressEvent> InputTakers::takePress()
{
    const auto event = events.take (PressEvent::kKind);
    if (! event)
        return {};

    events.keepLastBefore (KeyEvent::kKind, PressEvent::kKind);
    return event->as<PressEvent>();
}

std::string InputTakers::takeKeys()
{
    std::string keys;
    while (const auto event = events.takeBefore (PressEvent::kKind, KeyEvent::kKind))
        keys += event->as<KeyEvent>().character;
    return keys;
}

bool InputTakers::takeToggle()
{
    const auto event = events.take (ToggleEvent::kKind);
    if (! event || (event->as<ToggleEvent>().paired != 0 && ! completesPair (bypassToggle)))
        return false;

    events.removeAll (ToggleEvent::kKind);
    return true;
}

std::int32_t InputTakers::takeIncrements()
{
    std::int64_t sum = 0;
    while (const auto event = events.take (IncrementEvent::kKind))
        sum += event->as<IncrementEvent>().step;

    using Limits = std::numeric_limits<std::int32_t>;
    return std::int32_t (std::clamp<std::int64_t> (sum, Limits::min(), Limits::max()));
}

bool InputTakers::takeHostButton()
{
    const auto event = events.take (HostButtonEvent::kKind);
    if (! event)
        return false;

    if (completesPair (programToggle))
    {
        const auto button = event->as<HostButtonEvent>().button;
        if (button == HostButtonEvent::kSimple)
            reports.notifyHost (EngineOpcode::buttonSimple);
        else if (button == HostButtonEvent::kEdit)
            reports.notifyHost (EngineOpcode::buttonEdit);

        events.removeAll (HostButtonEvent::kKind);
    }
    return true;
}

std::optional<ProgramRequestEvent> InputTakers::takeProgramRequest()
{
    constexpr auto kind = ProgramRequestEvent::kKind;

    auto event = takeHostButton() ? std::nullopt : events.take (kind);
    if (! event)
        return {};

    auto request = event->as<ProgramRequestEvent>();
    if (request.paired == 0)
        programToggle = true;
    else if (! completesPair (programToggle))
        return {};

    if (request.collapse != 0)
    {
        event = events.take (kind, true, event->tag).value_or (*event);
        request = event->as<ProgramRequestEvent>();
    }

    if (request.followUp >= 0)
    {
        request.userPreset = request.userPresetAction = 0;
        queueFollowUp (request, event->tag);
    }
    else if (request.paired != 0)
        events.removeAll (kind);

    return request;
}

void InputTakers::queueFollowUp (ProgramRequestEvent request, std::int32_t tag)
{
    request.program = std::exchange (request.followUp, -1);
    request.paired = 0;
    events.push (PanelEvent::of (request, tag));
}
} // namespace vorlan
