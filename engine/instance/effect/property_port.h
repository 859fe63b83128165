// The property port: records of an effect object, read and written by number from within the same process.
#pragma once

#include "engine/runtime/containers/counted_handle.h"
#include "engine/runtime/threads/locks.h"

#include <array>
#include <span>
#include <vector>

namespace vorlan
{
// Any number may be cast in. Those of a range are its first one plus an index.
enum class PortCode : std::int32_t
{
    firstParameter = 100000, // ParameterRecord; the single codes that follow take nine of their places
    panelEvent = 100100,     // PanelEvent
    pointer = 100101,        // PointerRecord
    clientBlock = 100102,
    attachment = 100103, // a byte: attach or detach
    cellGrid = 100104,   // doubles
    wantsKeyboard = 100105,
    reserved = 100106,
    parameterSteps = 100107, // ParameterStepsRecord
    imagesChanged = 100108,
    firstMenuRecord = 100200,  // MenuRecord
    firstMenuEntries = 100300, // all its MenuTableEntry
    firstMenuChoice = 100400   // the chosen MenuTableEntry
};

constexpr PortCode operator+ (PortCode first, int index)
{
    return PortCode (int (first) + index);
}

enum class PortResult : std::int32_t
{
    done = 0,
    notHandled = 11,
    disabled = 12
};

struct PointerRecord
{
    std::int32_t x = 0, y = 0;
    std::uint8_t down = 0;
    std::array<std::uint8_t, 3> padding {};
};

struct ParameterRecord
{
    std::uint8_t notAutomated = 0; // only read
    std::uint8_t takesWheel = 0, writesConfirmed = 0;
    std::array<std::uint8_t, 5> padding {};
    double confirmed = 0; // the value that the host knows
    std::uint8_t writesValue = 0;
    std::array<std::uint8_t, 7> morePadding {};
    double value = 0;
};

struct ParameterStepsRecord
{
    std::int16_t parameter = 0, padding = 0;
    std::int32_t steps = 0;
};

static_assert (sizeof (PointerRecord) == 12 && sizeof (ParameterRecord) == 32
               && sizeof (ParameterStepsRecord) == 8);

struct PortNotice
{
    PortCode code;
    const void* payload; // what was given with the subscription

    bool operator== (const PortNotice&) const = default;
};

// Collects a client's notices until it comes for them. For any thread but the audio thread.
class PortListener
{
public:
    void post (const PortNotice& notice);
    std::vector<PortNotice> takeAll();

private:
    CoreLock lock;
    std::vector<PortNotice> pending;
};

// Data that is too long is cut, and a short one leaves the rest of the record as it is. Any flag but 0 is
// not handled. For any thread but the audio thread.
class CorePpwr
{
public:
    virtual ~CorePpwr() = default;

    virtual PortResult getProperty (PortCode code, int flag, std::span<std::byte> data) = 0;
    virtual PortResult setProperty (PortCode code, int flag, std::span<const std::byte> data) = 0;
    virtual PortResult getPropertySize (PortCode code, int flag, std::int32_t& size) = 0;

    // One client at a time. Without room for data, the get only tells the size.
    PortResult getPropertyLocked (PortCode code, int flag, std::span<std::byte> data, std::int32_t& size);
    PortResult setPropertyLocked (PortCode code, int flag, std::span<const std::byte> data);

    static constexpr float portVersion() { return 10; }
    virtual void reportParameter (int index, float value) = 0;
    virtual double currentSampleRate() const = 0;

    void subscribe (PortCode code, CoreRef<PortListener> listener, const void* payload = nullptr);

    // Tells everyone who has subscribed to that code.
    void takeQueuedItem (PortCode code);

private:
    struct Subscription
    {
        CoreRef<PortListener> listener;
        PortNotice notice;
    };

    CoreLock portLock, queueLock;
    std::vector<Subscription> subscriptions;
};
} // namespace vorlan
