// The three rows below the screen.
#include "engine/panel/frame/control_strip.h"

#include "engine/panel/widgets/value_field.h"
#include "engine/runtime/text/text_editing.h"
#include "platform/number_text.h"

namespace vorlan
{
namespace
{
// A gap parts the first four slots from the others.
int columnOf (int slot, int stripColumns)
{
    constexpr auto slots = control_slot::count;
    return (slot * stripColumns + slots - 1) / slots + (slot >= slots / 2 ? 1 : 0);
}

std::string valueText (double value)
{
    constexpr std::size_t width = 5;

    auto text = platform::formatDouble ("%.2f", value).substr (0, width);
    if (text.ends_with ('.'))
        text.pop_back();
    return text;
}
} // namespace

void blankControlStrip (PanelScreen& screen, const PanelSettings& settings)
{
    screen.blankArea (Font::normal, 0, settings.displayRows, settings.stripColumns, settings.stripRows);
}

void drawControlStrip (PanelScreen& screen, const PanelSettings& settings, CoreHandle& handle)
{
    const auto top = settings.displayRows;

    for (int slot = 0; slot < control_slot::count; ++slot)
    {
        const auto column = columnOf (slot, settings.stripColumns);
        const auto prm = handle.getbh (ShortId::parameterTag, element (slot));
        if (prm < 0)
        {
            screen.writeAt (centreIn5 ("-"), column, top);
            continue;
        }

        const auto label = abbreviateLabel (handle.getbs (TextId::prmLabel, element (prm)));
        const auto value = valueText (handle.getbd (DoubleId::prmDisplayValue, element (prm)));
        screen.writeAt (centreIn5 (label).toUpper(), column, top);
        screen.writeAt (centreIn5 (value), column, top + 1);
        screen.writeAt (centreIn5 (handle.getbs (TextId::prmUnit, element (prm))), column, top + 2);
    }
}
} // namespace vorlan
