// The two halves that tie a value field to the engine: which variable it is, and how the field shows its
// value.
#pragma once

#include "engine/panel/widgets/value_field.h"

#include <functional>
#include <span>
#include <variant>

namespace vorlan
{
// In the engine's units. A truth value is 0 or 1.
using VariableValue = std::variant<double, CoreString>;
using VariableId = std::variant<BoolId, DoubleId, LongId, IntId, ShortId, TextId>;

// These convert between number and text. A number's text has all its digits.
double numberOf (const VariableValue& value);
CoreString textOf (const VariableValue& value);

// A number for an integer variable is truncated.
VariableValue readVariable (CoreHandle& handle, VariableId id, VariableAddress address = {});
void writeVariable (CoreHandle& handle, VariableId id, const VariableValue& value,
                    VariableAddress address = {});

// Where reading or writing is more than one call, a page gives its own function.
struct FieldVariable
{
    std::function<VariableValue (CoreHandle&)> read;
    std::function<void (CoreHandle&, const VariableValue&)> write;
};

FieldVariable variable (VariableId id, VariableAddress address = {});
FieldVariable variable (VariableId readId, VariableId writtenId, VariableAddress address);

struct FieldContent
{
    std::function<void (ValueField&, const VariableValue&)> show;
    std::function<VariableValue (const ValueField&)> take;
};

// Ranges are in the units that are shown. A list that is given as a span must be a constant.
namespace field
{
using Options = std::span<const std::string_view>;

// `storedPerShown` converts units: with 1000, microseconds are shown as milliseconds.
FieldContent number (double minimum, double maximum, double storedPerShown = 1);

// For a linear gain.
FieldContent decibels (double minimum, double maximum);

// The first option stands for `firstValue`, and each further one for one more.
FieldContent options (Options texts, int firstValue = 0);
FieldContent options (std::vector<CoreString> texts);

// The options are numbers, and stand for themselves. The nearest is shown.
FieldContent listedNumbers (Options texts);

// For a text that is one of `stored`. An unknown one shows the first option.
FieldContent names (std::vector<CoreString> shown, std::vector<CoreString> stored);
} // namespace field
} // namespace vorlan
