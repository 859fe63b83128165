// What the waveforms and the operators share: the lookup and the bounds.
#include "engine/stages/functions/function_table.h"

#include "engine/stages/controls/named_table.h"
#include "engine/stages/functions/function_rows.h"

namespace vorlan
{
double FunctionEntry::evaluate (double a, double b, FunctionState* state, bool unbounded) const
{
    if (unbounded)
        return flushSubnormal (callback (a, b, state));
    return flushSubnormal (std::clamp (callback (wrapBipolar (a), wrapBipolar (b), state), -1.0, 1.0));
}

std::span<const FunctionEntry> FunctionTable::entries (Row row)
{
    return row == waveforms ? waveformRow() : operatorRow();
}

const FunctionEntry& FunctionTable::find (Row row, std::string_view shortName)
{
    return findByKey (entries (row), shortName);
}
} // namespace vorlan
