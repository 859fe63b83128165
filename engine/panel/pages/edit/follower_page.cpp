// The follower page: one of the twelve EVFs at a time.
#include "engine/panel/pages/edit/follower_page.h"

#include "engine/panel/pages/edit/edit_fields.h"
#include "engine/panel/pages/edit/edit_frame.h"
#include "engine/panel/texts/display_texts.h"
#include "engine/panel/texts/option_lists.h"

namespace vorlan
{
namespace
{
constexpr int kFollowerCount = 12;

// In the order of their rows.
enum Field
{
    detector,
    minAttack,
    maxAttack,
    attackSource,
    minRelease,
    maxRelease,
    releaseSource,
    balance,
    dynamicAttackSource,
    dynamicReleaseSource,
    filterFrequency,
    filterOrder,
    filterSource
};

std::vector<FieldRow> rowsOf (PageContext& context, VariableAddress evf)
{
    using namespace unit_text;
    const auto shortTime = field::sampleTime (context, 600), longTime = field::sampleTime (context, 5000);
    const auto sources = field::sources();
    const std::vector<CoreString> orders (HighpassOrderOptions.begin(), HighpassOrderOptions.end());

    // clang-format off
    return {
        { { "Env Type:" },        { 13, 2, 10 },                    field::options (FollowerTypeOptions), variable (ShortId::evfDetector, evf) },
        { { "Att Min:" },         { 14, 3, 5, milliseconds, true }, shortTime, variable (LongId::evfMinAttack, evf) },
        { { "Att Max:" },         { 14, 4, 5, milliseconds, true }, longTime,  variable (LongId::evfMaxAttack, evf) },
        { { "Att Sc:" },          { 14, 5, 7 },                     sources,   variable (TextId::evfAttackSource, evf) },
        { { "Rel Min:" },         { 14, 6, 5, milliseconds, true }, shortTime, variable (LongId::evfMinRelease, evf) },
        { { "Rel Max:" },         { 14, 7, 5, milliseconds, true }, longTime,  variable (LongId::evfMaxRelease, evf) },
        { { "Rel Sc:" },          { 14, 8, 7 },                     sources,   variable (TextId::evfReleaseSource, evf) },
        { { "I/O Bal:" },         { 14, 9, 4, percent, true },      field::number (0, 100, 0.01),
                                                                    variable (DoubleId::evfOutputBalance, DoubleId::evfNewOutputBalance, evf) },
        { { "Dyn Att Sc:", 30 },  { 45, 5, 7 },                     sources,   variable (TextId::evfDynamicAttackSource, evf) },
        { { "Dyn Rel Sc:", 30 },  { 45, 8, 7 },                     sources,   variable (TextId::evfDynamicReleaseSource, evf) },
        { { "Highpass:" },        { 14, 10, 5, hertz, true },       field::number (0, 5000), variable (DoubleId::evfFilterFrequency, evf) },
        { { "O:", 23 },           { 26, 10, 1 },                    field::names (orders, orders), variable (IntId::evfFilterOrder, evf) },
        { { "Highpass Sc:", 30 }, { 45, 10, 7 },                    sources,   variable (TextId::evfFilterSource, evf) },
    };
    // clang-format on
}

// Raising the maximum counts as a change of its field, so the next cycle writes it.
void raiseToMinimum (ValueField& maximum, const ValueField& minimum)
{
    if (minimum.value() > maximum.value())
        maximum.setValue (minimum.value());
}
} // namespace

void FollowerPage::setUp (PageContext& context)
{
    fields.setUp (context, rowsOf (context, element (followerIndex)));
}

void FollowerPage::handle (PageContext& context)
{
    handleEditHeader (context, "EVFs");
    context.updateValueFields();

    if (fields.writeAllIfAnyChanged (context,
                                     { minAttack, maxAttack, attackSource, minRelease, maxRelease,
                                       releaseSource, balance, detector, dynamicAttackSource,
                                       dynamicReleaseSource, filterFrequency, filterOrder, filterSource }))
    {
        context.handle.setbv (CommandId::applyEvf, element (followerIndex));
        raiseToMinimum (context.valueFields[maxAttack], context.valueFields[minAttack]);
        raiseToMinimum (context.valueFields[maxRelease], context.valueFields[minRelease]);
    }

    handleElementStepper (context, followerIndex, kFollowerCount);
}
} // namespace vorlan
