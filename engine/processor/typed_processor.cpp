// A processor as its callers see it.
#include "engine/processor/typed_processor.h"

#include "engine/processor/processor.h"
#include "engine/processor/properties/property_tables.h"
#include "engine/runtime/log/engine_log.h"

#include <cmath>

namespace vorlan
{
namespace
{
using properties::Lock;

template <typename Action>
auto withLock (Lock lock, AudioGate& gate, Action action)
{
    if (lock == Lock::program)
    {
        const AudioGate::ProgramHold hold (gate);
        return action();
    }
    if (lock == Lock::pause)
    {
        const AudioGate::Pause pause (gate);
        return action();
    }
    return action();
}

// Null when the processor can't serve the call.
template <typename Id>
const auto* findRow (const CorePrcs* processor, Id id, const VariableAddress& address)
{
    const auto table = properties::tableOf (id);
    const auto row = std::ranges::find (table, id, &decltype (table)::value_type::id);
    return processor != nullptr && row != table.end() && row->rules.accepts (address.pair) ? &*row : nullptr;
}

template <typename Value, typename Id>
Value get (CorePrcs* processor, Id id, const VariableAddress& address)
{
    const auto* row = findRow (processor, id, address);
    if (row == nullptr || row->get == nullptr || (row->rules.readsAfterBoot && processor->status.booting))
        return {};

    return withLock (row->rules.toRead, processor->gate,
                     [&] { return row->get (*processor, address.pair.value_or (IndexPair())); });
}

template <typename Id, typename Value>
void set (CorePrcs* processor, Id id, const Value& value, const VariableAddress& address)
{
    const auto* row = findRow (processor, id, address);
    if (row == nullptr || row->set == nullptr || (row->rules.writesAfterBoot && processor->status.booting))
        return;

    withLock (row->rules.toWrite, processor->gate,
              [&] { row->set (*processor, value, address.pair.value_or (IndexPair())); });
}
} // namespace

CorePrct::CorePrct (const ProcessorArguments& arguments)
{
    try
    {
        owner = std::make_unique<CorePrcs> (arguments);
    }
    catch (const std::exception& error)
    {
        engineLogError ({ "no processor can be built: ", error.what() }, 1);
    }
}

CorePrct::~CorePrct() = default;

BootReport CorePrct::boot (bool runAll)
{
    return owner != nullptr ? owner->boot.boot (runAll) : BootReport();
}

void CorePrct::applyMeterType (std::int16_t type, bool force)
{
    if (owner != nullptr)
        owner->meters.applyMeterType (type, force);
}

bool CorePrct::getbb (BoolId id, VariableAddress address)
{
    return get<bool> (owner.get(), id, address);
}

void CorePrct::setbb (BoolId id, bool value, VariableAddress address)
{
    set (owner.get(), id, value, address);
}

double CorePrct::getbd (DoubleId id, VariableAddress address)
{
    return get<double> (owner.get(), id, address);
}

void CorePrct::setbd (DoubleId id, double value, VariableAddress address)
{
    if (std::isfinite (value))
        set (owner.get(), id, value, address);
}

std::int32_t CorePrct::getbl (LongId id, VariableAddress address)
{
    return get<std::int32_t> (owner.get(), id, address);
}

void CorePrct::setbl (LongId id, std::int32_t value, VariableAddress address)
{
    set (owner.get(), id, value, address);
}

std::int32_t CorePrct::getbi (IntId id, VariableAddress address)
{
    return get<std::int32_t> (owner.get(), id, address);
}

void CorePrct::setbi (IntId id, std::int32_t value, VariableAddress address)
{
    set (owner.get(), id, value, address);
}

std::int16_t CorePrct::getbh (ShortId id, VariableAddress address)
{
    return get<std::int16_t> (owner.get(), id, address);
}

void CorePrct::setbh (ShortId id, std::int16_t value, VariableAddress address)
{
    set (owner.get(), id, value, address);
}

// Texts are copied in both directions, since a CoreString can also hold counted bytes or no buffer at all.
// Callers and properties only see plain texts.
CoreString CorePrct::getbs (TextId id, VariableAddress address)
{
    return get<CoreString> (owner.get(), id, address).view();
}

void CorePrct::setbs (TextId id, const CoreString& value, VariableAddress address)
{
    set (owner.get(), id, CoreString (value.view()), address);
}

void CorePrct::setbv (CommandId id, VariableAddress address)
{
    set (owner.get(), id, properties::NoValue(), address);
}

void CorePrct::getab (BoolId id, PropertyArrays& list, std::int16_t)
{
    if (owner == nullptr)
        return;

    const bool booting = owner->status.booting;
    for (std::size_t i = 0; i < list.values.size(); ++i)
    {
        const bool wanted = list.selection[i] != 0;
        const auto ownParameter = element (std::int32_t (i));

        if (id == BoolId::parameterUsesSecondSlot && booting)
            list.values[i] = list.selection[i];
        else if (id == BoolId::parameterUsesSecondSlot && wanted)
            list.values[i] = getbb (id, element (list.firstKeys[i]));
        else if (id == BoolId::parameterChanged)
            list.values[i] = wanted
                             && getbd (DoubleId::parameter, ownParameter)
                                    != getbd (DoubleId::parameterAuxiliary, ownParameter);
    }
}

CoreString CorePrct::getck (bool lazy, bool)
{
    return owner != nullptr ? owner->chunk.getChunk (lazy) : "";
}

void CorePrct::setck (std::string_view bytes, bool delayed)
{
    if (owner != nullptr)
        owner->chunk.setChunk (bytes, delayed);
}

void CorePrct::process (const AudioCall& call)
{
    if (owner != nullptr)
        owner->entry.process (call);
}
} // namespace vorlan
