// CON: carries one modulation value between the programs of an engine, through an entry of the sync bus.
#pragma once

#include "engine/convolution/sync_bus/sync_bus_bank.h"
#include "engine/stages/controls/control.h"

namespace vorlan
{
struct ConSettings
{
    int busIndex = 0;       // SYNC
    CoreString a = "0";     // the source that it writes; with "0" it reads
    CoreString target = {}; // the signal that a reader publishes
};

// Only `tick` is for the audio thread. Without a bank it never becomes active.
class ConModulator
{
public:
    ConModulator (const SignalTableRef&, CoreRef<SyncBusBank>);
    ConModulator (const ConModulator&) = delete;
    ~ConModulator() { reset(); }

    // A writer reserves its entry.
    void configure (const ConSettings&);

    // A writer also resets its entry.
    void reset();

    bool isActive() const { return role != Role::unused; }

    // While the entry is busy, the old value stays.
    void tick();

private:
    enum class Role
    {
        unused,
        reader,
        writer
    };

    SignalTableRef signals;
    CoreRef<SyncBusBank> bank;
    Role role = Role::unused;
    int busIndex = 0;
    Control controlA;
    Signal output = Signal::off;
};
} // namespace vorlan
