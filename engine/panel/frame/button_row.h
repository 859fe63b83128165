// The screen's last row: the buttons of the group that the page belongs to.
#pragma once

#include "engine/panel/panel_settings.h"
#include "engine/panel/widgets/page_buttons.h"
#include "engine/panel/widgets/screen.h"

namespace vorlan
{
class ButtonRow
{
public:
    explicit ButtonRow (const PanelSettings& settings);

    // A page that belongs to no group leaves the row as it was, without a button of its own.
    void activateGroupOf (PageNumber page);

    // The word of the button in that column, if it has one. The outer buttons may scroll the group instead.
    std::string_view press (int column);

    // The page's own button bears a blinking dot.
    void draw (PanelScreen& screen, bool highlightCurrent) const;

    const int row;

private:
    const bool isShown;
    std::vector<PageButtonList> groups;
    std::size_t activeGroup = 0;
};
} // namespace vorlan
