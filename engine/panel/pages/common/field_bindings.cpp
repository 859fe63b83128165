// The two halves that tie a value field to the engine.
#include "engine/panel/pages/common/field_bindings.h"

#include "engine/runtime/numbers/levels.h"
#include "engine/runtime/text/text_editing.h"
#include "platform/number_text.h"

namespace vorlan
{
namespace
{
template <typename... Functions>
struct Overloads : Functions...
{
    using Functions::operator()...;
};

std::int32_t wholeNumberOf (const VariableValue& value)
{
    return platform::truncateToInt (numberOf (value));
}

template <typename Texts>
FieldContent countedOptions (Texts texts, int firstValue)
{
    return { [texts = std::move (texts), firstValue] (ValueField& field, const VariableValue& value)
             { field.setOptions (texts, platform::truncateToInt (numberOf (value) - firstValue)); },
             [firstValue] (const ValueField& field) { return double (field.optionIndex() + firstValue); } };
}
} // namespace

double numberOf (const VariableValue& value)
{
    const auto* text = std::get_if<CoreString> (&value);
    return text != nullptr ? text->toDouble() : std::get<double> (value);
}

CoreString textOf (const VariableValue& value)
{
    const auto* text = std::get_if<CoreString> (&value);
    return text != nullptr ? *text : CoreString (platform::formatDouble ("%.17G", std::get<double> (value)));
}

VariableValue readVariable (CoreHandle& handle, VariableId id, VariableAddress address)
{
    using Value = VariableValue;
    return std::visit (Overloads { [&] (BoolId b) { return Value (double (handle.getbb (b, address))); },
                                   [&] (DoubleId d) { return Value (handle.getbd (d, address)); },
                                   [&] (LongId l) { return Value (double (handle.getbl (l, address))); },
                                   [&] (IntId i) { return Value (double (handle.getbi (i, address))); },
                                   [&] (ShortId h) { return Value (double (handle.getbh (h, address))); },
                                   [&] (TextId s) { return Value (handle.getbs (s, address)); } },
                       id);
}

void writeVariable (CoreHandle& handle, VariableId id, const VariableValue& value, VariableAddress address)
{
    std::visit (Overloads { [&] (BoolId b) { handle.setbb (b, numberOf (value) != 0, address); },
                            [&] (DoubleId d) { handle.setbd (d, numberOf (value), address); },
                            [&] (LongId l) { handle.setbl (l, wholeNumberOf (value), address); },
                            [&] (IntId i) { handle.setbi (i, wholeNumberOf (value), address); },
                            [&] (ShortId h)
                            { handle.setbh (h, std::int16_t (wholeNumberOf (value)), address); },
                            [&] (TextId s) { handle.setbs (s, textOf (value), address); } },
                id);
}

FieldVariable variable (VariableId id, VariableAddress address)
{
    return variable (id, id, address);
}

FieldVariable variable (VariableId readId, VariableId writtenId, VariableAddress address)
{
    return { [=] (CoreHandle& handle) { return readVariable (handle, readId, address); },
             [=] (CoreHandle& handle, const VariableValue& value)
             { writeVariable (handle, writtenId, value, address); } };
}

FieldContent field::number (double minimum, double maximum, double storedPerShown)
{
    return { [=] (ValueField& field, const VariableValue& value)
             { field.setRange (minimum, maximum, numberOf (value) / storedPerShown); },
             [=] (const ValueField& field) { return field.value() * storedPerShown; } };
}

FieldContent field::decibels (double minimum, double maximum)
{
    return { [=] (ValueField& field, const VariableValue& value)
             { field.setRange (minimum, maximum, gainToDb (numberOf (value))); },
             [] (const ValueField& field) { return dbToGain (field.value()); } };
}

FieldContent field::options (Options texts, int firstValue)
{
    return countedOptions (texts, firstValue);
}

FieldContent field::options (std::vector<CoreString> texts)
{
    return countedOptions (std::move (texts), 0);
}

FieldContent field::listedNumbers (Options texts)
{
    return { [texts] (ValueField& field, const VariableValue& value)
             {
                 const std::vector<CoreString> numbers (texts.begin(), texts.end());
                 field.setOptions (numbers, indexInList (textOf (value), numbers, true));
             },
             [] (const ValueField& field)
             { return platform::parseDouble (field.optionText (field.optionIndex())); } };
}

FieldContent field::names (std::vector<CoreString> shown, std::vector<CoreString> stored)
{
    return { [shown = std::move (shown), stored] (ValueField& field, const VariableValue& value)
             { field.setOptions (shown, indexInList (textOf (value), stored)); },
             [stored] (const ValueField& field) { return stored.at (std::size_t (field.optionIndex())); } };
}
} // namespace vorlan
