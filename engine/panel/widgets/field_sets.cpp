// The value fields and the edit fields of the page that is shown.
#include "engine/panel/widgets/field_sets.h"

#include <algorithm>

namespace vorlan
{
namespace
{
bool isPress (int column, int row)
{
    return column != 0 || row != 0;
}
} // namespace

void ValueFieldSet::create (int count)
{
    fields.assign (std::size_t (count), {});
    current = -1;

    for (int slot = 0; slot < control_slot::count; ++slot)
        handle.setbb (BoolId::parameterSelectSecondSlot, isActive(), element (slot));

    if (isActive())
        control_slot::move (handle, control_slot::chooser, 0);
}

void ValueFieldSet::endSetUp()
{
    for (auto& field : fields)
        field.markShown();
}

void ValueFieldSet::press (int column, int row, bool pointerHeld)
{
    if (! isPress (column, row))
        return;

    for (int index = 0; index < size(); ++index)
    {
        auto& field = (*this)[index];
        if (! field.holds (column, row))
            continue;

        control_slot::move (handle, control_slot::chooser, (index + 0.5) / size());
        if (pointerHeld)
            field.startDrag (host.pointerState());
    }
}

void ValueFieldSet::update()
{
    if (! isActive())
        return;

    if (const auto chosen = chosenField(); chosen != current)
    {
        (*this)[chosen].bindControl (handle);
        current = chosen;
    }

    (*this)[current].syncWithEngine (handle, host);

    for (int index = 0; index < size(); ++index)
        (*this)[index].render (screen, index == current ? Font::inverse : Font::normal);
}

void ValueFieldSet::endDrag()
{
    for (auto& field : fields)
        field.endDrag();
}

int ValueFieldSet::chosenField() const
{
    return std::min (int (size() * control_slot::position (handle, control_slot::chooser)), size() - 1);
}

void EditFieldSet::create (int count)
{
    fields.assign (std::size_t (count), {});
    updateFocus();
}

void EditFieldSet::press (int column, int row, bool pointerHeld)
{
    if (! isPress (column, row) || ! pointerHeld)
        return;

    for (auto& field : fields)
        if (field.holds (column, row))
            field.press (column);
        else
            field.endEditing();

    updateFocus();
}

void EditFieldSet::type (std::string_view keys)
{
    for (auto& field : fields)
        field.applyKeys (keys);

    updateFocus();
}

void EditFieldSet::draw() const
{
    for (const auto& field : fields)
        field.draw (screen);
}

void EditFieldSet::updateFocus()
{
    const auto wanted = std::ranges::any_of (fields, &EditField::isEditing);
    if (std::exchange (hasKeyboard, wanted) != wanted)
        host.setWantsKeyboard (wanted);
}
} // namespace vorlan
