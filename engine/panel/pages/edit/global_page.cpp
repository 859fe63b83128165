// The global page: a program's pads, rate, smoothing, feedback, look-ahead, dry level and mix values.
#include "engine/panel/pages/edit/global_page.h"

#include "engine/panel/pages/common/page_texts.h"
#include "engine/panel/pages/edit/edit_fields.h"
#include "engine/panel/pages/edit/edit_frame.h"
#include "engine/panel/texts/display_texts.h"
#include "engine/panel/texts/option_lists.h"
#include "engine/runtime/numbers/levels.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
namespace
{
constexpr int kMixCount = 8, kMixHeadingRow = 7;

// In the order of their rows.
enum Field
{
    padIn,
    padOut,
    rate,
    rateSwitch,
    smoothing,
    feedback,
    feedbackSource,
    lookAhead,
    dryLevel,
    drySource,
    firstMixSwitch,
    firstMixValue = firstMixSwitch + kMixCount,
    lookAheadSource = firstMixValue + kMixCount
};

// In milliseconds.
constexpr double kShortestRate = 0.25, kShortestFineRate = 0.046, kLongestRate = 200;

FieldContent rateContent (CoreHandle& handle)
{
    const auto shortest = handle.getbb (BoolId::fineProgramRate) ? kShortestFineRate : kShortestRate;

    auto content = field::number (shortest, kLongestRate, 1000);
    content.show = [shortest] (ValueField& field, const VariableValue& microseconds)
    { field.setRange (shortest, kLongestRate, std::min (numberOf (microseconds) / 1000, kLongestRate)); };
    return content;
}

std::vector<FieldRow> settingRows (CoreHandle& handle)
{
    using namespace unit_text;
    const auto longestLookAhead = handle.getbd (DoubleId::lookAhead) / 1000;

    // clang-format off
    return {
        { { "PAD IN:" },        { 10, 1, 5, decibels },     field::decibels (-40, 40),           variable (DoubleId::gainPadIn) },
        { { "PAD OUT:" },       { 10, 2, 5, decibels },     field::decibels (-40, 40),           variable (DoubleId::gainPadOut) },
        { { "RATE:" },          { 10, 3, 5, milliseconds }, rateContent (handle),                variable (LongId::programRate) },
        { { "RATE S:" },        { 10, 4, 9 },               field::options (OffOnOptions),       variable (BoolId::programRateFromProgram) },
        { { "SMOOTH:" },        { 10, 5, 8 },               field::options (SmoothCurveOptions), variable (DoubleId::crossfadeCurve) },
        { { "FEEDBK:", 30 },    { 42, 1, 6, percent },      field::number (0, 100, 0.01),        variable (DoubleId::feedbackFactor) },
        { { "FEEDBK SC:", 30 }, { 42, 2, 8 },               field::sources(),                    variable (TextId::feedbackSource) },
        { { "AHEAD:", 30 },     { 42, 3, 5, milliseconds }, field::number (0, longestLookAhead, 1000), variable (LongId::programLookAhead) },
        { { "DRY:", 30 },       { 42, 4, 5, decibels },     field::decibels (-192.5, 0),         variable (DoubleId::gainDryFactor) },
        { { "DRY SC:", 30 },    { 42, 5, 8 },               field::sources(),                    variable (TextId::gainDrySource) },
    };
    // clang-format on
}

int mixColumn (int mix)
{
    return 4 + 7 * mix;
}

FieldRow mixSwitchRow (int mix)
{
    return { { "S:" },
             { mixColumn (mix), kMixHeadingRow + 1, 5 },
             field::options (OffOnOptions),
             variable (BoolId::parameterActive, element (mix)) };
}

// This row has no function for writing, since the page writes each value together with its switch.
FieldRow mixValueRow (int mix)
{
    const auto read = [mix] (CoreHandle& handle)
    { return unitToBipolar (handle.getbd (DoubleId::parameterBaseQuiet, element (mix))); };

    return { { "V:" }, { mixColumn (mix), kMixHeadingRow + 2, 5 }, field::number (-1, 1), { read, {} } };
}

bool takeEitherChange (PageContext& context, int first, int second)
{
    const auto firstChanged = context.valueFields[first].takeChange();
    return context.valueFields[second].takeChange() || firstChanged;
}

bool isOn (PageContext& context, int switchField)
{
    return context.valueFields[switchField].optionIndex() != 0;
}
} // namespace

void GlobalPage::setUp (PageContext& context)
{
    auto rows = settingRows (context.handle);
    for (int mix = 0; mix < kMixCount; ++mix)
    {
        context.screen.writeAt (joined ({ "MIX", intToText (mix + 1) }), mixColumn (mix), kMixHeadingRow);
        rows.push_back (mixSwitchRow (mix));
    }
    for (int mix = 0; mix < kMixCount; ++mix)
        rows.push_back (mixValueRow (mix));

    rows.push_back ({ { "AHEAD SC:" }, { 10, 11, 8 }, field::sources(), variable (TextId::lookAheadSource) });
    fields.setUp (context, std::move (rows));
}

void GlobalPage::handle (PageContext& context)
{
    handleEditHeader (context, "Global");
    context.updateValueFields();

    for (const auto index :
         { padIn, padOut, feedback, feedbackSource, lookAhead, dryLevel, drySource, lookAheadSource })
        fields.writeIfChanged (context, index);

    handleRate (context);
    handleSmoothing (context);
    for (int mix = 0; mix < kMixCount; ++mix)
        handleMix (context, mix);
}

// While the switch is off, the rate's field snaps back to the rate in force, and no save writes that rate.
void GlobalPage::handleRate (PageContext& context)
{
    if (! takeEitherChange (context, rate, rateSwitch))
        return;

    const auto isSetByHand = isOn (context, rateSwitch);
    context.handle.setbb (BoolId::programRateFromProgram, isSetByHand);
    if (isSetByHand)
        writeVariable (context.handle, LongId::programRate, fields.valueOf (context, rate));
    fields.reread (context, rate);
}

// A program that was loaded without smoothing has to be loaded again to get it.
void GlobalPage::handleSmoothing (PageContext& context)
{
    auto& field = context.valueFields[smoothing];
    if (field.takeChange()
        && ! context.handle.getbb (BoolId::selectCrossfade, element (field.optionIndex() - 1)))
        context.post (loadRequest (context.input.currentProgram, batch_step::readProgram, page_word::global));
}

void GlobalPage::handleMix (PageContext& context, int mix)
{
    if (! takeEitherChange (context, firstMixSwitch + mix, firstMixValue + mix))
        return;

    const auto id = isOn (context, firstMixSwitch + mix) ? DoubleId::parameterBasePlainActive
                                                         : DoubleId::parameterBasePlain;
    writeVariable (context.handle, id, fields.valueOf (context, firstMixValue + mix), element (mix));
}
} // namespace vorlan
