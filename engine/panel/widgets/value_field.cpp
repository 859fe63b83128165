// A number with its unit, or one of a list of options, that the pointer or a control slot moves.
#include "engine/panel/widgets/value_field.h"

#include "engine/panel/widgets/knob_drag.h"
#include "engine/runtime/numbers/levels.h"
#include "engine/runtime/text/runtime_texts.h"
#include "platform/ascii.h"

namespace vorlan
{
namespace
{
constexpr int kDefaultDecimals = 5;

// A host may hold the parameter as a float, so a position can come back with a rounding error.
constexpr double kSmallestMove = 1e-6;

// Keeps 10.000000000000002 from showing as 11.
constexpr double kRoundingNoise = 1e-9;

// NaN gives 0.
double withinUnitRange (double position)
{
    return position > 0 ? std::min (position, 1.0) : 0.0;
}

// True when the slot has moved away from where it was seen.
bool followSlot (CoreHandle& handle, int slot, double& seen)
{
    const auto position = control_slot::position (handle, slot);
    if (std::abs (position - seen) < kSmallestMove)
        return false;

    seen = position;
    return true;
}

// The position as the engine has taken it.
double postToSlot (CoreHandle& handle, int slot, double position)
{
    control_slot::move (handle, slot, position);
    return control_slot::position (handle, slot);
}
} // namespace

double control_slot::position (CoreHandle& handle, int slot)
{
    return withinUnitRange (bipolarToUnipolar (handle.getbd (DoubleId::parameterPlain, element (slot))));
}

void control_slot::move (CoreHandle& handle, int slot, double newPosition)
{
    handle.setbd (DoubleId::parameterPlainActive, unitToBipolar (newPosition), element (slot));
}

void ValueField::setRange (double newMinimum, double newMaximum, double newValue)
{
    minimum = newMinimum;
    maximum = newMaximum;
    showNumber (std::isnan (newValue) ? 0 : newValue);
    numberPosition = minimum != maximum ? withinUnitRange ((number - minimum) / (maximum - minimum)) : 0;
    slotsAreStale = true;
}

void ValueField::selectOption (int index)
{
    if (options.empty())
        return;

    const auto count = int (options.size());
    const auto selected = std::clamp (index, 0, count - 1);
    changePending |= numeric || selected != optionIndex();
    numeric = false;
    optionPosition = (selected + 0.5) / count;
    slotsAreStale = true;
}

int ValueField::optionIndex() const
{
    const auto count = int (options.size());
    return numeric || count == 0 ? 0 : std::min (int (count * optionPosition), count - 1);
}

std::string_view ValueField::optionText (int index) const
{
    return index >= 0 && index < int (options.size()) ? options[std::size_t (index)].view() : "";
}

bool ValueField::takeChange()
{
    changeReported |= changePending;
    return std::exchange (changePending, false);
}

bool ValueField::holds (int column, int row) const
{
    return row == at.row && column >= at.column && column <= at.column + at.width;
}

void ValueField::bindControl (CoreHandle& handle)
{
    post (handle);
    if (! dual)
        handle.setbb (BoolId::parameterSelectSecondSlot, true, element (control_slot::number));
}

void ValueField::post (CoreHandle& handle)
{
    seenValueSlot = postToSlot (handle, control_slot::value, valueSlotPosition());
    if (dual)
        seenNumberSlot = postToSlot (handle, control_slot::number, numberPosition);
    slotsAreStale = false;
}

void ValueField::syncWithEngine (CoreHandle& handle, PanelHost& host)
{
    if (slotsAreStale)
        post (handle);

    if (dual && followSlot (handle, control_slot::number, seenNumberSlot))
        moveNumberTo (seenNumberSlot);

    if (dragAnchor && ! dual)
        drag (handle, host.pointerState());
    else if (followSlot (handle, control_slot::value, seenValueSlot))
        moveValueSlotTo (seenValueSlot);
}

void ValueField::drag (CoreHandle& handle, PointerState pointer)
{
    const auto from = valueSlotPosition();
    const auto to = dragKnobValue (from, dragAnchor->x, dragAnchor->y, pointer.x, pointer.y);
    if (to == from)
        return;

    moveValueSlotTo (to);
    post (handle);
}

void ValueField::moveValueSlotTo (double position)
{
    if (valueSlotMovesNumber())
        return moveNumberTo (position);

    if (options.empty())
        return;

    optionPosition = position;
    numeric = false;
    changePending = true;
}

void ValueField::moveNumberTo (double position)
{
    numberPosition = position;
    showNumber (minimum + (maximum - minimum) * position);
}

void ValueField::showNumber (double newNumber)
{
    changePending |= ! numeric || newNumber != number;
    number = newNumber;
    numeric = true;
}

CoreString ValueField::numberText() const
{
    const auto isWhole = at.integer && at.decimals < 0;
    const auto shown = isWhole ? std::ceil (number - kRoundingNoise) : number;
    if (shown == 0 || std::isnan (shown))
        return "0";

    return CoreString::constructFixed (shown, isWhole ? 0 : at.decimals < 0 ? kDefaultDecimals : at.decimals);
}

void ValueField::render (PanelScreen& screen, Font font) const
{
    const auto text = numeric ? numberText() : CoreString (optionText (optionIndex()));
    if (! numeric && text == texts::none)
        return;

    const auto width = std::size_t (at.width);
    std::string line (platform::trimAscii (text).substr (0, width));
    line += at.unit;
    line.resize (width + at.unit.size(), ' ');
    screen.writeAt (line, at.column, at.row, font);
}
} // namespace vorlan
