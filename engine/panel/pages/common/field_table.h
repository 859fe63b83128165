// A page of value fields as a table: one row for each field, and one routine that places, fills and writes
// back.
#pragma once

#include "engine/panel/pages/common/field_bindings.h"
#include "engine/panel/pages/page_context.h"

namespace vorlan
{
struct FieldLabel
{
    std::string_view text = {}; // as it is shown, with its colon; it stands on its field's row
    int column = 0;
};

struct FieldRow
{
    FieldLabel label;
    FieldPlace place;
    FieldContent content;
    FieldVariable variable;
};

// A member of its page. Row i is field i of the context's set.
class FieldTable
{
public:
    // Writes the labels, creates the set, and fills each field from its variable.
    void setUp (PageContext& context, std::vector<FieldRow> newRows);

    // Field by field: each one that reports a change is written.
    void writeChanges (PageContext& context);
    bool writeIfChanged (PageContext& context, int index);

    // For an element that the engine takes as a whole, such as an envelope: when any of these fields, counted
    // from `first`, reports a change, all are written in this order. Where a command applies them, the page
    // then sends it.
    bool writeAllIfAnyChanged (PageContext& context, std::initializer_list<int> order, int first = 0);

    // The value to write. Until the field has changed, this is exactly the value that was read, which the
    // field may be unable to show.
    VariableValue valueOf (PageContext& context, int index) const;

    // Fills the field from its variable again, which doesn't count as a change.
    void reread (PageContext& context, int index);

private:
    void write (PageContext& context, int index) const;

    std::vector<FieldRow> rows;
    std::vector<VariableValue> valuesRead;
};
} // namespace vorlan
