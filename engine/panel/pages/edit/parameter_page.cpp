// The parameter page: the PRM that was selected on the parameter list page.
#include "engine/panel/pages/edit/parameter_page.h"

#include "engine/panel/pages/common/page_texts.h"
#include "engine/panel/pages/common/prm_lines.h"
#include "engine/panel/pages/edit/edit_fields.h"
#include "engine/panel/pages/edit/edit_frame.h"
#include "engine/panel/texts/option_lists.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
namespace
{
// The labels' columns. A field stands ten cells behind its label.
constexpr int kLeft = 0, kRight = 30, kLabelWidth = 10;

// The value fields, in the order of their rows.
enum Field
{
    // rowsOf must list its rows in this order, since `handle` picks the fields to write by these
    // indices.
    assignment,
    function,
    operandA,
    operandB
};

constexpr OperandIds kOperandA { BoolId::prmOperandAIsConstant, DoubleId::prmOperandA, TextId::prmOperandA,
                                 TextId::prmOperandA };
constexpr OperandIds kOperandB { BoolId::prmOperandBIsConstant, DoubleId::prmOperandB, TextId::prmOperandB,
                                 TextId::prmOperandB };

// The edit fields: first the texts, then the limits.
struct TextEntry
{
    std::string_view label;
    int column, row, width;
    TextId id;
    std::string_view shownWhenEmpty = {}; // such a field is emptied for editing
};

constexpr TextEntry kTexts[] {
    { "Label:", kLeft, 2, 8, TextId::prmLabel },
    { "Unit:", kRight, 2, 3, TextId::prmUnit },
    { "Pre lb:", kLeft, 7, 3, TextId::prmPreUnit, "No" },
    { "Post lb:", kRight, 7, 3, TextId::prmPostUnit, "No" },
};

// A limit's index in kLimits is also its index in the page's `limits`, so both need the same
// number of entries.
struct LimitEntry
{
    std::string_view label;
    int column, row;
    DoubleId id;
};

constexpr LimitEntry kLimits[] {
    { "Min:", kLeft, 8, DoubleId::prmMinValue },
    { "Max:", kRight, 8, DoubleId::prmMaxValue },
    { "Bar min:", kLeft, 9, DoubleId::prmBarMinValue },
    { "Bar max:", kRight, 9, DoubleId::prmBarMaxValue },
};

constexpr int kLimitWidth = 15;

// The limits follow the four texts in the edit fields, so limit 2, "Bar min:", is field 6.
EditField& limitField (PageContext& context, std::size_t limit)
{
    return context.editFields[int (std::size (kTexts) + limit)];
}

// The PRELABEL is the number of the control slot, or empty.
FieldContent assignedSlot()
{
    auto content = field::options (AssignOptions);
    // Option 0 stands for no slot and is written as an empty text; option 3 is written as "3".
    content.take = [] (const ValueField& field)
    { return field.optionIndex() > 0 ? intToText (field.optionIndex()) : CoreString (""); };
    return content;
}

std::vector<FieldRow> rowsOf (VariableAddress prm)
{
    // The fields start at columns 10 and 40.
    constexpr int left = kLeft + kLabelWidth, right = kRight + kLabelWidth;
    return {
        { { "Assign:", kLeft }, { left, 4, 7 }, assignedSlot(), variable (TextId::prmPreLabel, prm) },
        { { "FUN:", kRight }, { right, 4, 15 }, field::operators(), variable (TextId::prmFunction, prm) },
        { { "A:", kLeft }, { left, 5, 7 }, field::operand(), operandVariable (kOperandA, prm) },
        { { "B:", kRight }, { right, 5, 7 }, field::operand(), operandVariable (kOperandB, prm) },
    };
}
} // namespace

// Takes over the selection once, so the page keeps editing the same PRM until it is set up again.
void ParameterPage::setUp (PageContext& context)
{
    const auto selected = context.shared.selectedControl;
    // A number beyond the PRMs belongs to another control and counts as none. A negative one
    // passes through, and is none as well.
    slot = selected < kPrmSlots ? selected : -1;
    // Without a PRM there is nothing to place; `handle` then goes back to the list.
    if (slot < 0)
        return context.valueFields.create (0);

    fields.setUp (context, rowsOf (element (slot)));
    setUpEntries (context);
}

// Needs a valid slot, since each text and limit is read from that PRM.
void ParameterPage::setUpEntries (PageContext& context)
{
    context.editFields.create (int (std::size (kTexts) + std::size (kLimits)));

    for (int index = 0; const auto& entry : kTexts)
    {
        const auto text = context.handle.getbs (entry.id, element (slot));
        auto& field = context.editFields[index++];

        context.screen.writeAt (entry.label, entry.column, entry.row);
        field.place (entry.column + kLabelWidth, entry.row, entry.width, ! entry.shownWhenEmpty.empty(),
                     EditField::Kind::text);
        field.setText (text.isEmpty() ? entry.shownWhenEmpty : text.view());
    }

    for (std::size_t limit = 0; limit < limits.size(); ++limit)
    {
        const auto& entry = kLimits[limit];
        auto& field = limitField (context, limit);
        // The engine's value is kept here besides being shown, so that handleLimits can write it
        // back without the rounding of the field.
        limits[limit] = context.handle.getbd (entry.id, element (slot));

        context.screen.writeAt (entry.label, entry.column, entry.row);
        field.place (entry.column + kLabelWidth, entry.row, kLimitWidth, false, EditField::Kind::real);
        field.setReal (limits[limit]);
    }
}

void ParameterPage::handle (PageContext& context)
{
    if (slot < 0)
        return context.leave (page_word::parameterList);

    // Slots count from 0 and the title from 1: slot 0 is headed "PARM 1".
    drawEditTitle (context, joined ({ "PARM ", intToText (slot + 1) }));

    context.updateValueFields();
    fields.writeIfChanged (context, assignment);
    // A change of the function or of either operand sends all three, so that the engine gets them
    // as one set.
    fields.writeAllIfAnyChanged (context, { operandA, operandB, function });

    context.updateEditFields();
    handleTexts (context);
    handleLimits (context);

    if (context.hotSpot (kSpotColumn, 0, "  PRMs  "))
        context.leave (page_word::parameterList);
}

void ParameterPage::handleTexts (PageContext& context) const
{
    // The index advances with each entry, whether its field has a commit or not, and so stays in
    // step with the table.
    for (int index = 0; const auto& entry : kTexts)
        if (auto& field = context.editFields[index++]; field.takeCommit())
        {
            context.handle.setbs (entry.id, field.textValue(), element (slot));
            if (field.textValue().isEmpty())
                field.setText (entry.shownWhenEmpty);
        }
}

// Collects the entries first and then writes all four limits if there was at least one.
void ParameterPage::handleLimits (PageContext& context)
{
    auto anyEntered = false;
    for (std::size_t limit = 0; limit < limits.size(); ++limit)
        if (auto& field = limitField (context, limit); field.takeCommit())
        {
            // Only the limit that was entered is taken from its field. Reading the others too
            // would cut a value such as 0.123456789 to the six digits shown.
            limits[limit] = field.realValue();
            anyEntered = true;
        }

    if (anyEntered)
        for (std::size_t limit = 0; limit < limits.size(); ++limit)
            context.handle.setbd (kLimits[limit].id, limits[limit], element (slot));
}
} // namespace vorlan
