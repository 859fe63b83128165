// A page of value fields as a table.
#include "engine/panel/pages/common/field_table.h"

namespace vorlan
{
void FieldTable::setUp (PageContext& context, std::vector<FieldRow> newRows)
{
    rows = std::move (newRows);
    valuesRead.assign (rows.size(), {});
    context.valueFields.create (int (rows.size()));

    for (int index = 0; const auto& row : rows)
    {
        context.screen.writeAt (row.label.text, row.label.column, row.place.row);
        context.valueFields[index].place (row.place);
        reread (context, index++);
    }
}

void FieldTable::writeChanges (PageContext& context)
{
    for (int index = 0; index < int (rows.size()); ++index)
        writeIfChanged (context, index);
}

bool FieldTable::writeIfChanged (PageContext& context, int index)
{
    return writeAllIfAnyChanged (context, { index });
}

bool FieldTable::writeAllIfAnyChanged (PageContext& context, std::initializer_list<int> order, int first)
{
    auto anyChanged = false;
    for (const auto index : order)
        anyChanged |= context.valueFields[first + index].takeChange();

    if (anyChanged)
        for (const auto index : order)
            write (context, first + index);
    return anyChanged;
}

VariableValue FieldTable::valueOf (PageContext& context, int index) const
{
    const auto& field = context.valueFields[index];
    const auto row = std::size_t (index);
    return field.hasChanged() ? rows.at (row).content.take (field) : valuesRead.at (row);
}

void FieldTable::reread (PageContext& context, int index)
{
    auto& field = context.valueFields[index];
    const auto row = std::size_t (index);

    valuesRead.at (row) = rows.at (row).variable.read (context.handle);
    rows[row].content.show (field, valuesRead[row]);
    field.markShown();
}

void FieldTable::write (PageContext& context, int index) const
{
    rows.at (std::size_t (index)).variable.write (context.handle, valueOf (context, index));
}
} // namespace vorlan
