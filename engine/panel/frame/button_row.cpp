// The screen's last row: the buttons of the group that the page belongs to.
#include "engine/panel/frame/button_row.h"

#include "engine/panel/texts/display_texts.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
namespace
{
constexpr int kButtonSpacing = 10; // eight characters and a gap
} // namespace

ButtonRow::ButtonRow (const PanelSettings& settings)
    : row (settings.displayRows - 1), isShown (! settings.compact)
{
    for (const auto buttons : pageButtonGroups())
    {
        auto& group = groups.emplace_back();
        for (const auto& button : buttons)
            if (button.page != PageNumber::master || ! settings.hidesMasterButton)
                group.add (button);
    }
}

void ButtonRow::activateGroupOf (PageNumber page)
{
    for (std::size_t group = 0; group < groups.size(); ++group)
        if (groups[group].showPage (page))
            activeGroup = group;
}

std::string_view ButtonRow::press (int column)
{
    if (column < 0 || column > kPageColumns)
        return {};

    auto& group = groups[activeGroup];
    const auto label = group.buttonLabel (column / kButtonSpacing);
    if (label.text != display_text::laterButtons && label.text != display_text::earlierButtons)
        return label.enabled ? label.text : "";

    group.scroll (label.text == display_text::laterButtons);
    return {};
}

void ButtonRow::draw (PanelScreen& screen, bool highlightCurrent) const
{
    screen.blankArea (Font::normal, 0, row, screen.columns, 1);
    if (! isShown)
        return;

    for (int slot = 0; slot < PageButtonList::kSlots; ++slot)
    {
        const auto label = groups[activeGroup].buttonLabel (slot);
        const auto font = highlightCurrent && ! label.enabled ? Font::normal : Font::inverse;

        screen.writeAt (centreIn8 (label.text), slot * kButtonSpacing, row, font);
        if (! label.enabled)
            screen.writeAt (".", slot * kButtonSpacing, row, blinking (font));
    }
}
} // namespace vorlan
