// The function page: the first eight FUNs, a row each.
#include "engine/panel/pages/edit/function_page.h"

#include "engine/panel/pages/common/page_texts.h"
#include "engine/panel/pages/edit/edit_fields.h"
#include "engine/panel/pages/edit/edit_frame.h"
#include "engine/runtime/numbers/levels.h"
#include "platform/number_text.h"

namespace vorlan
{
namespace
{
constexpr int kFunCount = 8, kFirstRow = 2, kOperatorColumn = 40;

// Of one FUN.
enum Field
{
    operandA,
    operandB,
    function,
    fieldsPerFun
};

struct OperandColumn
{
    std::string_view heading;
    int column, levelColumn;
    OperandIds ids;
};

constexpr OperandColumn kOperands[] {
    { "A:",
      4,
      13,
      { BoolId::funOperandAIsConstant, DoubleId::funOperandA, TextId::funSourceA, TextId::funOperandA } },
    { "B:",
      22,
      31,
      { BoolId::funOperandBIsConstant, DoubleId::funOperandB, TextId::funSourceB, TextId::funOperandB } },
};

// A constant operand as a gain in dB: 1 is 0 dB, and -1 is silence.
std::string levelText (CoreHandle& handle, const OperandIds& ids, VariableAddress fun)
{
    if (! handle.getbb (ids.isConstant, fun))
        return "";
    return platform::formatDouble ("(%4.1f)",
                                   gainToDb (bipolarToUnipolar (handle.getbd (ids.constant, fun))));
}
} // namespace

void FunctionPage::setUp (PageContext& context)
{
    for (const auto& operand : kOperands)
    {
        context.screen.writeAt (operand.heading, operand.column, kFirstRow - 1);
        context.screen.writeAt ("(dB)", operand.levelColumn, kFirstRow - 1);
    }
    context.screen.writeAt ("FUN:", kOperatorColumn, kFirstRow - 1);

    std::vector<FieldRow> rows;
    for (int fun = 0; fun < kFunCount; ++fun)
    {
        const auto row = kFirstRow + fun;
        drawElementNumber (context, fun, 0, row);

        for (const auto& operand : kOperands)
            rows.push_back ({ {},
                              { operand.column, row, 7 },
                              field::operand(),
                              operandVariable (operand.ids, element (fun)) });
        rows.push_back ({ {},
                          { kOperatorColumn, row, 15 },
                          field::operators(),
                          variable (TextId::funFunction, element (fun)) });
    }
    fields.setUp (context, std::move (rows));
}

void FunctionPage::handle (PageContext& context)
{
    handleEditHeader (context, "FUNs");
    context.updateValueFields();

    for (int fun = 0; fun < kFunCount; ++fun)
    {
        fields.writeAllIfAnyChanged (context, { operandA, operandB, function }, fun * fieldsPerFun);
        for (const auto& operand : kOperands)
            context.screen.writeAt (fitted (levelText (context.handle, operand.ids, element (fun)), 8),
                                    operand.levelColumn, kFirstRow + fun);
    }
}
} // namespace vorlan
