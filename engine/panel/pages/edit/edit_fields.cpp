// The kinds of value field that only the edit pages have.
#include "engine/panel/pages/edit/edit_fields.h"

#include "engine/runtime/text/text_editing.h"
#include "engine/stages/controls/signal_table.h"
#include "engine/stages/functions/function_table.h"

namespace vorlan
{
namespace
{
constexpr std::size_t kMostOperators = 63; // all but "RESERVED", the last

// Parallel lists: what the field offers, and what the engine stores for it.
struct NameLists
{
    std::vector<CoreString> shown, stored;
};

NameLists sourceNames()
{
    NameLists names { std::vector<CoreString> (kSignalCount), std::vector<CoreString> (kSignalCount) };
    ModulationNameTable::copyNames (names.shown, names.stored);
    return names;
}
} // namespace

FieldContent field::sources()
{
    auto [shown, stored] = sourceNames();
    return names (std::move (shown), std::move (stored));
}

FieldContent field::waveforms()
{
    std::vector<CoreString> stored;
    for (const auto& entry : FunctionTable::entries (FunctionTable::waveforms))
        stored.emplace_back (entry.shortName());
    return names (stored, stored);
}

// An operator beyond those that are offered shows as the last of them.
FieldContent field::operators()
{
    std::vector<CoreString> shown, stored;
    for (const auto& entry : FunctionTable::entries (FunctionTable::operators))
    {
        if (shown.size() < kMostOperators)
            shown.emplace_back (entry.longName());
        stored.emplace_back (entry.shortName());
    }
    return names (std::move (shown), std::move (stored));
}

FieldContent field::operand()
{
    const auto show = [] (ValueField& field, const VariableValue& value)
    {
        const auto [shown, stored] = sourceNames();
        if (const auto* source = std::get_if<CoreString> (&value))
            field.configure (shown, -1, 1, true, indexInList (*source, stored), -1);
        else
            field.configure (shown, -1, 1, false, 0, numberOf (value));
    };

    const auto take = [] (const ValueField& field)
    {
        return field.isNumeric() ? CoreString::constructFromDouble (field.value())
                                 : CoreString (ModulationNameTable::entryRef (field.optionIndex()).key);
    };

    return { show, take };
}

FieldContent field::sampleTime (PageContext& context, double longestMilliseconds)
{
    const auto show = [&context, longestMilliseconds] (ValueField& field, const VariableValue& samples)
    {
        const auto microseconds = context.samplesToMicroseconds (std::int32_t (numberOf (samples)));
        field.setRange (1, longestMilliseconds, microseconds * 0.001);
    };

    const auto take = [&context] (const ValueField& field)
    { return double (context.microsecondsToSamples (field.value() * 1000)); };

    return { show, take };
}

FieldVariable operandVariable (const OperandIds& ids, VariableAddress address)
{
    const auto read = [=] (CoreHandle& handle)
    {
        return handle.getbb (ids.isConstant, address) ? readVariable (handle, ids.constant, address)
                                                      : readVariable (handle, ids.source, address);
    };

    return { read, variable (ids.written, address).write };
}
} // namespace vorlan
