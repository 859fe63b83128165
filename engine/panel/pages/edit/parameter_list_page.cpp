// The parameter list page: the order of the sixteen PRMs, and which of them the program pages show.
#include "engine/panel/pages/edit/parameter_list_page.h"

#include "engine/panel/pages/common/page_texts.h"
#include "engine/panel/pages/common/prm_lines.h"
#include "engine/panel/pages/edit/edit_frame.h"

namespace vorlan
{
namespace
{
// Lists the shown PRMs on the left and the hidden ones on the right, and lets the user select,
// reorder and switch them. Each cycle draws both columns first, where a press on a line selects
// its PRM and starts a drag; then the order and the visibility of the selected PRM are handled.
// The drag's anchor ties these steps together: it is set by the press, moved on whenever the drag
// has acted, and dropped when the pointer is released.
constexpr int kFirstRow = 2, kListedPrms = 11, kCaptionLength = 8;

// A slot's number, and beside it the line that can be pressed.
struct ListColumn
{
    std::string_view heading;
    // The line can be pressed from lineColumn to lastPressedColumn, both included. The width
    // counts from numberColumn and is what gets blanked: cells 0 to 33 for the shown PRMs.
    int numberColumn, lineColumn, lastPressedColumn, width;
};

constexpr ListColumn kShownColumn { "Visible:", 0, 4, 30, 34 }, kHiddenColumn { "Invisib:", 34, 39, 47, 13 };

// How far a PRM's line must be dragged to move up or down, and to be shown or hidden. In the host's units.
constexpr int kWayToMove = 6, kWayToSwitch = 15;
} // namespace

void ParameterListPage::setUp (PageContext& context)
{
    for (const auto& list : { kShownColumn, kHiddenColumn })
        context.screen.writeAt (list.heading, list.lineColumn, kFirstRow - 1);

    context.valueFields.create (0);
    dragAnchor.reset();
}

void ParameterListPage::handle (PageContext& context)
{
    handleEditHeader (context, "PRMs");
    context.evaluatePrms();
    // This comes before the columns are handled, so that a new press doesn't continue an old drag.
    if (! context.input.pointerHeld)
        dragAnchor.reset();

    handleColumn (context, true);
    handleColumn (context, false);
    handleOrder (context);

    // The selection may be none or a control that isn't a PRM, and what follows needs a PRM's
    // slot.
    if (const auto selected = context.shared.selectedControl; selected < 0 || selected >= kPrmSlots)
        return;

    handleVisibility (context);
    if (context.hotSpot (kSpotColumn, 4, "  EDIT  "))
        context.leave (page_word::parameter);
}

// The ordinal is a PRM's place within its column, the slot its own number. Selecting goes by slot,
// so the selection stays with the PRM when its place changes.
void ParameterListPage::handleColumn (PageContext& context, bool shown)
{
    const auto& list = shown ? kShownColumn : kHiddenColumn;
    const auto& input = context.input;
    const auto isInColumn =
        input.pressColumn >= list.lineColumn && input.pressColumn <= list.lastPressedColumn;

    for (int ordinal = 0; ordinal < kListedPrms; ++ordinal)
    {
        const auto row = kFirstRow + ordinal;
        // Every line is blanked first, so a column that has become shorter leaves nothing behind.
        context.screen.blankArea (Font::normal, list.numberColumn, row, list.width, 1);

        const auto slot = findPrm (context.handle, ordinal, shown);
        if (slot < 0)
            continue;

        if (isInColumn && input.pressRow == row)
        {
            context.shared.selectedControl = slot;
            // Keeps an anchor that is already set. If it were replaced while the press lasts, the
            // way dragged would stay at zero.
            dragAnchor = dragAnchor.value_or (Point { input.pointerX, input.pointerY });
        }

        const auto isSelected = slot == context.shared.selectedControl;
        drawElementNumber (context, slot, list.numberColumn, row);
        if (shown)
            drawPrmLine (context, list.lineColumn, row, ordinal, prm_line::longLabel, isSelected);
        else
            context.screen.writeAt (fittedRight (prmCaption (context.handle, slot), kCaptionLength),
                                    list.lineColumn, row, fontFor (isSelected));
    }
}

void ParameterListPage::handleOrder (PageContext& context)
{
    const auto wayDown = wayDragged (context.input).y;
    // The spot stands before the `||` so that it is drawn even when the drag alone decides. A drag
    // must exceed 6 units: from 100 to 107 moves the PRM down, to 106 doesn't.
    const auto up = context.hotSpot (kSpotColumn, 1, " MVE UP ") || wayDown < -kWayToMove;
    const auto down = context.hotSpot (kSpotColumn, 2, " MVE DW ") || wayDown > kWayToMove;
    if (! up && ! down)
        return;

    // The selection follows the PRM to its new slot.
    context.shared.selectedControl = movePrm (context.handle, context.shared.selectedControl, up);
    // Only the height is taken anew, so the next step needs a further 7 units, while the way to
    // the side keeps adding up.
    if (dragAnchor)
        dragAnchor->y = context.input.pointerY;
}

// The hot spot shows or hides the selected PRM, and so does a drag towards the other column.
void ParameterListPage::handleVisibility (PageContext& context)
{
    const auto selected = element (context.shared.selectedControl);
    const auto isShown = context.handle.getbb (BoolId::prmShown, selected);
    const auto wayRight = wayDragged (context.input).x;

    // A shown PRM has to go right and a hidden one left, by more than 15 units. The spot again
    // comes first so that it is always drawn.
    if (! context.choiceSpot (kSpotColumn, 3, " VISIB  ", " INVIS  ", isShown)
        && (isShown ? wayRight : -wayRight) <= kWayToSwitch)
        return;

    context.handle.setbb (BoolId::prmShown, ! isShown, selected);
    // The way back to the other column is measured from here.
    if (dragAnchor)
        dragAnchor->x = context.input.pointerX;
}

// Without a drag the way is zero, which passes neither threshold.
ParameterListPage::Point ParameterListPage::wayDragged (const CycleInput& input) const
{
    return dragAnchor ? Point { input.pointerX - dragAnchor->x, input.pointerY - dragAnchor->y } : Point {};
}
} // namespace vorlan
