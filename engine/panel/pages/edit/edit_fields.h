// The kinds of value field that only the edit pages have.
#pragma once

#include "engine/panel/pages/common/field_table.h"

namespace vorlan
{
namespace field
{
FieldContent sources();
FieldContent waveforms();
FieldContent operators();

// A constant from -1 to 1, or a source. It goes with `operandVariable`.
FieldContent operand();

// A time in samples, shown in milliseconds, of which 1 is the shortest.
FieldContent sampleTime (PageContext& context, double longestMilliseconds);
} // namespace field

struct OperandIds
{
    BoolId isConstant;
    DoubleId constant;
    TextId source, written;
};

// Reads as a number or as a source's name.
FieldVariable operandVariable (const OperandIds& ids, VariableAddress address);
} // namespace vorlan
