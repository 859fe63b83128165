// The envelope page: one of the two ENVs at a time.
#include "engine/panel/pages/edit/envelope_page.h"

#include "engine/panel/pages/edit/edit_fields.h"
#include "engine/panel/pages/edit/edit_frame.h"
#include "engine/panel/texts/display_texts.h"
#include "engine/panel/texts/option_lists.h"

namespace vorlan
{
namespace
{
constexpr int kEnvelopeCount = 2, kSegments = 4;
constexpr int kLevelColumn = 10, kTimeLabelColumn = 20, kTimeColumn = 30, kCurveColumn = 40;
constexpr int kFirstSegmentRow = 4, kAmountRow = kFirstSegmentRow + kSegments;

constexpr std::string_view kLevelLabels[kSegments] { "Start:", "Attack:", "Break:", "Sustain:" };
constexpr std::string_view kTimeLabels[kSegments] { "Attack:", "Decay:", "Slope:", "Release:" };

// In the order of their rows. Levels, times and curves have one for each segment.
enum Field
{
    activation,
    deactivation,
    levels,
    levelAmount = levels + kSegments,
    levelSource,
    times,
    timeAmount = times + kSegments,
    timeSource,
    curves
};

// A negative start level stands for JOIN: the envelope starts from the level that it has reached.
FieldContent startLevel()
{
    const auto show = [] (ValueField& field, const VariableValue& value)
    {
        const auto level = numberOf (value);
        field.configure (std::array { display_text::joinedLevel }, 0, 1, level < 0, 0, std::max (level, 0.0));
    };

    return { show, [] (const ValueField& field) { return field.isNumeric() ? field.value() : -1.0; } };
}

// A curve number beyond the list shows as the first option.
FieldContent curve()
{
    auto content = field::options (EnvelopeCurveOptions);
    content.show = [show = content.show] (ValueField& field, const VariableValue& value)
    { show (field, numberOf (value) < EnvelopeCurveOptions.size() ? numberOf (value) : 0.0); };
    return content;
}

std::vector<FieldRow> rowsOf (PageContext& context, int envelope)
{
    const auto env = element (envelope);
    const auto sources = field::sources(), share = field::number (0, 1);

    std::vector<FieldRow> rows {
        { { "ActivSc:" }, { kLevelColumn, 1, 7 }, sources, variable (TextId::envActivationSource, env) },
        { { "DeactSc:", kTimeLabelColumn },
          { kTimeColumn, 1, 7 },
          sources,
          variable (TextId::envDeactivationSource, env) },
    };

    const auto addAmount = [&] (int labelColumn, int column, DoubleId amount, TextId source)
    {
        rows.push_back (
            { { "Amount:", labelColumn }, { column, kAmountRow, 5 }, share, variable (amount, env) });
        rows.push_back (
            { { "AmountSc:", labelColumn }, { column, kAmountRow + 1, 7 }, sources, variable (source, env) });
    };

    for (int segment = 0; segment < kSegments; ++segment)
        rows.push_back ({ { kLevelLabels[segment] },
                          { kLevelColumn, kFirstSegmentRow + segment, 5 },
                          segment == 0 ? startLevel() : share,
                          variable (DoubleId::envLevel, element (envelope, segment)) });
    addAmount (0, kLevelColumn, DoubleId::envFirstAmount, TextId::envLevelSource);

    for (int segment = 0; segment < kSegments; ++segment)
        rows.push_back ({ { kTimeLabels[segment], kTimeLabelColumn },
                          { kTimeColumn, kFirstSegmentRow + segment, 7, unit_text::milliseconds, true },
                          field::sampleTime (context, 600),
                          variable (LongId::envTime, element (envelope, segment)) });
    addAmount (kTimeLabelColumn, kTimeColumn, DoubleId::envSecondAmount, TextId::envModulationSource);

    for (int segment = 0; segment < kSegments; ++segment)
        rows.push_back ({ {},
                          { kCurveColumn, kFirstSegmentRow + segment, 7 },
                          curve(),
                          variable (ShortId::envCurve, element (envelope, segment)) });
    return rows;
}
} // namespace

void EnvelopePage::setUp (PageContext& context)
{
    context.screen.writeAt ("Level:", kLevelColumn, kFirstSegmentRow - 1);
    context.screen.writeAt ("Time:", kTimeColumn, kFirstSegmentRow - 1);
    context.screen.writeAt ("Curve:", kCurveColumn, kFirstSegmentRow - 1);
    fields.setUp (context, rowsOf (context, envelopeIndex));
}

void EnvelopePage::handle (PageContext& context)
{
    handleEditHeader (context, "ENVs");
    context.updateValueFields();

    // clang-format off
    if (fields.writeAllIfAnyChanged (context, { levels,     times,     curves,
                                                levels + 1, times + 1, curves + 1,
                                                levels + 2, times + 2, curves + 2,
                                                levels + 3, times + 3, curves + 3,
                                                activation, deactivation,
                                                levelAmount, levelSource, timeAmount, timeSource }))
        context.handle.setbv (CommandId::applyEnv, element (envelopeIndex));
    // clang-format on

    handleElementStepper (context, envelopeIndex, kEnvelopeCount);
}
} // namespace vorlan
