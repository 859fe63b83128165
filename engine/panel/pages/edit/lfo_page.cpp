// The LFO page: the four LFOs, a row each.
#include "engine/panel/pages/edit/lfo_page.h"

#include "engine/panel/pages/edit/edit_fields.h"
#include "engine/panel/pages/edit/edit_frame.h"
#include "engine/panel/texts/display_texts.h"
#include "engine/panel/texts/option_lists.h"

namespace vorlan
{
namespace
{
// Edits the four LFOs in a table with a row for each LFO and seven fields in a row. At set-up,
// columnsOf describes the fields of one LFO with its own limits, and they go to the field table
// row after row, so a field's index is seven times the LFO plus its column. In every cycle the
// changed fields are written to the engine first, and then the two rates are compared with what
// the engine holds.
constexpr int kLfoCount = 4, kFirstRow = 4;

// The first two fields of each LFO.
constexpr DoubleId kRates[] { DoubleId::lfoMinRate, DoubleId::lfoMaxRate };

// One field of one LFO, with the heading of its column. The entries are made anew for each LFO, so
// that set-up may move their content and variable away.
struct LfoColumn
{
    std::string_view heading;
    int column, width;
    std::string_view unit;
    FieldContent content;
    FieldVariable variable;
};

// The two rates must stay first and in the order of kRates, because the page's `handle` finds them
// by position.
std::vector<LfoColumn> columnsOf (CoreHandle& handle, VariableAddress lfo)
{
    // Both rates get the same range, so the fields themselves don't keep the lower below the
    // higher.
    const auto rate = field::number (handle.getbd (DoubleId::lfoRateLowerLimit, lfo),
                                     handle.getbd (DoubleId::lfoRateUpperLimit, lfo));
    return {
        { "MnRate:", 4, 4, unit_text::hertz, rate,
          variable (DoubleId::lfoMinRate, DoubleId::lfoNewMinRate, lfo) },
        { "MxRate:", 13, 4, unit_text::hertz, rate,
          variable (DoubleId::lfoMaxRate, DoubleId::lfoNewMaxRate, lfo) },
        { "Q:", 22, 2, "", field::listedNumbers (LfoQOptions), variable (DoubleId::lfoRateQuantize, lfo) },
        { "RateSc:", 26, 7, "", field::sources(), variable (TextId::lfoSource, TextId::lfoNewSource, lfo) },
        { "Shape:", 35, 6, "", field::waveforms(), variable (TextId::lfoShape, lfo) },
        { "Phase:", 43, 3, unit_text::degrees, field::number (0, 360), variable (DoubleId::lfoPhase, lfo) },
        { "PhseSc:", 51, 7, "", field::sources(), variable (TextId::lfoPhaseSource, lfo) },
    };
}
} // namespace

void LfoPage::setUp (PageContext& context)
{
    std::vector<FieldRow> rows;
    for (int lfo = 0; lfo < kLfoCount; ++lfo)
    {
        drawElementNumber (context, lfo, 0, kFirstRow + lfo);
        for (auto& column : columnsOf (context.handle, element (lfo)))
        {
            // The heading is written once per LFO, to the same cells each time.
            context.screen.writeAt (column.heading, column.column, kFirstRow - 1);
            rows.push_back ({ {},
                              { column.column, kFirstRow + lfo, column.width, column.unit },
                              std::move (column.content),
                              std::move (column.variable) });
        }
    }
    fields.setUp (context, std::move (rows));
}

void LfoPage::handle (PageContext& context)
{
    handleEditHeader (context, "LFOs");
    context.updateValueFields();
    // This must come before the comparison below, or a rate just entered would differ from the
    // engine's and be read over.
    fields.writeChanges (context);

    // The engine keeps the lower rate below the higher one, so either may have pushed the other.
    const auto fieldsPerLfo = context.valueFields.size() / kLfoCount;
    // With 28 fields there are 7 per LFO, so LFO 2 has its lower rate at index 14 and its higher
    // one at 15.
    for (int lfo = 0; lfo < kLfoCount; ++lfo)
        for (int index = lfo * fieldsPerLfo; const auto rate : kRates)
        {
            if (context.handle.getbd (rate, element (lfo)) != context.valueFields[index].value())
                fields.reread (context, index);
            ++index;
        }
}
} // namespace vorlan
