// A stress test: while it is shown, it loads one program after another.
#include "engine/panel/pages/settings/stress_page.h"

#include "engine/panel/pages/common/page_texts.h"
#include "engine/panel/pages/programs/program_walk.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
namespace
{
constexpr int kPeriodField = 0, kCycleField = 1;
constexpr int kValueColumn = 12;
} // namespace

void StressPage::setUp (PageContext& context)
{
    context.screen.writeAt ("Current:", 0, 1);
    context.screen.writeAt ("Period :", 0, 2);
    context.screen.writeAt ("Cycle  :", 0, 3);

    auto& fields = context.valueFields;
    fields.create (2);
    fields[kPeriodField].place ({ .column = kValueColumn, .row = 2, .width = 7, .integer = true });
    fields[kPeriodField].setRange (1, 100'000, stressPeriod);
    fields[kCycleField].place ({ .column = kValueColumn, .row = 3, .width = 7, .integer = true });
    fields[kCycleField].setRange (1, 400, stressCycle);
}

void StressPage::handle (PageContext& context)
{
    const auto current = context.input.currentProgram;
    const auto currentText =
        joined ({ intToText (current), "/", context.handle.getbs (TextId::programName) });

    drawTitle (context, "  TestMode: Stress", 48);
    context.screen.writeAt (fitted (currentText, 32), kValueColumn, 1);

    context.updateValueFields();
    stressPeriod = int (context.valueFields[kPeriodField].value());
    stressCycle = int (context.valueFields[kCycleField].value());

    // EXIT is handled before the load: with a period of 1, every cycle loads.
    if (context.hotSpot (50, 0, "  EXIT  "))
        return context.leave (page_word::master);

    if (--stressCountdown > 0)
        return;

    stressCountdown = stressPeriod;
    const auto from = current < stressCycle ? current + 1 : 1;
    changeProgram (context, programFrom (context.handle, IntId::nextLocation, from), page_word::test);
}
} // namespace vorlan
