// One automatable value of a program, which its Controls can follow as a signal.
#pragma once

#include "engine/stages/controls/signal_table.h"

namespace vorlan
{
struct HostParameterSettings
{
    CoreString name = {}, label = {}, unit = {};
    double minimum = -1, maximum = 1;
    Signal signal = Signal::off;
    double initialValue = 0;
    bool linked = true;  // it reports the direction of its changes
    bool frozen = false; // with Freeze::respect it is fixed at `frozenValue`
    double frozenValue = 0;

    // "MIXn", from 1 to 128. Only the first ten have a signal, and 9 and 10 are frozen.
    static HostParameterSettings mix (int number);

    // What a program may have in place of MIX9 and MIX10.
    static HostParameterSettings gainIn();
    static HostParameterSettings gainOut();
};

// It has two slots for its value. The first is the one that is published; the panel switches to the second to
// borrow the host's controller for a field of its own.
//
// Any thread may call anything, the audio thread too: nothing waits or allocates. Of two racing writes, value
// and signal end with the same one.
class HostParameter
{
public:
    enum class Slot
    {
        first,
        current
    };

    enum class Freeze
    {
        ignore,
        respect
    };

    // The last normalised write, compared with the last plain or mirrored one. The numbers are those that the
    // panel gets.
    enum class Direction : std::int16_t
    {
        none = 0,
        up = 1,
        down = 2,
        same = 3
    };

    static constexpr std::int16_t kNoTag = -1;

    // Inactive. Nothing is published before the first write.
    HostParameter (SignalTableRef signals, HostParameterSettings settings);

    const HostParameterSettings& settings() const { return fixed; }

    // Also says whether the slot takes normalised writes from now on. What is not finite counts as 0.
    void setPlain (double value, bool active, Slot slot = Slot::first, Freeze freeze = Freeze::ignore);
    double plain (Slot slot = Slot::first) const { return slots[indexOf (slot)].value; }

    // 0 to 1, but not clamped. An inactive slot drops it, and any slot a value that is not finite.
    void setNormalized (double normalizedValue, Slot slot = Slot::first);
    double normalized (Slot slot = Slot::first, Freeze freeze = Freeze::ignore) const;

    // The wheel: the current slot moves count² steps, up to 0 or 1; down for a count below 1.
    void nudge (std::int32_t count);
    void setStep (double normalizedStep) { step = normalizedStep; }

    // Shows another processor's value in the first slot, active or not, and publishes nothing.
    void mirror (double normalizedValue);

    void activate() { slots[0].active = true; }
    bool isActive() const { return slots[0].active; }

    // The second slot starts anew each time: inactive, at the minimum.
    void useSecondSlot (bool second);
    bool usesSecondSlot() const { return currentSlot != 0; }

    // Keeps the current slot's normalised value, for after a load.
    void cacheNormalized (Freeze freeze = Freeze::ignore);
    double cachedNormalized() const { return cached; }

    // Of the current slot; none unless the parameter is linked and that slot active.
    Direction reportDirection() const;

    // The index of the PRM that it is bound to.
    std::int16_t tag() const { return boundPrm; }
    void setTag (std::int16_t prmIndex) { boundPrm = prmIndex; }

    // Kept for whoever drives the engine.
    double auxValue() const { return aux; }
    void setAuxValue (double value) { aux = value; }

private:
    struct ValueSlot
    {
        std::atomic<double> value { 0 }, reference { 0 };
        std::atomic<Direction> direction { Direction::none };
        std::atomic<bool> active { false };

        void restart (double plainValue, bool takesWrites);
    };

    int indexOf (Slot slot) const { return slot == Slot::first ? 0 : currentSlot.load(); }
    bool isFrozenFor (Freeze freeze) const { return freeze == Freeze::respect && fixed.frozen; }
    void publishFirstSlot();

    const SignalTableRef signals;
    const HostParameterSettings fixed;
    std::array<ValueSlot, 2> slots;
    std::atomic<int> currentSlot { 0 };
    std::atomic<std::int16_t> boundPrm { kNoTag };
    std::atomic<double> step { 1.0 / 128 }, cached { 0 }, aux { -2 };
};
} // namespace vorlan
