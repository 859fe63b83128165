// CON: carries one modulation value between the programs of an engine.
#include "engine/stages/vectors/con_modulator.h"

#include <utility>

namespace vorlan
{
ConModulator::ConModulator (const SignalTableRef& signalTable, CoreRef<SyncBusBank> syncBank)
    : signals (signalTable), bank (std::move (syncBank)), controlA (signalTable)
{
}

void ConModulator::configure (const ConSettings& settings)
{
    role = Role::unused;
    if (! bank.isSet())
        return;

    busIndex = settings.busIndex;
    if (settings.a == "0")
    {
        output = findSignal (settings.target);
        role = Role::reader;
        return;
    }

    controlA.assign (settings.a);
    bank->reserve (busIndex, 1);
    role = Role::writer;
}

void ConModulator::reset()
{
    if (std::exchange (role, Role::unused) == Role::writer)
        bank->resetEntry (busIndex);
}

void ConModulator::tick()
{
    if (role == Role::writer)
        bank->storeValue (busIndex, controlA.value());
    else if (role == Role::reader)
        if (const auto value = bank->fetchValue (busIndex))
            signals->publish (output, *value);
}
} // namespace vorlan
