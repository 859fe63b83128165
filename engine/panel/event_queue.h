// The events that the host's editor sends to the panel, and their queue.
#pragma once

#include "engine/runtime/threads/locks.h"

#include <array>
#include <cstdint>
#include <cstring>
#include <optional>
#include <vector>

namespace vorlan
{
enum class PanelEventKind : std::int16_t
{
    press,
    key,
    toggle,
    increment,
    programRequest,
    hostButton
};

// The payloads, in the host's byte layout. Any bytes may arrive, and a bool may only hold 0 or 1, so flags
// are integers.
struct PressEvent
{
    static constexpr auto kKind = PanelEventKind::press;
    alignas (4) std::int16_t column = 0;
    alignas (4) std::int16_t row = 0;
    std::int32_t x = 0, y = 0; // the pointer
};

struct KeyEvent
{
    static constexpr auto kKind = PanelEventKind::key;
    char character = 0;
};

// Switches the bypass.
struct ToggleEvent
{
    static constexpr auto kKind = PanelEventKind::toggle;
    std::uint8_t paired = 0; // sent when a button goes down and again when it comes up: every second one acts
};

struct IncrementEvent
{
    static constexpr auto kKind = PanelEventKind::increment;
    std::int32_t step = 0;
};

struct ProgramRequestEvent
{
    static constexpr auto kKind = PanelEventKind::programRequest;
    static constexpr std::int32_t kNextProgram = -1;

    std::int32_t program = 0;
    std::int32_t followUp = -1; // requested after this one, unless negative
    std::int32_t index = 0;     // the setup item that kNextProgram is meant for
    std::int16_t userPreset = 0, userPresetAction = 0;
    std::uint8_t memory = 0;
    std::uint8_t paired = 0;
    std::uint8_t gain = 0;
    std::uint8_t collapse = 0; // of the queued requests with this tag only the last counts
};

// Always paired: sent when the host's button goes down, and again when it comes up.
struct HostButtonEvent
{
    static constexpr auto kKind = PanelEventKind::hostButton;
    static constexpr std::int32_t kSimple = 0, kEdit = 1;

    std::int32_t button = kSimple;
};

struct PanelEvent
{
    static constexpr std::int32_t kAnyTag = -1;

    PanelEventKind kind = PanelEventKind::press;
    std::int16_t padding = 0;
    std::int32_t tag = kAnyTag;
    std::array<std::uint8_t, 20> payload {};

    template <typename Payload>
    static PanelEvent of (const Payload& content, std::int32_t tag = kAnyTag)
    {
        static_assert (sizeof (Payload) <= sizeof (payload));
        PanelEvent event { .kind = Payload::kKind, .tag = tag };
        std::memcpy (event.payload.data(), &content, sizeof content);
        return event;
    }

    template <typename Payload>
    Payload as() const
    {
        Payload content;
        std::memcpy (static_cast<void*> (&content), payload.data(), sizeof content);
        return content;
    }
};

static_assert (sizeof (PanelEvent) == 28 && sizeof (PressEvent) == 16 && sizeof (ProgramRequestEvent) == 20);

// Any thread but the audio thread may call it. Events that nobody takes stay.
class PanelEventQueue
{
public:
    void push (const PanelEvent& event);

    // Removes the oldest event of that kind and tag. With `all` it removes every one, and gives the newest.
    std::optional<PanelEvent> take (PanelEventKind kind, bool all = false,
                                    std::int32_t tag = PanelEvent::kAnyTag);

    // Removes the oldest event of that kind, unless one of the kind `end` is in front of it.
    std::optional<PanelEvent> takeBefore (PanelEventKind end, PanelEventKind kind);

    // Of the events of that kind in front of the first one of the kind `end`, removes all but the last.
    // Without such an end it removes all.
    void keepLastBefore (PanelEventKind end, PanelEventKind kind);

    void removeAll (PanelEventKind kind) { take (kind, true); }

private:
    CoreLock lock;
    std::vector<PanelEvent> events;
};
} // namespace vorlan
