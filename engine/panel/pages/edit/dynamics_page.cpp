// The dynamics page: the two DNMs, side by side.
#include "engine/panel/pages/edit/dynamics_page.h"

#include "engine/panel/pages/edit/edit_fields.h"
#include "engine/panel/pages/edit/edit_frame.h"
#include "engine/panel/texts/display_texts.h"
#include "engine/panel/texts/option_lists.h"

namespace vorlan
{
namespace
{
constexpr int kColumns[] { 14, 25 };
constexpr int kDnmCount = int (std::size (kColumns));

// Of one DNM, in the order of their rows.
enum Field
{
    input,
    type,
    threshold,
    ratio,
    curve,
    range,
    makeUp,
    fieldsPerDnm
};

std::vector<FieldRow> rowsOf (VariableAddress dnm, int column)
{
    const auto sources = field::sources(), level = field::number (0, 50);
    const auto types = field::options (DynamicsTypeOptions), curves = field::options (DynamicsCurveOptions);

    return {
        { { "Input Sc:" }, { column, 2, 7 }, sources, variable (TextId::dnmInputSource, dnm) },
        { { "Dynmc Type:" }, { column, 3, 7 }, types, variable (ShortId::dnmType, dnm) },
        { { "Thold Sc:" }, { column, 4, 7 }, sources, variable (TextId::dnmThresholdSource, dnm) },
        { { "Ratio Sc:" }, { column, 5, 7 }, sources, variable (TextId::dnmRatioSource, dnm) },
        { { "Curve:" }, { column, 6, 7 }, curves, variable (ShortId::dnmRatioCurve, dnm) },
        { { "Range:" }, { column, 7, 4, unit_text::decibels }, level, variable (DoubleId::dnmRange, dnm) },
        { { "Mkeup:" }, { column, 8, 4, unit_text::decibels }, level, variable (DoubleId::dnmGainPad, dnm) },
    };
}
} // namespace

void DynamicsPage::setUp (PageContext& context)
{
    std::vector<FieldRow> rows;
    for (int dnm = 0; dnm < kDnmCount; ++dnm)
    {
        drawElementNumber (context, dnm, kColumns[dnm], 1);
        for (auto& row : rowsOf (element (dnm), kColumns[dnm]))
            rows.push_back (std::move (row));
    }
    fields.setUp (context, std::move (rows));
}

void DynamicsPage::handle (PageContext& context)
{
    handleEditHeader (context, "DYNs");
    context.updateValueFields();

    for (int dnm = 0; dnm < kDnmCount; ++dnm)
        if (fields.writeAllIfAnyChanged (context, { type, threshold, input, ratio, curve, range, makeUp },
                                         dnm * fieldsPerDnm))
            context.handle.setbv (CommandId::applyDnm, element (dnm));
}
} // namespace vorlan
